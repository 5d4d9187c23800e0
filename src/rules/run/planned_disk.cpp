/*
 * Lays planned moves over the real disk without touching it. A move is a `take` from the old path
 * and a `put` at the new one, and lookups ask these plans before the disk. The file that `take`
 * returns keeps its real path through any number of moves.
 */
#include "rules/run/planned_disk.h"

#include "files/move/move.h"
#include "rules/language/folders.h"

namespace quorva::rules {

PlannedDisk::File PlannedDisk::file_at(const std::string& path) const {
  const auto known = files_.find(path);
  return known == files_.end() ? File{path} : known->second;
}

std::optional<FileKind> PlannedDisk::kind_at(const std::string& path) const {
  // Asked before left_, as `put` doesn't clear that: a path that one file has left may hold
  // another by now.
  if (files_.contains(path)) return FileKind::kFile;
  if (folders_.contains(path)) return FileKind::kFolder;
  if (left_.contains(path)) return std::nullopt;
  const auto facts = file_facts(path);
  if (!facts) return std::nullopt;
  if (facts->kind != FileKind::kLink) return facts->kind;
  const auto linked = file_facts_behind_links(path);
  // A link that leads nowhere still takes up its name.
  return linked ? linked->kind : FileKind::kOther;
}

bool PlannedDisk::is_free_for(const std::string& path, const std::string& place) {
  return groups_.can_lie_at(path, place, [&](const auto& name) { return !kind_at(name.native()); });
}

std::string PlannedDisk::free_name(const std::string& path, const std::string& wanted) {
  const auto is_free = [&](const auto& name) { return !kind_at(name.native()); };
  return groups_.find_place(path, file_at(path).on_disk, wanted, is_free, groups_, &last_numbers_[wanted])
      .value_or(path);
}

void PlannedDisk::put(File file, const std::string& path) {
  files_[path] = std::move(file);
  // Climbs until a folder exists or is planned, so that missing parents count too.
  for (std::string_view folder = folder_of(path); !kind_at(std::string(folder)); folder = folder_of(folder))
    folders_.emplace(folder);
}

PlannedDisk::File PlannedDisk::take(const std::string& path) {
  File file = file_at(path);
  files_.erase(path);
  left_.insert(path);
  return file;
}

}  // namespace quorva::rules
