/*
 * Turns a path from a plan into the id of a Drive folder, part by part, starting at the job's
 * folder. Each parent is listed once and its names stay in listed_. A part that is not among them
 * is made and added, so later paths with the same start reuse it.
 */
#include "service/integrations/drive/target_folders.h"

#include <vector>

#include "base/text.h"
#include "sort/plan/folder_paths.h"

namespace quorva::service::integrations {

std::string without_separators(std::string_view name) {
  const std::string safe(trim(replace_each(replace_each(name, '/', '_'), '\\', '_')));
  return safe.empty() || safe == "." || safe == ".." ? "_" : safe;
}

std::optional<std::string> TargetFolders::id_of(std::string_view path) {
  if (trim(path) == kTopFolder) return job_.folder_id;
  std::vector<std::string> names;
  for (const std::string_view part : split(path, '/')) {
    const std::string& name = names.emplace_back(trim(part));
    if (name.empty() || name == "." || name == "..") return std::nullopt;
  }
  if (names.empty()) return std::nullopt;
  std::string folder = job_.folder_id;
  for (const std::string& name : names) {
    IdsByName& known = subfolders_of(folder);
    if (!known.contains(name)) known.emplace(name, make(folder, name));
    folder = known.at(name);
  }
  return folder;
}

TargetFolders::IdsByName& TargetFolders::subfolders_of(const std::string& parent) {
  if (!listed_.contains(parent)) {
    IdsByName ids;
    const std::vector<DriveFile> folders = drive_.subfolders(parent);
    for (const DriveFile& folder : folders) ids.emplace(folder.name, folder.id);
    // Real names go in first and emplace keeps the first entry, so a folder truly named "2023_24"
    // wins over "2023/24", which goes by that name here, too.
    for (const DriveFile& folder : folders) ids.emplace(without_separators(folder.name), folder.id);
    listed_.emplace(parent, std::move(ids));
  }
  return listed_.at(parent);
}

// A listing lags behind, so it may lack the folder that a killed run has just made. The stored id finds it.
std::string TargetFolders::make(const std::string& parent, const std::string& name) {
  if (const auto id = folder_id_of(db_, job_, parent, name)) {
    if (drive_.make_folder(*id, name, parent)) return *id;
    // The stored id counts only while its folder keeps this parent and name; otherwise a folder
    // with a new id takes its place.
    const auto made = drive_.find(*id);
    if (made && made->lies_in(parent) && made->name == name) return *id;
  }
  const std::string id = drive_.new_id();
  // Stored before the folder is made, so that a run killed in between leaves the id behind.
  store_folder_id(db_, job_, parent, name, id);
  drive_.make_folder(id, name, parent);
  return id;
}

}  // namespace quorva::service::integrations
