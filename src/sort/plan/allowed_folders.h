// A sort that may use certain folders only: which destinations are on the list, and how a finished plan is
// made to keep to it. Letter case counts.
#pragma once

#include <cstddef>
#include <map>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "sort/plan/folder_templates.h"
#include "sort/plan/plan.h"

namespace quorva {

struct FolderConstraint {
  std::vector<std::string> folders;  // Each once; some may have placeholders (sort/plan/folder_templates.h).
  std::string fallback;              // For files that fit nowhere.
  std::map<std::string, std::string> notes;  // What the user says about a folder.
  bool strict = false;                       // No folders below those on the list.
  bool explicit_list = true;                 // The user's own, not just what the wish's words ask for.
  FoldersThere there = {};                   // One of them that is there has no placeholders.
};

// The fallback where what fits nowhere stays.
inline constexpr std::string_view kNoMatchingFolder = "No matching folder";

// A list of folders, made ready for thousands of questions.
class AllowedFolders {
 public:
  AllowedFolders(std::span<const std::string> folders, const FoldersThere& there = {});
  AllowedFolders(const std::vector<std::string>& folders) : AllowedFolders(std::span(folders)) {}
  AllowedFolders(const FolderConstraint& list) : AllowedFolders(list.folders, list.there) {}

  const std::vector<std::string>& templates() const { return templates_; }
  bool names(std::string_view folder) const { return folders_.contains(folder); }
  bool lists(std::string_view folder) const;  // As it stands, or as one that a template stands for.
  // The nearest folder above that stands on the list. It may hold a placeholder only when `with_templates`.
  std::string_view nearest_above(std::string_view folder, bool with_templates) const;

 private:
  std::set<std::string, std::less<>> folders_;
  std::vector<std::string> templates_;  // Those of them that have placeholders, in the list's order.
};

bool is_allowed_folder(std::string_view folder, const AllowedFolders& allowed, bool strict_subfolders);

// Lists the folders that are there already and that the list allows without naming them: "Clients/Weber" for
// "Clients/{Client}". Models are told the list, and use what they know.
void list_existing_folders(FolderConstraint& constraint, std::span<const std::string> existing);

struct EnforcedFolders {
  size_t folded = 0;  // Rows that now go to the fallback.
  size_t cut = 0;     // Rows that went too deep below a folder of the list.
};
EnforcedFolders enforce_allowed_folders(std::span<SortingPlan> plan, const FolderConstraint& constraint);

// The folder itself without slashes at its ends, or the nearest one above that exists: a sort doesn't make
// new folders below those that it has made before.
std::string canonical_existing_folder(std::string_view folder,
                                      const std::set<std::string, std::less<>>& existing);

}  // namespace quorva
