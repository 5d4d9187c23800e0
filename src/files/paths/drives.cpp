/*
 * Keeps a list of mount points in the settings and compares it with what is mounted at the moment.
 * remember_drive_of() adds the mount point that holds a folder, is_drive_away() looks for a listed
 * one above the folder that is mounted no more, and expect_no_drive_at() strikes such places off.
 * Folders are compared with their links resolved, as the listed paths are.
 */
#include "files/paths/drives.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "base/log.h"
#include "base/paths.h"
#include "db/settings.h"
#include "files/paths/file_paths.h"
#include "json/record.h"
#include "os/file_facts.h"
#include "os/folders.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

constexpr const char* kMountPoints = "mount_points_seen";  // A JSON array of paths without links.

using MountPoints = std::vector<std::string>;

MountPoints mount_points_seen(const Connection& db) {
  try {
    return json::from_json<MountPoints>(read_setting_if_readable(db, kMountPoints).value_or("[]"));
  } catch (const json::ReadError& error) {
    log_warn("The marks of drives are damaged: {}", error.what());
    return {};
  }
}

void change_mount_points(Database& db, const std::function<void(MountPoints&)>& change) {
  try {
    Connection(db).transaction([&] {
      // Read within the transaction that writes it, so that `change` works on the stored list.
      const MountPoints before = mount_points_seen(db);
      MountPoints after = before;
      change(after);
      if (after != before) write_setting(db, kMountPoints, json::to_json_string(after));
    });
  } catch (const DatabaseError& error) {
    log_warn("Could not store the mark of a drive: {}", error.what());
  }
}

bool is_mount_point(const fs::path& folder) {
  const auto facts = file_facts(folder), parent = file_facts(folder.parent_path());
  // A folder on another volume than its parent is where a drive begins. One without facts is none,
  // so a mount point that has vanished counts as unmounted.
  return facts && parent && facts->volume != parent->volume;
}

std::optional<fs::path> mount_point_of(const fs::path& folder) {
  // Goes upwards, so the innermost mount point wins. The root itself is not asked.
  for (fs::path place = folder; place.has_relative_path(); place = place.parent_path()) {
    if (is_mount_point(place)) return place;
  }
  return std::nullopt;
}

}  // namespace

bool is_drive_away(Database& db, const fs::path& folder) {
  const std::string real = resolve_links(folder);
  return std::ranges::any_of(mount_points_seen(db), [&](const std::string& place) {
    return is_within(real, place) && !is_mount_point(place);
  });
}

void remember_drive_of(Database& db, const fs::path& folder) {
  const auto place = mount_point_of(resolve_links(folder));
  if (!place || is_within(resolve_links(home_folder()).native(), place->native())) return;
  change_mount_points(db, [&](MountPoints& seen) {
    if (std::ranges::find(seen, place->native()) == seen.end()) seen.push_back(*place);
  });
}

void expect_no_drive_at(Database& db, const fs::path& folder) {
  const std::string real = resolve_links(folder);
  change_mount_points(db, [&](MountPoints& seen) {
    // A place that is mounted now stays listed, so that its later absence is still noticed.
    std::erase_if(seen,
                  [&](const std::string& place) { return is_within(real, place) && !is_mount_point(place); });
  });
}

}  // namespace quorva
