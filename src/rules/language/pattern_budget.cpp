/*
 * Charges the CPU time of searches to one balance. Both public searches go through spend, which
 * measures the call, books it and turns either limit, that of the balance or that of the pattern
 * itself, into SlowPattern.
 */
#include "rules/language/pattern_budget.h"

#include <time.h>

#include "rules/language/problems.h"

namespace quorva::rules {
namespace {

// Unlike the time on the wall, it is the same on a busy computer.
std::chrono::nanoseconds thread_cpu_time() {
  timespec now{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
  return std::chrono::seconds(now.tv_sec) + std::chrono::nanoseconds(now.tv_nsec);
}

}  // namespace

SlowPattern::SlowPattern(std::string_view written) : Error(kSlowPattern, {{"pattern", written}}) {}

std::string escape_for_pattern(char c) {
  const bool is_syntax = std::string_view("\\^$.|?*+()[]{}").find(c) != std::string_view::npos;
  return is_syntax ? std::string{'\\', c} : std::string{c};
}

template <class Search>
auto PatternBudget::spend(const RulePattern& pattern, std::string_view text, Search search) {
  try {
    const auto begin = thread_cpu_time();
    auto found = search();
    // A quick search adds to the balance: 100 bytes searched in 20 microseconds leave 80 more than
    // before.
    left_ += std::chrono::microseconds(text.size()) - (thread_cpu_time() - begin);
    // This comes only after the search, and its answer is then dropped. A search still under way
    // is ended by PatternLimit alone.
    if (left_.count() < 0) throw SlowPattern(pattern.written);
    return found;
  } catch (const PatternLimit&) {
    throw SlowPattern(pattern.written);
  }
}

bool PatternBudget::matches(const RulePattern& pattern, std::string_view text) {
  return spend(pattern, text, [&] { return pattern.pattern.matches(text); });
}

std::vector<PatternMatch> PatternBudget::find_all(const RulePattern& pattern, std::string_view text) {
  return spend(pattern, text, [&] { return pattern.pattern.find_all(text); });
}

}  // namespace quorva::rules
