// The copies of people's files that are made before something moves them: where they lie, how much room they
// may take, and which go when there are too many. presort_backup.h makes them, backup_restore.h puts the
// files back.
//
// A backup is a folder with the copies in "files" and their description in "manifest.json", or a zip archive
// with all of that. One without a manifest was never finished. The folder "automations" has backups of its
// own.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/clock.h"
#include "db/engine/database.h"
#include "json/record.h"

namespace quorva {

std::filesystem::path backups_root_dir();  // ~/.quorva/backups. Throws Error.
std::filesystem::path rule_backups_dir();  // Its folder "automations".

struct StoredBackup {
  std::filesystem::path path;
  bool is_zip = false;
  uint64_t size = 0;
  WallTime modified;

  std::string id() const;  // Of the entry in History. Several zips may belong to one.
};
std::vector<StoredBackup> stored_backups(const std::filesystem::path& folder);  // Newest first.

// --- Room ---

// In bytes; nothing when the person set no limit.
std::optional<uint64_t> backup_size_limit(const Connection& db);
std::optional<uint64_t> backup_free_space();  // Nothing when it isn't known.
// Why a backup above the limit can't be made even if the person wants it: "too_slow", "unknown_space" or
// "no_space".
std::optional<std::string_view> backup_preflight_verdict(uint64_t total, std::optional<uint64_t> free);

// --- Tidying up ---

// Keeps the ten newest of each kind, and the one that was just made, whatever the clock says. Those of
// unattended runs (session_ids.h) are kinds of their own.
void prune_backup_root(const std::filesystem::path& root, const std::filesystem::path& newest = {});
void prune_rule_backups(const std::filesystem::path& newest);

// For the start of the program: deletes what a backup has left that was being made when the program died.
void remove_unfinished_backups();

// --- For the pages ---

struct BackupListEntry {
  uint64_t file_count = 0;
  std::string folder_path = "unknown";
  std::string kind;  // "sort" or "automation"
  std::string session_id;
  std::string timestamp;
  uint64_t zip_size_bytes = 0;
  static const json::Record record;
};
struct BackupList {
  std::vector<BackupListEntry> backups;  // Newest first.
  static const json::Record record;
};
BackupList list_backups();

}  // namespace quorva
