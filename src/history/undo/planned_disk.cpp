/*
 * Keeps planned moves in two records: single files under their future path, with the place where
 * each lies now or nothing, and whole folders as pairs in the order of their moves. `move` adds to
 * them, `real` leads a future path back to today's, and `planned` leads the other way. A file's
 * own entry is asked before the folders are.
 */
#include "history/undo/planned_disk.h"

#include <algorithm>

#include "base/paths.h"

namespace quorva {
namespace fs = std::filesystem;

void PlannedDisk::move(const fs::path& from, const fs::path& to, bool is_folder) {
  if (!is_folder) {
    // Asked before `from` is marked as empty, or the place would be lost. After a to b and b to c,
    // c still leads to a.
    const auto now = real(from);
    files_[from] = std::nullopt;
    files_[to] = now ? std::optional(now->native()) : std::nullopt;
    return;
  }
  // What has been planned in it goes along.
  std::unordered_map<std::string, std::optional<std::string>> files;
  for (auto& [path, now] : files_) {
    const bool goes_along = is_within(path, from.native());
    files.emplace(goes_along ? to.native() + path.substr(from.native().size()) : path, std::move(now));
  }
  files_ = std::move(files);
  folders_.emplace_back(from, to);
}

bool PlannedDisk::will_be_filled(const fs::path& folder, const fs::path& without) const {
  return std::ranges::any_of(files_, [&](const auto& file) {
    const bool counts = without.empty() || !is_within(file.first, without.native());
    return file.second && counts && is_within(file.first, folder.native());
  });
}

std::optional<fs::path> PlannedDisk::real(const fs::path& path) const {
  if (const auto file = files_.find(path.native()); file != files_.end()) return file->second;
  std::string now = path;
  // Newest first: after A to B and B to C, C/x becomes B/x and then A/x.
  for (auto folder = folders_.rbegin(); folder != folders_.rend(); ++folder) {
    const auto& [from, to] = *folder;
    if (is_within(now, to)) {
      now = from + now.substr(to.size());
    } else if (is_within(now, from)) {
      return std::nullopt;
    }
  }
  return now;
}

fs::path PlannedDisk::planned(const fs::path& real) const {
  for (const auto& [place, now] : files_) {
    if (now == real.native()) return place;
  }
  std::string place = real;
  for (const auto& [from, to] : folders_) {
    if (is_within(place, from)) place = to + place.substr(from.size());
  }
  return place;
}

}  // namespace quorva
