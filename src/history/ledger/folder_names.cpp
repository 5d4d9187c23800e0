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

// The first that fits counts.
std::optional<std::string> replaced(std::string path, const FolderNames::Names& names) {
  for (const auto& [other, one] : names) {
    if (is_within(path, other)) return path.replace(0, other.size(), one);
  }
  return std::nullopt;
}

}  // namespace

FolderNames FolderNames::read(Database& db, const FoundFolders& found) {
  Sorted sorted = list_sorted_folders(db);  // Nobody waits for the disk while it is held.
  const std::vector<std::string> moved = list_places_of_moved_folders(db);
  Sorted met = list_met_folders(db);
  FolderNames names(std::move(sorted), moved, found);
  names.add_met(db, std::move(met), moved);
  return names;
}

FolderNames::FolderNames(Sorted sorted, const std::vector<std::string>& places_of_moved,
                         const FoundFolders& found) {
  const auto was_moved = [&](const std::string& folder) { return lies_in_one_of(places_of_moved, folder); };
  // So that those in another one follow it.
  std::ranges::sort(sorted, {}, [](const auto& each) { return each.first.size(); });
  for (auto& [folder, identity] : sorted) {
    if (!folder.starts_with('/')) continue;
    while (folder.size() > 1 && folder.ends_with('/')) folder.pop_back();
    if (!identity.empty() && !was_moved(folder)) {
      const auto now = find_folder(folder, identity, found);
      if (!now) lost_.emplace(folder, identity);
      if (now && *now != folder && !was_moved(*now)) others_.emplace_back(folder, *now);
      if (!now || *now != folder) continue;
    }
    const std::string real = resolve_links(folder);
    const std::string name = one_for_all(folder);
    const std::string name_of_real = one_for_all(real);
    if (real.empty() || name == name_of_real) continue;
    const bool has_name = name_of_real != real;  // Through another link.
    const auto& [other, one] = has_name ? std::pair(name, name_of_real) : std::pair(real, name);
    if (!is_within(one, other)) others_.emplace_back(other, one);
  }
}

void FolderNames::add_met(Database& db, Sorted folders, const std::vector<std::string>& places_of_moved) {
  std::map<std::string, std::string> last_names, last_owners;
  for (const auto& [folder, identity] : folders) {
    last_names[identity] = folder;  // Of those that are gone, too.
    last_owners[folder] = identity;
  }
  std::ranges::sort(folders);
  std::map<fs::path, FoundFolders> beside;          // Many may be gone from one folder.
  for (const auto& [folder, identity] : folders) {  // Outer ones first.
    const fs::path place = one_for_all(folder);
    if (lies_in_one_of(places_of_moved, folder) || is_drive_away(db, place)) continue;
    std::string& now = met_[{folder, identity}];
    if (identity_of(place) == identity) now = place;
    if (now.empty()) {
      const auto [siblings, is_new] = beside.try_emplace(place.parent_path());
      std::error_code error;
      if (is_new) {
        for (const auto& entry : fs::directory_iterator(siblings->first, error))
          siblings->second.emplace(identity_of(entry.path()).value_or(""), entry.path());
      }
      const auto found = siblings->second.find(identity);
      now = found == siblings->second.end() ? last_names.at(identity) : found->second;
    }
    if (last_owners.at(folder) == identity && now != place) renamed_.emplace(renamed_.begin(), folder, now);
  }
}

FolderNames::Names FolderNames::names_then(const RenamedFolders& met,
                                           const std::vector<std::string>& made) const {
  Names names;
  const auto add = [&](const std::string& folder, std::string now) {
    if (one_for_all(folder) != now) names.emplace_back(folder, std::move(now));
  };
  for (const auto& [folder, identity] : met) {
    const auto now =
        identity.starts_with(kMet) ? met_.find({folder, identity.substr(kMet.size())}) : met_.end();
    if (now != met_.end()) add(folder, now->second);
  }
  for (const std::string& folder : made) add(folder, replaced(folder, others_).value_or(folder));
  std::ranges::sort(names, std::greater(), [](const auto& name) { return name.first.size(); });
  return names;
}

std::string FolderNames::one_for_all(std::string path, const Names& then) const {
  for (const Names* names : {&then, &renamed_, &others_}) {
    if (auto now = replaced(path, *names)) return *std::move(now);
  }
  return path;
}

}  // namespace quorva
