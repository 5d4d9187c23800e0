/*
 * Rewrites the JSON of a tool result in place before it leaves. sanitize_tool_value walks down
 * through arrays and objects and decides by key: properties are rebuilt from a list of allowed
 * keys, values under a path key are cut down to Space and file name, and the rest is walked
 * further. Plain text under other keys stays as it is, so a result that carries paths under a new
 * key needs that key in kKeysOfPaths.
 */
#include "relay/tools/sanitize.h"

#include <algorithm>
#include <array>

#include "base/paths.h"
#include "base/text.h"

namespace quorva::relay {
namespace {

using Array = json::Value::Array;
using Object = json::Value::Object;

constexpr size_t kMostProperties = 24;
constexpr size_t kLongestText = 200;  // In characters.

constexpr auto kAllowedProperties =
    std::to_array<std::string_view>({"document_type", "value_type",  "metric",      "source",
                                     "currency",      "amount_type", "amount",      "value",
                                     "date",          "type",        "category",    "kind",
                                     "role",          "title",       "status",      "normalized_value",
                                     "unit",          "count",       "period",      "account",
                                     "email",         "phone",       "address",     "organization",
                                     "label",         "name",        "description", "confidence"});

constexpr auto kKeysOfPaths =
    std::to_array<std::string_view>({"path", "filePath", "sourceFilePath", "sampleFiles"});

bool is_among(std::span<const std::string_view> keys, std::string_view key) {
  return std::ranges::find(keys, key) != keys.end();
}

std::string shortened(const std::string& text) {
  const std::string_view start = first_characters(text, kLongestText);
  // The sizes are in bytes, and they are equal just when nothing was cut. A text of 250 characters
  // becomes its first 200 and an ellipsis.
  return start.size() == text.size() ? text : std::string(start) + "…";
}

Object allowed_properties(const json::Value& properties) {
  Object allowed;
  const Object* members = properties.get<Object>();
  if (!members) return allowed;
  for (const auto& [key, value] : *members) {
    // Counts what was kept, so refused keys use up none of the 24. As 28 keys are allowed, an
    // object with plain values for all of them loses four.
    if (allowed.size() == kMostProperties) break;
    if (!is_among(kAllowedProperties, key)) continue;
    if (const std::string* text = value.get<std::string>()) {
      allowed.emplace(key, shortened(*text));
    } else if (value.get<bool>() || value.number()) {
      // A null, a list or an object gets no entry even under an allowed key, so nothing nested
      // gets round the list of keys.
      allowed.emplace(key, value);
    }
  }
  return allowed;
}

// Of one path, or of a list of them.
void space_relative_names(json::Value& value, std::span<const SpaceLite> spaces) {
  if (std::string* path = value.get<std::string>()) {
    *path = space_relative_name(*path, spaces);
  } else if (Array* paths = value.get<Array>()) {
    for (json::Value& each : *paths) space_relative_names(each, spaces);
  }
}

}  // namespace

std::string space_relative_name(std::string_view path, std::span<const SpaceLite> spaces) {
  const SpaceLite* innermost = nullptr;
  for (const SpaceLite& space : spaces) {
    // Folders that hold the same file lie inside one another, so the longest path is the
    // innermost. For a file in /docs/tax, a Space at /docs/tax wins over one at /docs, whichever
    // comes first.
    const bool is_deeper = !innermost || space.folder_path.size() > innermost->folder_path.size();
    if (is_deeper && is_within(path, space.folder_path)) innermost = &space;
  }
  const std::string name(last_name(path).value_or(""));
  return innermost ? innermost->name + '/' + name : name;
}

void sanitize_tool_value(json::Value& value, std::span<const SpaceLite> spaces) {
  if (Array* elements = value.get<Array>()) {
    for (json::Value& element : *elements) sanitize_tool_value(element, spaces);
  } else if (Object* members = value.get<Object>()) {
    for (auto& [key, member] : *members) {
      if (key == "properties") {
        // Not walked any further, because only plain values are left in it.
        member = allowed_properties(member);
      } else if (is_among(kKeysOfPaths, key)) {
        space_relative_names(member, spaces);
      } else {
        sanitize_tool_value(member, spaces);
      }
    }
  }
}

}  // namespace quorva::relay
