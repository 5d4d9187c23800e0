/*
 * Finds the folder that a loosely written path means, by comparing keys instead of texts.
 * folder_key evens out the ways of writing, and looser keys also drop accents and a final "s".
 * KnownFolders corrects a path name by name from the top, while ListedFolders looks up a shortened
 * path among the ends of the listed ones. Where several folders fit, neither picks one.
 */
#include "sort/plan/known_folders.h"

#include <algorithm>
#include <span>
#include <utility>
#include <vector>

#include "base/composed.h"
#include "base/text.h"
#include "sort/plan/folder_templates.h"

namespace quorva {
namespace {

// In this order. What is alike on the screen comes first.
constexpr std::pair<std::string_view, std::string_view> kAlike[] = {
    {"\u00a0", " "}, {"_", " "},     {"  ", " "},   {"–", "-"},    {"—", "-"},   {"'", ""},
    {"’", ""},       {"‘", ""},      {"`", ""},     {"´", ""},     {"“", "\""},  {"”", "\""},
    {" and ", "&"},  {" und ", "&"}, {" et ", "&"}, {" y ", "&"},  {" e ", "&"}, {" 및 ", "&"},
    {" 和 ", "&"},   {" 与 ", "&"},  {" 與 ", "&"}, {" 及 ", "&"}, {" & ", "&"}, {"i\u0307", "i"},
    {"ä", "ae"},     {"ö", "oe"},    {"ü", "ue"},   {"ß", "ss"},
};

// An empty parent adds no slash, so paths can be built up from nothing.
std::string join(std::string_view parent, std::string_view name) {
  return parent.empty() ? std::string(name) : std::string(parent).append("/").append(name);
}

// "Soup" is "Soups", too.
std::string in_singular(std::string key) {
  // Short words such as "gas" keep their "s".
  if (key.size() > 3 && key.ends_with('s')) key.pop_back();
  return key;
}

std::string loose_key(std::span<const std::string_view> names) {
  std::string path;
  // Each name loses its own "s" here, while in_singular on a whole path touches just the last one.
  for (const std::string_view name : names) path = join(path, in_singular(folder_key(without_accents(name))));
  return path;
}

// "Pension" for "Pension (Czech)". A number there may tell it from others: "Taxes (2019)".
std::string_view in_brief(std::string_view name) {
  const size_t remark = name.find(" (");
  const bool has_one = remark != std::string_view::npos && name.ends_with(')') &&
                       name.find_first_of("0123456789", remark) == std::string_view::npos;
  return has_one ? name.substr(0, remark) : name;
}

void add_ends(std::span<const std::string_view> names, const std::string& path, auto& paths) {
  // "Recipes/Bread" is entered under "recipe/bread" and "bread". Two folders with the same end
  // meet in one set, which is how only_one_meant notices that they can't be told apart.
  for (size_t begin = 0; begin < names.size(); ++begin) paths[loose_key(names.subspan(begin))].insert(path);
}

const auto* find(const auto& names, const std::string& key) {
  const auto known = names.find(key);
  return known == names.end() ? nullptr : &known->second;
}

}  // namespace

std::string folder_key(std::string_view path) {
  std::string key = to_lower(composed(path));
  for (const auto& [written, plain] : kAlike) {
    // Searches again from the same place, so three blanks become two and then one. This ends
    // because no replacement contains what it replaces, which new pairs must keep to.
    for (size_t at = key.find(written); at != std::string::npos; at = key.find(written, at))
      key.replace(at, written.size(), plain);
  }
  return key;
}

void KnownFolders::add_as_written(std::string_view folder) {
  std::string path;
  for (const std::string_view name : folder_segments(folder)) {
    path = join(path, name);
    // The key is the whole path, the value just its last name as written: "taxes&fees/2024" leads
    // to "2024". Several spellings of one key gather in the set.
    names_[folder_key(path)].emplace(name);
  }
}

void KnownFolders::add(std::string_view folder) {
  add_as_written(folder);
  std::string path;
  for (const std::string_view name : folder_segments(folder)) {
    path = join(path, name);
    const std::string key = folder_key(path);
    names_without_accents_[without_accents(key)].emplace(name);
    names_in_singular_[in_singular(key)].emplace(name);
  }
}

std::string KnownFolders::as_known(std::string_view folder) const {
  std::string path;
  for (const std::string_view name : folder_segments(folder)) {
    // Built on the parent as already corrected. With "Insurance/Car" known, "insurances/cars"
    // first becomes "Insurance", and then "insurance/cars" finds "Car".
    const std::string key = folder_key(join(path, name));
    const bool has_accents = std::ranges::any_of(name, [](unsigned char c) { return c >= 0x80; });
    const auto* known = find(names_, key);
    // Whoever wrote an accent meant it: "Lucia" finds "Lucía", but "Lucía" doesn't find "Lucia".
    if (!known && !has_accents) known = find(names_without_accents_, without_accents(key));
    if (!known) known = find(names_in_singular_, in_singular(key));
    // A key with two spellings gives no answer, and the name stays as it came.
    path = join(path, known && known->size() == 1 ? std::string_view(*known->begin()) : name);
  }
  return path;
}

void ListedFolders::add(const std::string& folder) {
  add_ends(folder_segments(folder), join_segments(folder_segments(folder)), by_end_);
}

void ListedFolders::add_in_brief(const std::string& folder) {
  std::vector<std::string_view> names = folder_segments(folder);
  // Without a remark there is nothing shorter to enter.
  if (names.empty() || in_brief(names.back()) == names.back()) return;
  const std::string path = join_segments(names);
  names.back() = in_brief(names.back());
  // Kept apart from the full names, so that a folder really called "Pension" is found first.
  add_ends(names, path, by_end_in_brief_);
}

std::optional<std::string> ListedFolders::only_one_meant(std::string_view folder) const {
  const std::vector<std::string_view> names = folder_segments(folder);
  // Tries the longest beginning first: "Bread/2024" is unknown, "Bread" is "Recipes/Bread", and
  // "2024" is put below it again.
  for (size_t count = names.size(); count > 0; --count) {
    const std::string key = loose_key(std::span(names).first(count));
    const auto* found = find(by_end_, key);
    if (!found) found = find(by_end_in_brief_, key);
    if (!found) continue;
    // Does not go on to shorter beginnings, which would place the folder by less than was written.
    if (found->size() > 1) return std::nullopt;
    const std::string below = join_segments(std::span(names).subspan(count));
    return below.empty() ? *found->begin() : join(*found->begin(), below);
  }
  return std::nullopt;
}

}  // namespace quorva
