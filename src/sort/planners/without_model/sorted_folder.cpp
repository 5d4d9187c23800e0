/*
 * Gathers what the planners must know of the sorted folder before they place a file. Its name is
 * worked out from the first file, and its subfolders come from the sort's list and from the
 * folders in which the files lie.
 */
#include "sort/planners/without_model/sorted_folder.h"

#include "sort/plan/folder_templates.h"
#include "sort/plan/input_files.h"

namespace quorva::without_model {
namespace {

std::string name_of_sorted_folder(const FileToPlace& file) {
  const std::vector<std::string_view> above = folders_of(file.path);
  const size_t below = file.dir.empty() ? 0 : folder_segments(file.dir).size();
  // With the folders home, Photos and Trips above a file whose dir is "Trips", below is 1 and
  // above[3 - 1 - 1] is "Photos". A path that is too short gives an empty name.
  return above.size() > below ? std::string(above[above.size() - 1 - below]) : std::string();
}

}  // namespace

SortedFolder::SortedFolder(const SortToPlan& sort, std::span<const FileToPlace> files)
    : name(files.empty() ? "" : name_of_sorted_folder(files.front())),
      settled{.copies_aside = sort.without_copies, .keeps_names = !sort.rename, .keeps_subfolders = true},
      folders(sort.existing_folders.begin(), sort.existing_folders.end()) {
  std::vector<std::string_view> names;
  for (const FileToPlace& file : files) {
    names.push_back(file.name);
    if (file.dir.empty()) continue;
    // One file in a subfolder is enough to unsettle this option.
    settled.keeps_subfolders = false;
    folders.emplace(file.dir);
  }
  kind = kind_of_all(names);
}

}  // namespace quorva::without_model
