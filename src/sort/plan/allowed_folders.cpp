/*
 * Decides which destinations a list of folders allows, and changes the rows of a plan that don't
 * keep to it. A folder passes when it is on the list, when it fits one of the list's templates or,
 * unless the list is strict, when a folder above it is on the list. enforce_allowed_folders asks
 * this of each row and sends what fails to the fallback. AllowedFolders copies the list, so
 * folders that list_existing_folders adds to a constraint count only for an AllowedFolders made
 * afterwards.
 */
#include "sort/plan/allowed_folders.h"

#include <algorithm>
#include <iterator>

#include "base/text.h"
#include "sort/plan/folder_paths.h"
#include "sort/plan/folder_templates.h"

namespace quorva {
namespace {

// Calls `test` with each folder above, the nearest first, until one passes it.
template <class Test>
std::string_view find_above(std::string_view folder, Test test) {
  // "A/B/C" is tried as "A/B" and then as "A". A slash at index 0 has to end the loop: slash - 1
  // would wrap round, and the search would start again from the end.
  for (size_t slash = folder.rfind('/'); slash != std::string_view::npos;
       slash = slash ? folder.rfind('/', slash - 1) : std::string_view::npos) {
    const std::string_view above = folder.substr(0, slash);
    if (test(above)) return above;
  }
  return {};
}

// "Clients/Other" for "Clients/{Client}", when "Other" is the folder for what fits nowhere.
bool names_fallback(std::string_view folder, std::string_view pattern, std::string_view fallback) {
  const std::vector<std::string_view> names = folder_segments(folder);
  const std::vector<std::string_view> segments = folder_segments(pattern);
  // Names and segments are compared by position, as far as both reach.
  for (size_t i = 0; i < std::min(names.size(), segments.size()); ++i) {
    if (is_named_placeholder(segments[i]) && equal_but_ascii_case(names[i], fallback)) return true;
  }
  return false;
}

}  // namespace

AllowedFolders::AllowedFolders(std::span<const std::string> folders, const FoldersThere& there)
    : folders_(folders.begin(), folders.end()) {
  std::ranges::copy_if(folders, std::back_inserter(templates_), [&](const std::string& folder) {
    return path_has_placeholder(there.part_to_make(folder));
  });
}

bool AllowedFolders::lists(std::string_view folder) const {
  return folders_.contains(folder) || std::ranges::any_of(templates_, [&](const std::string& pattern) {
           return folder_matches_pattern(folder, pattern);
         });
}

std::string_view AllowedFolders::nearest_above(std::string_view folder, bool with_templates) const {
  return find_above(folder, [&](std::string_view above) {
    // Templates stand in folders_ under their own text, too. Without `with_templates` they are
    // passed over, and the search goes on further up.
    return folders_.contains(above) &&
           (with_templates || std::ranges::find(templates_, above) == templates_.end());
  });
}

bool is_allowed_folder(std::string_view folder, const AllowedFolders& allowed, bool strict_subfolders) {
  return allowed.lists(folder) || (!strict_subfolders && !allowed.nearest_above(folder, true).empty());
}

void list_existing_folders(FolderConstraint& constraint, std::span<const std::string> existing) {
  // These views point into constraint.folders. New folders are gathered in `more` and put in at
  // the end, since growing the list during the search could leave the views dangling.
  const std::set<std::string_view> named(constraint.folders.begin(), constraint.folders.end());
  const AllowedFolders allowed(constraint);
  std::vector<std::string> more;
  std::ranges::copy_if(existing, std::back_inserter(more), [&](const std::string& folder) {
    return !named.contains(folder) && is_allowed_folder(folder, allowed, constraint.strict);
  });
  constraint.folders.insert(constraint.folders.end(), more.begin(), more.end());
}

EnforcedFolders enforce_allowed_folders(std::span<SortingPlan> plan, const FolderConstraint& constraint) {
  const AllowedFolders allowed(constraint);
  const std::string& fallback = constraint.fallback;
  EnforcedFolders done;
  for (SortingPlan& row : plan) {
    std::string& target = row.target_folder;
    // "Clients/Other" fits "Clients/{Client}" and would pass as allowed, though "Other" is the
    // fallback and no client.
    const bool names_no_one = std::ranges::any_of(allowed.templates(), [&](const std::string& pattern) {
      return folder_matches_pattern(target, pattern) && names_fallback(target, pattern, fallback);
    });
    // A row that is in the fallback already is marked and counted as well, unless the list allows
    // that folder.
    if (names_no_one || !is_allowed_folder(target, allowed, constraint.strict)) {
      ++done.folded;
      target = fallback;
      row.fallback_routed = true;
      continue;
    }
    if (constraint.strict || !constraint.explicit_list || allowed.lists(target)) continue;
    const std::string_view above = allowed.nearest_above(target, false);
    // One level below the listed folder may stay. With "Clients" on the list, "Clients/Weber/2024"
    // is searched from index 8, the slash is found at 13, and "Clients/Weber" remains.
    const size_t too_deep = target.find('/', above.size() + 1);
    if (above.empty() || too_deep == std::string::npos) continue;
    target.resize(too_deep);
    ++done.cut;
  }
  return done;
}

std::string canonical_existing_folder(std::string_view folder,
                                      const std::set<std::string, std::less<>>& existing) {
  folder = without_outer_slashes(folder);
  if (existing.contains(folder)) return std::string(folder);
  const std::string_view above =
      find_above(folder, [&](std::string_view above) { return existing.contains(above); });
  // Where nothing above exists, the whole folder is kept, so a new tree can still begin.
  return std::string(above.empty() ? folder : above);
}

}  // namespace quorva
