/*
 * Turns what a request, or a tree designed by a model, says about folders into the constraint that
 * a sort must keep. Names from a request are first brought to the spelling of the folders that
 * exist, so that later comparisons can be exact. A list in the request comes first; the existing
 * folders serve as the list only if there is none and the request asks for that.
 */
#include "sort/preview/folder_constraint.h"

#include <algorithm>
#include <map>
#include <utility>

#include "base/text.h"
#include "sort/plan/folder_paths.h"
#include "sort/plan/known_folders.h"
#include "sort/plan/requirements.h"
#include "sort/plan/taxonomy.h"

namespace quorva {
namespace {

using Folders = std::vector<std::string>;

// Compares exactly, with upper and lower case, so request names must have gone through clean()
// before.
bool has(const Folders& folders, std::string_view folder) {
  return std::ranges::find(folders, folder) != folders.end();
}

// "finance/" is the "Finance" that is there.
std::string clean(std::string_view folder, const KnownFolders& existing) {
  return existing.as_known(plain_target_folder(trim(folder)).native());
}

Folders clean(const Folders& list, const KnownFolders& existing) {
  Folders folders;
  for (const std::string& entry : list) {
    std::string folder = clean(entry, existing);
    // Duplicates are found after the cleaning: if "Finance" exists, "finance/" and "Finance"
    // become one entry, at the place of the first.
    if (!folder.empty() && !has(folders, folder)) folders.push_back(std::move(folder));
  }
  return folders;
}

// `folders` must not be empty, because the last one is taken when nothing else fits. The names are
// tried in the order of the list below, not of the folders: of "Other" and "Misc", "Misc" is
// chosen.
std::string choose_fallback(const Folders& folders, const std::string& wish) {
  if (has(folders, wish)) return wish;
  for (const char* name : {"junk", "misc", "other"}) {
    const auto folder = std::ranges::find(folders, name, to_lower);
    if (folder != folders.end()) return *folder;
  }
  return folders.back();
}

// Whether the list says more than the words of the wish, which fix top folders.
bool is_explicit(const Folders& list, const Folders& roots) {
  // Compares the list as it was sent, before cleaning. With the roots "Work" and "Private", a list
  // of just these two isn't explicit; a third entry such as "Work/2024" makes it so.
  return roots.empty() || list.size() != roots.size() ||
         !std::ranges::all_of(roots, [&](const std::string& root) { return has(list, root); });
}

std::optional<FolderConstraint> constraint_of_list(const PreviewRequest& request, const KnownFolders& known) {
  Folders folders = clean(request.allowed_folders, known);
  if (folders.empty()) return std::nullopt;
  std::string fallback =
      request.leave_unmatched
          ? std::string(kNoMatchingFolder)
          : choose_fallback(folders, clean(request.unmatched_fallback.value_or(""), known));
  std::map<std::string, std::string> notes;
  // Notes get the same cleaned keys as the folders, or a note for "finance/" would not be found
  // under "Finance".
  for (const auto& [folder, note] : request.folder_notes) notes[clean(folder, known)] = note;
  return FolderConstraint{
      .folders = std::move(folders),
      .fallback = std::move(fallback),
      .notes = std::move(notes),
      .strict = request.strict_subfolder_match,
      .explicit_list = is_explicit(request.allowed_folders, sort_requirements(request.prompt).roots)};
}

}  // namespace

std::optional<FolderConstraint> constraint_of_request(const PreviewRequest& request,
                                                      std::span<const std::string> existing) {
  KnownFolders known;
  for (const std::string& folder : existing) known.add(folder);
  std::optional<FolderConstraint> folders = constraint_of_list(request, known);
  // With no existing folder this rule is passed over, since an empty list would leave nowhere to
  // go.
  if (!folders && request.only_existing && !existing.empty())
    folders = FolderConstraint{.folders = {existing.begin(), existing.end()},
                               .fallback = std::string(kNoMatchingFolder),
                               .notes = {},
                               .strict = true};
  if (!folders) return folders;
  folders->there = FoldersThere(existing);
  list_existing_folders(*folders, existing);
  return folders;
}

FolderConstraint constraint_of_taxonomy(const Folders& taxonomy, std::string_view prompt,
                                        std::span<const std::string> existing) {
  Folders folders = folder_paths_with_ancestors(taxonomy);
  // Must run before the next line moves `folders` away. The review folder that the wish names goes
  // before the catch-all folder of the tree.
  std::string fallback = sort_requirements(prompt).review_root.value_or(catch_all_folder_of(folders));
  return {.folders = std::move(folders),
          .fallback = std::move(fallback),
          .notes = {},
          .strict = false,
          .explicit_list = false,
          .there = FoldersThere(existing)};
}

}  // namespace quorva
