/*
 * Picks the events out of a streamed answer and gathers the other lines for the error.
 */
#include "llm/protocol/streamed_lines.h"

namespace quorva {

std::optional<std::string_view> StreamedLines::next_event() {
  constexpr std::string_view kEvent = "data: ";
  while (const auto line = response_.next_line()) {
    if (line->starts_with(kEvent)) return line->substr(kEvent.size());
    keep(*line);
  }
  return std::nullopt;
}

void StreamedLines::keep(std::string_view other) {
  // A line that would reach this total is dropped whole; a shorter one after it may still fit.
  constexpr size_t kMost = 64 * 1024;
  if (others_.size() + other.size() < kMost) others_.append(other).push_back('\n');
}

LLMError StreamedLines::no_answer() {
  keep(response_.text_if_readable());  // A last line without an end.
  return no_answer_error(others_);
}

}  // namespace quorva
