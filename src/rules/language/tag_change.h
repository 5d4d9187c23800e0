// What a TAG action does to the tags of a file. Colours stay in the rule, for devices that have them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "json/value.h"

namespace quorva::rules {

enum class TagMode { kAdd, kRemove, kReplace };
TagMode tag_action_mode_from_str(std::string_view word);

struct TagSpec {
  std::vector<std::string> tags;
  TagMode mode = TagMode::kAdd;

  // New tags follow the old ones, and none comes twice. "Work" and "work" are one tag.
  std::vector<std::string> applied_to(const std::vector<std::string>& old_tags) const;
};
TagSpec parse_tag_params(const json::Value& params);  // Throws Error.

}  // namespace quorva::rules
