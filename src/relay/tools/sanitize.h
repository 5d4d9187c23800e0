// What a result may say when it leaves the computer: of a file its name and its Space, never its folder; of
// an entity a few known properties with short, plain values.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "json/value.h"

namespace quorva::relay {

// What the tools need to know of a Space.
struct SpaceLite {
  std::string id;
  std::string name;
  std::string folder_path;
};

// "Clients/letter.pdf" for "/home/ann/clients/a/letter.pdf": the innermost Space that holds the file, if any
// does, and the file's own name.
std::string space_relative_name(std::string_view path, std::span<const SpaceLite> spaces);

// Rewrites all paths and properties in a result, however deep they lie. It knows them by their keys.
void sanitize_tool_value(json::Value& value, std::span<const SpaceLite> spaces);

}  // namespace quorva::relay
