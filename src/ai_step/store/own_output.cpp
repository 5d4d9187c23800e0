/*
 * Puts a fixed opening on the History prompts of the AI step, and later knows its files by that
 * opening.
 */
#include "ai_step/store/own_output.h"

#include <fmt/format.h>

#include "os/file_facts.h"

namespace quorva::ai_step {
namespace {

// Shared by writer and reader: with another text, entries written before would no longer match.
constexpr std::string_view kPromptPrefix = "AI step: ";

}  // namespace

std::string history_prompt(std::string_view space_name, std::string_view space_id) {
  return fmt::format("{}{} ({})", kPromptPrefix, space_name, space_id);
}

bool placed_by_ai_step(PlacedBy& past, const std::string& path) {
  const std::optional<FileFacts> file = file_facts(path);
  return file && past.was_placed_by(path, file->size, [](std::string_view prompt) {
    return prompt.starts_with(kPromptPrefix);
  });
}

}  // namespace quorva::ai_step
