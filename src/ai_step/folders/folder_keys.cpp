/*
 * Compares folders by turning each path into a list of comparison keys, one for each name, and
 * matching those lists from the front. Whole names are compared, so "Invoices2" is not inside
 * "Invoices". Results are cut from the original text rather than from the keys, which keeps the
 * spelling.
 */
#include "ai_step/folders/folder_keys.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>

#include "base/text.h"
#include "rules/language/values.h"
#include "sort/plan/folder_paths.h"

namespace quorva::ai_step {
namespace {

// The names are views into the path, so its text must outlive them. Empty names are dropped:
// "/a//b/" and "a/b" both give "a" and "b".
std::vector<std::string_view> names_in(std::string_view path) {
  std::vector<std::string_view> names = split(path, '/');
  std::erase(names, "");
  return names;
}

// One key for each name, since a name and its key may differ in length.
using PathKey = std::vector<std::string>;

PathKey path_key(std::string_view path) {
  PathKey key;
  for (const std::string_view name : names_in(path)) key.push_back(rules::comparison_text(name, false));
  return key;
}

// Blanks around each name don't count, so "Invoices / 2024" equals "Invoices/2024". Names are
// erased after trimming, since one made of blanks becomes empty only then.
PathKey written_folder_key(std::string_view folder) {
  PathKey key = path_key(replace_each(folder, '\\', '/'));
  for (std::string& name : key) name = std::string(trim(name));
  std::erase(key, "");
  return key;
}

// An empty front matches nothing; otherwise an empty root or folder would contain every path. A
// front longer than the key fails too, as mismatch stops before its end.
bool begins_with(const PathKey& key, const PathKey& front) {
  return !front.empty() && std::ranges::mismatch(front, key).in1 == front.end();
}

}  // namespace

bool same_path(std::string_view one, std::string_view other) {
  return path_key(one) == path_key(other);
}

bool is_inside_any_folder(std::string_view path, const std::vector<std::string>& folders) {
  const PathKey key = path_key(path);
  return std::ranges::any_of(folders, [&](const std::string& folder) {
    const PathKey front = path_key(folder);
    // The strict size comparison keeps the folder itself from counting as inside.
    return front.size() < key.size() && begins_with(key, front);
  });
}

std::optional<std::string> relative_path_under(std::string_view root, std::string_view path) {
  const PathKey front = path_key(root);
  if (!begins_with(path_key(path), front)) return std::nullopt;
  const std::vector<std::string_view> names = names_in(path);
  // Skipping front.size() names is right because path_key makes exactly one key for each name.
  // With the root "/S/Work", "/s/work/Invoices/a.pdf" gives "Invoices/a.pdf".
  return fmt::to_string(fmt::join(names.begin() + front.size(), names.end(), "/"));
}

std::string normalize_folder(std::string_view folder) {
  return plain_target_folder(trim(folder));
}

bool folder_is_within(std::string_view folder, std::string_view outer) {
  return begins_with(written_folder_key(folder), written_folder_key(outer));
}

// For the rule folder "Projects/Alpha", the answers "projects/alpha/Protocol", "Alpha/Protocol"
// and "Protocol" all give "Projects/Alpha/Protocol". "Other/Protocol" gives the rule folder
// itself.
std::string clamp_to_rule_folder(std::string_view answer, const std::string& rule_folder,
                                 std::string_view fallback_folder) {
  const std::vector<std::string_view> own = names_in(rule_folder);
  const std::string folder = normalize_folder(answer);
  const std::vector<std::string_view> names = names_in(folder);
  if (own.empty() || names.empty()) return rule_folder;

  // The rule's own spelling stays: here "invoices" would be a second folder beside "Invoices".
  const auto inside = [&](auto first_name) {
    if (first_name == names.end()) return rule_folder;
    return fmt::format("{}/{}", rule_folder, fmt::join(first_name, names.end(), "/"));
  };
  if (begins_with(path_key(folder), path_key(rule_folder))) return inside(names.begin() + own.size());

  const auto own_name = std::ranges::find_if(
      names, [&](std::string_view name) { return equal_but_ascii_case(name, own.back()); });
  if (own_name != names.end()) return inside(own_name + 1);

  // A lone name is taken as a new subfolder, unless it is the top folder of the rule or the
  // fallback: "Projects" then means a place outside, not "Projects/Alpha/Projects".
  const bool is_one_new_name = names.size() == 1 && !equal_but_ascii_case(folder, own.front()) &&
                               !equal_but_ascii_case(folder, fallback_folder);
  return is_one_new_name ? inside(names.begin()) : rule_folder;
}

}  // namespace quorva::ai_step
