/*
 * Reads the parameters of a tag action into a mode and a list of tags, and works out from these
 * which tags a file ends up with. parse_tag_params refuses what can't be used, and applied_to then
 * only computes a list.
 */
#include "rules/language/tag_change.h"

#include <set>

#include "base/error.h"
#include "base/text.h"
#include "rules/language/problems.h"
#include "rules/language/values.h"

namespace quorva::rules {
namespace {

// A comma always parts two tags, as it does where they are stored.
void add_tags(const json::Value* text, std::vector<std::string>& tags) {
  // What isn't text adds nothing and raises no error, so a list of nothing but numbers ends up
  // empty.
  if (!text || !text->get<std::string>()) return;
  for (const std::string_view tag : split(*text->get<std::string>(), ',')) {
    if (!trim(tag).empty()) tags.emplace_back(trim(tag));
  }
}

}  // namespace

TagMode tag_action_mode_from_str(std::string_view word) {
  const std::string lower = to_lower(word);
  if (lower == "set" || lower == "replace") return TagMode::kReplace;
  return lower == "remove" ? TagMode::kRemove : TagMode::kAdd;
}

TagSpec parse_tag_params(const json::Value& params) {
  TagSpec spec;
  if (const std::string* mode = params.text_at("/mode")) spec.mode = tag_action_mode_from_str(*mode);
  const json::Value* list = params.find("tags") ? params.find("tags") : params.find("tag");
  if (!list) throw Error(kTagsMissing);
  if (const auto* items = list->get<json::Value::Array>()) {
    // An item may be an object with a "name", or the text itself.
    for (const json::Value& item : *items) add_tags(item.find("name") ? item.find("name") : &item, spec.tags);
  } else if (list->get<std::string>()) {
    add_tags(list, spec.tags);
  } else {
    throw Error(kTagsUnreadable);
  }
  // An empty list has a meaning only when replacing: it takes all tags away.
  if (spec.tags.empty() && spec.mode != TagMode::kReplace) throw Error(kTagsEmpty);
  return spec;
}

// Tags are compared in folded form but kept as written. With "Work" on the file, adding "work" and
// "Tax" gives "Work", "Tax". When replacing, the result starts empty, so new tags are checked only
// against each other.
std::vector<std::string> TagSpec::applied_to(const std::vector<std::string>& old_tags) const {
  std::vector<std::string> result;
  std::set<std::string> left_out;
  if (mode == TagMode::kRemove) {
    for (const std::string& tag : tags) left_out.insert(comparison_text(tag, false));
    for (const std::string& tag : old_tags) {
      if (!left_out.contains(comparison_text(tag, false))) result.push_back(tag);
    }
    return result;
  }
  if (mode == TagMode::kAdd) result = old_tags;
  for (const std::string& tag : result) left_out.insert(comparison_text(tag, false));
  for (const std::string& tag : tags) {
    if (left_out.insert(comparison_text(tag, false)).second) result.push_back(tag);
  }
  return result;
}

}  // namespace quorva::rules
