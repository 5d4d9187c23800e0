// Regular expressions (regex), in the syntax of PCRE2. \d, \w, \s, \b and (?i) know all scripts; "$" matches
// only at the very end, or at the end of each line after (?m). Bytes that are not UTF-8 match nothing.
#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/error.h"

namespace quorva {

// Some expressions need ages for some texts. They are given up,
// and the caller has to say what that means for him.
class PatternLimit : public Error {
 public:
  PatternLimit();
};

struct PatternMatch {
  size_t begin = 0;
  size_t end = 0;
  // The first is the whole match, the others are what the brackets caught: views into the text that was
  // searched, empty for brackets that took no part.
  std::vector<std::string_view> groups;
};

// Any thread may use one at any time. Every search may throw PatternLimit.
class Pattern {
 public:
  explicit Pattern(std::string_view expression);  // Throws Error with what is wrong in it.

  bool matches(std::string_view text) const;  // Anywhere in the text.
  std::optional<PatternMatch> find(std::string_view text) const;
  std::vector<PatternMatch> find_all(std::string_view text) const;  // From left to right, none overlapping.
  std::string replace_all(std::string_view text,
                          const std::function<std::string(const PatternMatch&)>& replacement) const;

  size_t group_count() const;                                         // Of the brackets that catch something.
  std::optional<size_t> group_number(const std::string& name) const;  // Of "(?<name>...)".

 private:
  std::shared_ptr<const void> code_;
};

// A pattern that the program brings along: made when it is first needed, once.
class FixedPattern {
 public:
  constexpr explicit FixedPattern(const char* expression) : expression_(expression) {}

  const Pattern& operator*() const;
  const Pattern* operator->() const { return &**this; }

 private:
  const char* expression_;
  mutable std::once_flag once_;
  // Never destroyed: threads may search until the process is gone.
  mutable const Pattern* pattern_ = nullptr;
};

}  // namespace quorva
