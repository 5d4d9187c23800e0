#include "sort/preview/folder_constraint.h"

#include <algorithm>
#include <utility>

#include "base/text.h"
#include "sort/plan/folder_paths.h"
#include "sort/plan/requirements.h"
#include "sort/plan/taxonomy.h"

namespace quorva {
namespace {

using Folders = std::vector<std::string>;

bool has(const Folders& folders, std::string_view folder) {
  return std::ranges::find(folders, folder) != folders.end();
}

// "Finance/" is "Finance".
Folders clean(const Folders& list) {
  Folders folders;
  for (const std::string& entry : list) {
    std::string folder = plain_target_folder(trim(entry));
    if (!folder.empty() && !has(folders, folder)) folders.push_back(std::move(folder));
  }
  return folders;
}

std::string choose_fallback(const Folders& folders, const std::optional<std::string>& wish) {
  if (wish) {
    const std::string folder = plain_target_folder(trim(*wish));
    if (has(folders, folder)) return folder;
  }
  for (const char* name : {"junk", "misc", "other"}) {
    const auto folder = std::ranges::find(folders, name, to_lower);
    if (folder != folders.end()) return *folder;
  }
  return folders.back();
}

// Whether the list says more than the words of the wish, which fix top folders.
bool is_explicit(const Folders& list, const Folders& roots) {
  return roots.empty() || list.size() != roots.size() ||
         !std::ranges::all_of(roots, [&](const std::string& root) { return has(list, root); });
}

}  // namespace

std::optional<FolderConstraint> constraint_of_request(const PreviewRequest& request) {
  Folders folders = clean(request.allowed_folders);
  if (folders.empty()) return std::nullopt;
  std::string fallback = request.leave_unmatched ? std::string(kNoMatchingFolder)
                                                 : choose_fallback(folders, request.unmatched_fallback);
  return FolderConstraint{
      .folders = std::move(folders),
      .fallback = std::move(fallback),
      .notes = request.folder_notes,
      .strict = request.strict_subfolder_match,
      .explicit_list = is_explicit(request.allowed_folders, sort_requirements(request.prompt).roots)};
}

FolderConstraint constraint_of_taxonomy(const Folders& taxonomy, std::string_view prompt) {
  Folders folders = folder_paths_with_ancestors(taxonomy);
  std::string fallback = sort_requirements(prompt).review_root.value_or(catch_all_folder_of(folders));
  return {.folders = std::move(folders),
          .fallback = std::move(fallback),
          .notes = {},
          .strict = false,
          .explicit_list = false};
}

}  // namespace quorva
