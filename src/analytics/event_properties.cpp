/*
 * Strips usage events of what could reveal the person's files or wishes, changing the given
 * properties in place. Texts of events that quote errors are scrubbed first; then members are
 * erased by name, by path-like content, or both. Where models run decides whether error texts may
 * stay.
 */
#include "analytics/event_properties.h"

#include <algorithm>
#include <array>
#include <string>

#include "base/patterns.h"
#include "base/scrubber.h"

namespace quorva {
namespace {

// A text that begins like the path of a file.
constinit const FixedPattern PATH_LIKE_RE(
    R"(^(~[/\\]|/(Users|home|Volumes|mnt|media|private|var|tmp|Library|opt|srv|run)/|[A-Za-z]:[/\\]|\\\\))");

using json::Value;

// Their texts come from wherever something went wrong, and may quote anything.
constexpr auto kQuotingEvents =
    std::to_array<std::string_view>({"error", "panic", "sort_failed", "undo_failed", "unhandled_rejection",
                                     "ai_generation_error", "undo_engine_finished", "automation_run_failed"});

// These go whatever they hold, even a number.
constexpr auto kPathMembers = std::to_array<std::string_view>({"file_path", "folder_path"});

// Also in the private list below; this one only marks which of those may be spared.
constexpr auto kErrorMembers = std::to_array<std::string_view>({"error", "message"});

// What these hold belongs to the person's files, folders and wishes.
constexpr auto kPrivateMembers = std::to_array<std::string_view>(
    {"path",           "paths", "file",    "files",   "file_name", "filename", "folder", "folders",
     "directory",      "name",  "space",   "parent",  "target",    "label",    "query",  "prompt",
     "sorting_prompt", "text",  "content", "message", "error",     "samples"});

bool is_one_of(const auto& names, std::string_view name) {
  return std::ranges::find(names, name) != names.end();
}

bool is_text_or_object(const Value& value) {
  return value.get<std::string>() || value.get<Value::Object>();
}

// Numbers, booleans and lists of them pass: "files": 12 stays, while "files": ["a.txt"] goes.
bool tells_something(const Value& value) {
  const auto* list = value.get<Value::Array>();
  return is_text_or_object(value) || (list && std::ranges::any_of(*list, is_text_or_object));
}

}  // namespace

bool value_contains_path(const Value& value) {
  if (const auto* text = value.get<std::string>()) return PATH_LIKE_RE->matches(*text);
  if (const auto* list = value.get<Value::Array>()) return std::ranges::any_of(*list, value_contains_path);
  // Lists and objects are searched to any depth, but only their values, not the names of members.
  const auto* members = value.get<Value::Object>();
  return members &&
         std::ranges::any_of(*members, [](const auto& member) { return value_contains_path(member.second); });
}

void clean_event_properties(std::string_view event, std::string_view processing_mode, Value& properties) {
  auto* members = properties.get<Value::Object>();
  if (!members) return;
  const bool is_quoting = is_one_of(kQuotingEvents, event);
  // Must come before the erasing, which spares error texts on the ground that they were scrubbed
  // here. Only texts directly in the properties are scrubbed, not nested ones.
  if (is_quoting) {
    for (auto& [name, value] : *members) {
      if (auto* text = value.get<std::string>()) *text = scrub_pii(*text).text;
    }
  }
  const bool is_local = processing_mode == "ollama" || processing_mode == "lmstudio";
  std::erase_if(*members, [&](const auto& member) {
    const auto& [name, value] = member;
    // Comes before the exception for errors, so even a scrubbed error goes when it begins like a
    // path.
    if (is_one_of(kPathMembers, name) || value_contains_path(value)) return true;
    // For "sort_failed" with "error": "timeout", the text stays in mode "cloud". In mode "ollama"
    // the exception doesn't hold, and the text goes as a private member.
    const bool is_clean_error = is_quoting && !is_local && is_one_of(kErrorMembers, name);
    if (is_clean_error && value.template get<std::string>()) return false;
    return is_one_of(kPrivateMembers, name) && tells_something(value);
  });
}

}  // namespace quorva
