/*
 * Compiles regular expressions with PCRE2 and searches texts with them, within limits of steps and
 * of time. Each searching method of `Pattern` builds a `Search` of its own, directly or through
 * `find`, and asks `next()` for one match after the other. The compiled code is shared between
 * searches and only read, while the position, the results and the clock belong to one `Search`.
 * Errors in the expression come out as phrases from pattern_faults.h, those of a search as
 * `PatternLimit`.
 */
#include "base/patterns.h"

// Has to stand before pcre2.h, which needs it to map names such as `pcre2_match` to the library
// for 8-bit units.
#define PCRE2_CODE_UNIT_WIDTH 8
#include <pcre2.h>
#include <time.h>

#include <stdexcept>

#include "base/meaning.h"
#include "base/pattern_faults.h"

namespace quorva {
namespace {

// Two things can take ages. Trying out all ways to match from one place is limited by steps. Many places,
// each with a long way before it fails, are limited by time: every expression begins with a call back to us,
// which looks at the clock now and then. It is this thread's own clock, so a busy computer makes no
// difference.
constexpr uint32_t kMostStepsFromOnePlace = 1'000'000;
constexpr int64_t kLongestSearch = 1'000'000'000;  // Nanoseconds.
// A text of 10,000,000 bytes gets one more second, so two in all.
constexpr int64_t kMoreForEachByte = 100;          // Also nanoseconds: a long text may take longer.
constexpr int kPlacesBetweenLooks = 64;
constexpr std::string_view kCallBack = "(?C1)";

int64_t thread_time() {
  timespec now{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
  return now.tv_sec * int64_t{1'000'000'000} + now.tv_nsec;
}

// Searches one text for one pattern, from left to right.
class Search {
 public:
  Search(const pcre2_code* code, std::string_view text)
      : code_(code),
        text_(text),
        context_(pcre2_match_context_create(nullptr)),
        data_(pcre2_match_data_create_from_pattern(code, nullptr)) {
    if (!context_ || !data_) throw std::bad_alloc();
    pcre2_set_match_limit(context_.get(), kMostStepsFromOnePlace);
    // The context keeps this address, so a `Search` must not be moved once it is built.
    pcre2_set_callout(context_.get(), look_at_the_clock, this);
  }

  // An empty match that touches the end of the last one is skipped. With "a*" in "baac", the
  // matches are 0–0, 1–3 and 4–4: the empty one at 3 touches "aa", so the search goes on from 4.
  std::optional<PatternMatch> next() {
    while (start_ <= text_.size()) {
      int groups = match(0);
      // Compiled matching has a small stack of its own. When that is used up, the interpreter
      // tries the same place again, more slowly.
      if (groups == PCRE2_ERROR_JIT_STACKLIMIT) groups = match(PCRE2_NO_JIT);
      if (groups == PCRE2_ERROR_NOMATCH) break;
      if (groups < 0) throw PatternLimit();
      PatternMatch found = take_match(groups);
      const bool empty = found.begin == found.end;
      const bool touches_last = last_end_ == found.end;
      start_ = empty ? after_character(found.end) : found.end;
      if (empty && touches_last) continue;
      last_end_ = found.end;
      return found;
    }
    // The end itself is still a place where an empty match can stand, so only one past it makes
    // later calls answer nothing.
    start_ = text_.size() + 1;
    return std::nullopt;
  }

 private:
  int match(uint32_t options) {
    // The whole text goes in with an offset, not the rest of it, so that \b and lookbehinds see
    // what stands before `start_`.
    return pcre2_match(code_, reinterpret_cast<PCRE2_SPTR>(text_.data()), text_.size(), start_, options,
                       data_.get(), context_.get());
  }

  // `groups` counts up to the last bracket that took part, and the vector has room for all. With
  // "(a)|(b)" in "a" it is 2, and the third view stays empty.
  PatternMatch take_match(int groups) const {
    const PCRE2_SIZE* places = pcre2_get_ovector_pointer(data_.get());
    PatternMatch found{places[0], places[1],
                       std::vector<std::string_view>(pcre2_get_ovector_count(data_.get()))};
    for (int i = 0; i < groups; ++i) {
      // A bracket before the last may be unset too, and `substr` would throw for such a place.
      if (places[2 * i] != PCRE2_UNSET) {
        found.groups[i] = text_.substr(places[2 * i], places[2 * i + 1] - places[2 * i]);
      }
    }
    return found;
  }

  // Steps over the continuation bytes of UTF-8, so that no search begins inside a character: from
  // 0 in "é", two bytes long, it goes to 2. At the end of the text it gives one past it, which
  // ends `next()`.
  size_t after_character(size_t place) const {
    ++place;
    while (place < text_.size() && (text_[place] & 0xC0) == 0x80) ++place;
    return place;
  }

  // Zero lets the match go on; the negative number ends it and comes back from `pcre2_match`,
  // where `next()` turns it into `PatternLimit`.
  static int look_at_the_clock(pcre2_callout_block*, void* data) {
    auto& search = *static_cast<Search*>(data);
    if (++search.places_tried_ % kPlacesBetweenLooks != 0) return 0;
    // The clock starts at the 64th place, so short searches never read it. It isn't set back
    // between matches: all those of one `find_all` share the time.
    if (search.begin_time_ == 0) search.begin_time_ = thread_time();
    const int64_t allowed = kLongestSearch + kMoreForEachByte * static_cast<int64_t>(search.text_.size());
    return thread_time() - search.begin_time_ > allowed ? PCRE2_ERROR_CALLOUT : 0;
  }

  template <auto free>
  struct Free {
    void operator()(auto* owned) const { free(owned); }
  };

  // Borrowed, like the text: the caller keeps both alive while the search runs.
  const pcre2_code* code_;
  std::string_view text_;
  std::unique_ptr<pcre2_match_context, Free<pcre2_match_context_free>> context_;
  std::unique_ptr<pcre2_match_data, Free<pcre2_match_data_free>> data_;
  size_t start_ = 0;
  std::optional<size_t> last_end_;
  uint64_t places_tried_ = 0;
  int64_t begin_time_ = 0;
};

const pcre2_code* code_of(const std::shared_ptr<const void>& code) {
  return static_cast<const pcre2_code*>(code.get());
}

Error fault(int code) {
  const Phrase& phrase = [code]() -> const Phrase& {
    switch (code) {
      case PCRE2_ERROR_MISSING_CLOSING_PARENTHESIS:
        return kParenthesisNotClosed;
      case PCRE2_ERROR_UNMATCHED_CLOSING_PARENTHESIS:
        return kParenthesisNotOpened;
      case PCRE2_ERROR_MISSING_SQUARE_BRACKET:
        return kBracketNotClosed;
      case PCRE2_ERROR_CLASS_RANGE_ORDER:
        return kRangeBackwards;
      case PCRE2_ERROR_QUANTIFIER_INVALID:
        return kNothingToRepeat;
      case PCRE2_ERROR_END_BACKSLASH:
        return kEndsWithBackslash;
      default:
        return kPatternUnreadable;
    }
  }();
  char words[256] = "";
  pcre2_get_error_message(code, reinterpret_cast<PCRE2_UCHAR*>(words), sizeof words);
  return Error(meaning(phrase, words));
}

}  // namespace

PatternLimit::PatternLimit()
    : Error(kProgramError, {{"details", "The pattern takes too long for this text"}}) {}

Pattern::Pattern(std::string_view expression) {
  constexpr uint32_t kOptions =
      PCRE2_UTF | PCRE2_UCP | PCRE2_MATCH_INVALID_UTF | PCRE2_DOLLAR_ENDONLY | PCRE2_NEVER_BACKSLASH_C;
  // The callout is no catching bracket, so the person's own brackets keep their numbers.
  const std::string whole = std::string(kCallBack).append(expression);
  int error = 0;
  size_t place = 0;
  pcre2_code* code = pcre2_compile(reinterpret_cast<PCRE2_SPTR>(whole.data()), whole.size(), kOptions, &error,
                                   &place, nullptr);
  if (!code) throw fault(error);
  // The deleter holds the typed pointer, because `code_` knows only `void`. Copies of a `Pattern`
  // share the code, and the last one frees it.
  code_ = std::shared_ptr<const void>(code, [code](const void*) { pcre2_code_free(code); });
  pcre2_jit_compile(code, PCRE2_JIT_COMPLETE);  // Where the system allows none, matching is only slower.
}

bool Pattern::matches(std::string_view text) const {
  return find(text).has_value();
}

std::optional<PatternMatch> Pattern::find(std::string_view text) const {
  return Search(code_of(code_), text).next();
}

std::vector<PatternMatch> Pattern::find_all(std::string_view text) const {
  std::vector<PatternMatch> all;
  Search search(code_of(code_), text);
  while (auto found = search.next()) all.push_back(std::move(*found));
  return all;
}

std::string Pattern::replace_all(std::string_view text,
                                 const std::function<std::string(const PatternMatch&)>& replacement) const {
  // Built apart from `text`, so the views handed to `replacement` stay valid. `copied` is the end
  // of the last match: what lies between it and the next one is taken over unchanged.
  std::string result;
  result.reserve(text.size());
  size_t copied = 0;
  Search search(code_of(code_), text);
  while (const auto found = search.next()) {
    result.append(text, copied, found->begin - copied).append(replacement(*found));
    copied = found->end;
  }
  return result.append(text, copied);
}

size_t Pattern::group_count() const {
  uint32_t count = 0;
  pcre2_pattern_info(code_of(code_), PCRE2_INFO_CAPTURECOUNT, &count);
  return count;
}

std::optional<size_t> Pattern::group_number(const std::string& name) const {
  // Brackets count from 1. Errors are negative, for an unknown name as well as for one that
  // several brackets bear.
  const int number =
      pcre2_substring_number_from_name(code_of(code_), reinterpret_cast<PCRE2_SPTR>(name.c_str()));
  return number > 0 ? std::optional<size_t>(number) : std::nullopt;
}

const Pattern& FixedPattern::operator*() const {
  // Threads that come at the same time wait for the first. If the constructor throws, the flag
  // stays unset and the next call tries again.
  std::call_once(once_, [this] { pattern_ = new Pattern(expression_); });
  return *pattern_;
}

}  // namespace quorva
