/*
 * Finds the bracketed marks around a model's thoughts and cuts out what lies between them. A whole
 * reply runs through the same filter as one that arrives in pieces. The filter keeps all its text
 * and moves two places forward through it: how far marks were sought, and how far text was told or
 * dropped. `finish` must follow the last `take`, or a held back ending is lost.
 */
#include "llm/protocol/thoughts.h"

#include <algorithm>

#include "base/number_text.h"
#include "base/text.h"

namespace quorva {
namespace {

constexpr size_t npos = std::string_view::npos;

bool is_in_name(char c) {
  return is_ascii_letter(c) || std::string_view("_|/-:.").find(c) != npos;
}

// A file may be called "[Reasoning].pdf", and models repeat "<reason>" from a question.
bool is_quoted(std::string_view reply, size_t place) {
  return place > 0 && std::string_view("\"'`/\\").find(reply[place - 1]) != npos;
}

// From its bracket to the other one, or to the end of the text where that may still come.
std::string_view bracketed(std::string_view text) {
  const auto end = std::find_if_not(text.begin() + 1, text.end(), is_in_name);
  const size_t length = end - text.begin();
  // Without this limit a long unclosed name would be held back as a possible mark until the reply
  // ends.
  if (length >= kLongestThoughtMark) return {};
  if (end == text.end()) return text;
  return *end == (text[0] == '<' ? '>' : ']') ? text.substr(0, length + 1) : std::string_view();
}

bool is_whole(std::string_view mark) {
  return mark.ends_with('>') || mark.ends_with(']');
}

size_t next_bracket(std::string_view reply, size_t from) {
  size_t place = reply.find_first_of("<[", from);
  while (place != npos && is_quoted(reply, place)) place = reply.find_first_of("<[", place + 1);
  return place;
}

// The place of a bracket whose name runs to the end of the text, else the size: "Hi <thi" gives 3.
size_t unfinished_mark(std::string_view reply, size_t from) {
  for (size_t place = next_bracket(reply, from); place != npos; place = next_bracket(reply, place + 1)) {
    const std::string_view mark = bracketed(reply.substr(place));
    if (!mark.empty() && !is_whole(mark)) return place;
  }
  return reply.size();
}

}  // namespace

std::optional<ThoughtMark> next_thought_mark(std::string_view reply, size_t from) {
  for (size_t place = next_bracket(reply, from); place != npos; place = next_bracket(reply, place + 1)) {
    const std::string_view mark = bracketed(reply.substr(place));
    if (!is_whole(mark)) continue;
    const std::string name = to_lower(mark);
    const auto says = [&](std::string_view word) { return name.find(word) != npos; };
    if (!says("think") && !says("thought") && !says("reason")) continue;
    // In "<|end_of_thought|>" the name starts at 2 with "end", in "</think>" at 1 with a slash;
    // both close.
    const size_t first = name.find_first_not_of("<[|");
    const bool closes = name[first] == '/' || name.compare(first, 3, "end") == 0;
    return ThoughtMark{place, place + mark.size(), closes};
  }
  return std::nullopt;
}

std::string without_thoughts(std::string_view reply) {
  // Some servers swallow where they begin.
  const auto first = next_thought_mark(reply);
  // "plan</think>Yes" becomes "Yes". The filter alone would tell "plan", since it saw no
  // beginning.
  if (first && first->closes) reply.remove_prefix(first->end);
  ThoughtFilter filter;
  std::string said = filter.take(reply);
  return said += filter.finish();
}

std::string ThoughtFilter::take(std::string_view piece) {
  // Told text stays too, because `is_quoted` needs the character before a bracket, and a title
  // mark needs all before it. After "Hi <thi" the answer is "Hi "; "nk>x</think>Yes" then answers
  // "Yes".
  text_ += piece;
  std::string said;
  while (const auto mark = next_thought_mark(text_, seen_)) {
    seen_ = mark->end;
    // "[Reason]" amid an answer is a title.
    const bool opens =
        !is_thinking_ && !mark->closes &&
        (text_[mark->begin] == '<' || trim(std::string_view(text_).substr(0, mark->begin)).empty());
    if (!opens && !mark->closes) continue;
    if (!is_thinking_) said += text_.substr(told_, mark->begin - told_);
    is_thinking_ = opens;
    // For an opening mark this stays at its bracket, so that `finish` can tell "<", whose rest is
    // dropped, from "[", whose rest is given back.
    told_ = opens ? mark->begin : mark->end;
  }
  seen_ = unfinished_mark(text_, seen_);
  if (is_thinking_) return said;
  said += text_.substr(told_, seen_ - told_);
  told_ = seen_;
  return said;
}

// Thoughts that were cut short have no end; a title has none either.
std::string ThoughtFilter::finish() {
  return is_thinking_ && text_[told_] == '<' ? "" : text_.substr(told_);
}

}  // namespace quorva
