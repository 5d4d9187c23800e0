// The time that the patterns of one rule may take together in one run: two seconds of CPU time, and a
// microsecond for each byte that they search. A limit for each search would not do, because a pattern can
// stay just under it for every file. A search that was given up has no answer: as "false" under a NOT it
// would move everything. So it ends the run.
#pragma once

#include <chrono>
#include <string>
#include <string_view>
#include <vector>

#include "base/error.h"
#include "base/patterns.h"

namespace quorva::rules {

class SlowPattern : public Error {
 public:
  explicit SlowPattern(std::string_view written);
};

struct RulePattern {
  Pattern pattern;
  std::string written;  // What the person knows it by: a wildcard is no regular expression yet.
};

std::string escape_for_pattern(char c);  // What matches just this byte.

// For one thread at a time. Every search may throw SlowPattern.
class PatternBudget {
 public:
  bool matches(const RulePattern& pattern, std::string_view text);
  std::vector<PatternMatch> find_all(const RulePattern& pattern, std::string_view text);

 private:
  template <class Search>
  auto spend(const RulePattern& pattern, std::string_view text, Search search);

  std::chrono::nanoseconds left_ = std::chrono::seconds(2);
};

}  // namespace quorva::rules
