#include "history/ledger/folder_names.h"

#include <algorithm>
#include <filesystem>
#include <functional>
#include <optional>

#include "base/paths.h"
#include "db/ledger/whole_ledger.h"
#include "files/paths/drives.h"
#include "files/paths/file_paths.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

bool lies_in_one_of(const std::vector<std::string>& folders, const std::string& path) {
  return std::ranges::any_of(folders, [&](const auto& each) { return is_within(path, each); });
}

std::string replace_name(const std::vector<std::pair<std::string, std::string>>& names, std::string path) {
  for (const auto& [other, one] : names) {
    if (is_within(path, other)) return path.replace(0, other.size(), one);
  }
  return path;
}

}  // namespace

FolderNames FolderNames::read(Database& db, const FoundFolders& found) {
  Sorted sorted = list_sorted_folders(db);  // Nobody waits for the disk while it is held.
  const std::vector<std::string> moved = list_places_of_moved_folders(db);
  return FolderNames(std::move(sorted), moved, found);
}

FolderNames::FolderNames(Sorted sorted, const std::vector<std::string>& places_of_moved,
                         const FoundFolders& found) {
  const auto was_moved = [&](const std::string& folder) { return lies_in_one_of(places_of_moved, folder); };
  // So that those in another one follow it.
  std::ranges::sort(sorted, {}, [](const auto& each) { return each.first.size(); });
  FoldersBeside listed;
  for (auto& [folder, identity] : sorted) {
    if (!folder.starts_with('/')) continue;
    while (folder.size() > 1 && folder.ends_with('/')) folder.pop_back();
    identity = found.now(identity);
    if (!identity.empty() && !was_moved(folder)) {
      const auto now = find_folder(folder, identity, found, listed);
      if (now && *now != folder && !was_moved(*now)) others_.emplace_back(folder, *now);
      if (!now || *now != folder) continue;
    }
    const std::string real = resolve_links(folder);
    const std::string name = one_for_all(folder);
    const std::string name_of_real = one_for_all(real);
    if (real.empty() || name == name_of_real) continue;
    const bool has_name = name_of_real != real;  // Through another link.
    const auto& [other, one] = has_name ? std::pair(name, name_of_real) : std::pair(real, name);
    if (is_within(one, other)) continue;
    others_.emplace_back(other, one);
    links_.emplace_back(other, one);
  }
}

std::string FolderNames::one_for_all(std::string path) const {
  return replace_name(others_, std::move(path));
}

std::string FolderNames::through_links(std::string path) const {
  return replace_name(links_, std::move(path));
}

}  // namespace quorva
