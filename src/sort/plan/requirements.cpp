/*
 * Reads from the user's prompt which top folders a sorting must use, and holds folders against
 * them. sort_requirements looks for a heading about root folders with a list below it, picks the
 * root meant for unclear files, and notes whether contents are to be read. The other two public
 * functions take that result: one tests a single folder, the other filters a whole list. Without
 * roots, the filter changes nothing and the test only checks the form of the path.
 */
#include "sort/plan/requirements.h"

#include <algorithm>
#include <set>
#include <span>

#include "base/patterns.h"
#include "base/text.h"

namespace quorva {
namespace {

constexpr size_t kMostRoots = 20;
constexpr size_t kLongestRoot = 200;

// Takes the words in both orders: "top-level folders" and "folders at the root".
constinit const FixedPattern kRootHeading(
    R"((?i)(?:root|top[- ]level|primary)\s+(?:folders?|categories)|(?:folders?|categories)\s+(?:at\s+)?(?:the\s+)?(?:root|top[- ]level))");
constinit const FixedPattern kListItem(R"(^\s*(?:[-*+]\s+|\d+[.)]\s+)(.+?)\s*$)");
// Tested on the heading line alone, so that "Never create root folders:" doesn't turn its list
// into required ones.
constinit const FixedPattern kForbids(
    R"((?i)(?:do not|don.t|never)\s+(?:use|create|touch|modify|move|sort into)|off limits|forbidden|exclude)");
constinit const FixedPattern kReview(R"((?i)review|unclassif|unsorted|uncategorized)");
constinit const FixedPattern kAsksForContents(
    R"((?i)actual\s+contents|(?:analy[sz]e|read|examine|inspect)[^\n.!]{0,60}\bcontents?\b|(?:based on|by|using)\s+(?:the\s+)?(?:document\s+)?contents?\b|content[- ]based\s+(?:classif|sort|organi))");

// Takes off one mark of a kind per round until a round finds none: "**Bills**" becomes "*Bills*",
// then "Bills".
std::string_view without_quotes(std::string_view text) {
  constexpr std::string_view kQuotes[] = {"*", "`", "\"", "'", "“", "”", "‘", "’"};
  for (bool found = true; found;) {
    found = false;
    for (const std::string_view quote : kQuotes) {
      if (text.starts_with(quote)) text.remove_prefix(quote.size()), found = true;
      if (text.ends_with(quote)) text.remove_suffix(quote.size()), found = true;
    }
  }
  return text;
}

bool can_be_root(std::string_view name) {
  // The length 4 is needed for the zero byte at the end of the set; without it the set would stop
  // before that byte.
  return !name.empty() && name.size() <= kLongestRoot && name != "." && name != ".." &&
         name.find_first_of(std::string_view("/\\:\0", 4)) == std::string_view::npos;
}

// The items of the list that begins with the first of the lines; one more than are allowed at most.
std::vector<std::string> read_list(std::span<const std::string_view> lines) {
  std::vector<std::string> items;
  for (const std::string_view line : lines) {
    if (trim(line).empty()) continue;
    const auto item = kListItem->find(line);
    if (!item) break;
    const std::string_view name = trim(without_quotes(trim(item->groups[1])));
    // A name that can't be a single folder, such as "Finance/Bills", ends the list, but the items
    // before it are kept.
    if (!can_be_root(name)) break;
    if (std::ranges::find(items, name) == items.end()) items.emplace_back(name);
    // Stops at the 21st different name, which is how find_roots can tell a list that is too long
    // from one that is just full.
    if (items.size() > kMostRoots) break;
  }
  return items;
}

std::vector<std::string> find_roots(std::string_view prompt) {
  const std::vector<std::string_view> lines = split(prompt, '\n');
  for (size_t i = 0; i < lines.size(); ++i) {
    if (!kRootHeading->matches(lines[i]) || kForbids->matches(lines[i])) continue;
    std::vector<std::string> roots = read_list(std::span(lines).subspan(i + 1));
    // A list with fewer than two names or more than twenty is passed over, and a later heading may
    // still give the roots.
    if (roots.size() >= 2 && roots.size() <= kMostRoots) return roots;
  }
  return {};
}

}  // namespace

SortRequirements sort_requirements(std::string_view prompt) {
  SortRequirements required{find_roots(prompt), std::nullopt, kAsksForContents->matches(prompt)};
  const auto review =
      std::ranges::find_if(required.roots, [](const auto& root) { return kReview->matches(root); });
  // Only one of the required roots can become the review folder, and the first that fits is taken.
  if (review != required.roots.end()) required.review_root = *review;
  return required;
}

bool meets_required_roots(const SortRequirements& required, std::string_view folder) {
  const std::string path = replace_each(folder, '\\', '/');
  for (const std::string_view name : split(path, '/')) {
    // Refuses paths with empty names or dots even if no roots are required, so "Finance/../Other"
    // can't leave its root.
    if (name.empty() || name == "." || name == "..") return false;
  }
  // The added slash keeps "Finances" from passing for "Finance". Case counts.
  return required.roots.empty() || std::ranges::any_of(required.roots, [&](const std::string& root) {
           return path == root || path.starts_with(root + "/");
         });
}

std::vector<std::string> restrict_to_required_roots(const SortRequirements& required,
                                                    const std::vector<std::string>& folders) {
  if (required.roots.empty()) return folders;
  // Required roots come first, in the order of the prompt, even if no folder uses them.
  std::vector<std::string> kept = required.roots;
  // The views point into the two arguments and not into kept, whose strings may move as it grows.
  std::set<std::string_view> seen(required.roots.begin(), required.roots.end());
  for (const std::string& folder : folders) {
    if (meets_required_roots(required, folder) && seen.insert(folder).second) kept.push_back(folder);
  }
  return kept;
}

}  // namespace quorva
