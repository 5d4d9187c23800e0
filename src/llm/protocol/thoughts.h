// What a model thinks aloud before it answers is no answer. Each family has marks of its own: <think>,
// [THINK], <|begin_of_thought|>, <reasoning> and whatever comes next. All are a pair of brackets whose name
// says so.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace quorva {

struct ThoughtMark {
  size_t begin;
  size_t end;  // Behind it.
  bool closes;
};

inline constexpr size_t kLongestThoughtMark = 32;

std::optional<ThoughtMark> next_thought_mark(std::string_view reply, size_t from = 0);

std::string without_thoughts(std::string_view reply);

// The same for an answer that arrives in pieces. Answers what can be shown by now, and holds back what may
// become a mark.
class ThoughtFilter {
 public:
  std::string take(std::string_view piece);
  std::string finish();  // What was held back, and is no thought.

 private:
  std::string text_;
  size_t seen_ = 0;  // No mark can begin before it any more.
  size_t told_ = 0;  // All before it was answered, or is a thought.
  bool is_thinking_ = false;
};

}  // namespace quorva
