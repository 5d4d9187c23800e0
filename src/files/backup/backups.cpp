/*
 * Finds, lists and clears away the backups in the private folder, and tells how large a new one
 * may be. They lie in the root folder and in "automations" below it; stored_backups reads one of
 * the two, newest first, and pruning counts on that order. A folder is a backup only once it has
 * its manifest, so listing and pruning pass over one that is still being made.
 * remove_unfinished_backups deletes such folders, so it mustn't run while a backup is being
 * written.
 */
#include "files/backup/backups.h"

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <limits>
#include <map>
#include <set>
#include <utility>

#include "base/log.h"
#include "base/text.h"
#include "db/settings.h"
#include "files/backup/backup_manifest.h"
#include "files/backup/session_ids.h"
#include "files/read/walk.h"
#include "files/read/zip_archive.h"
#include "json/words.h"
#include "os/file_facts.h"
#include "os/file_store.h"
#include "os/folders.h"

namespace quorva {

constexpr auto kBackupKinds = json::words("sort", "automation");
const json::Record BackupListEntry::record{
    "BackupListEntry",
    json::field("file_count", &BackupListEntry::file_count),
    json::field("folder_path", &BackupListEntry::folder_path),
    json::word_field<kBackupKinds>("kind", &BackupListEntry::kind),
    json::field("session_id", &BackupListEntry::session_id),
    json::field("timestamp", &BackupListEntry::timestamp),
    json::field("zip_size_bytes", &BackupListEntry::zip_size_bytes),
};
const json::Record BackupList::record{
    "BackupList",
    json::field("backups", &BackupList::backups),
};

namespace fs = std::filesystem;
namespace {

constexpr uint64_t kMega = 1024 * 1024;
constexpr uint64_t kGiga = 1024 * kMega;
constexpr uint64_t kUsualLimit = 1024 * kMega;
constexpr uint64_t kTooSlowAbove = 50 * kGiga;
constexpr uint64_t kMustStayFree = 2 * kGiga;
constexpr size_t kKept = 10;
constexpr std::string_view kAutomations = "automations";

bool is_finished(const fs::path& backup) {
  const auto manifest = file_facts(backup / kBackupManifest);
  return manifest && manifest->kind == FileKind::kFile;
}

// Backups push out only older ones of their own kind, which is told by how their names begin.
std::string_view kind_of(const StoredBackup& backup) {
  // The answer refers to the prefix constants and not to this local name, so it stays valid after
  // the return. A name that is nothing but a prefix belongs to the kind "".
  const std::string name = backup.path.filename();
  for (const std::string_view prefix : {std::string_view("rule_"), kUnattendedPrefix}) {
    if (name.starts_with(prefix) && name.size() > prefix.size()) return prefix;
  }
  return "";
}

void remove_old_backup(const fs::path& backup) {
  log_info("Removing old backup: {}", backup.filename().native());
  std::error_code error;
  fs::remove_all(backup, error);
  // A backup that can't be removed is only logged, so the pruning goes on with the next one.
  if (error) log_warn("Failed to remove old backup {}: {}", backup.filename().native(), error.message());
}

void prune_old_backups(const fs::path& folder, const fs::path& newest) {
  std::map<std::string_view, size_t> seen;
  for (const StoredBackup& backup : stored_backups(folder)) {
    // Counts from the newest on for each kind: of eleven the eleventh goes. `newest` is counted
    // too but stays even if its time puts it further back.
    if (++seen[kind_of(backup)] > kKept && backup.path != newest) remove_old_backup(backup.path);
  }
}

json::Value read_manifest(const StoredBackup& backup) {
  try {
    if (!backup.is_zip) return json::parse(read_file(backup.path / kBackupManifest).value_or(""));
    const ZipArchive archive(backup.path);
    const auto manifest = archive.find(std::string(kBackupManifest));
    return manifest ? json::parse(archive.read(*manifest)) : json::Value();
  } catch (const Error&) {
    return {};  // It is a backup all the same, and the person sees it.
  }
}

void add_list_entries(const fs::path& folder, const std::string& kind,
                      std::vector<BackupListEntry>& entries) {
  for (const StoredBackup& backup : stored_backups(folder)) {
    const json::Value manifest = read_manifest(backup);
    BackupListEntry& entry = entries.emplace_back();
    entry.file_count = count_member(manifest, "file_count").value_or(0);
    entry.folder_path = text_member(manifest, "folder_path").value_or("unknown");
    entry.kind = kind;
    entry.session_id = backup.id();
    // A backup with an unreadable manifest still gets a time to be sorted by, that of its own
    // folder or zip.
    entry.timestamp = text_member(manifest, "timestamp").value_or(time_text(backup.modified));
    entry.zip_size_bytes =
        backup.is_zip ? backup.size : count_member(manifest, "total_size_bytes").value_or(0);
  }
}

// Takes away what was being added to a finished backup. What it had stays.
void remove_added_files(const fs::path& backup) {
  const json::Value manifest = json::parse(read_file(backup / kBackupManifest).value_or(""));
  // Without this, a manifest that names no files would have each file of the backup but the
  // manifest and the marker deleted below.
  if (manifest_files(manifest).empty()) return;  // Every finished one names some.
  std::set<fs::path> kept = {backup / kBackupManifest, backup / kBackupGrows};
  for (const json::Value& file : manifest_files(manifest)) {
    kept.insert(backup / kBackupFiles / place_in_backup(file));
  }
  std::error_code error;
  walk(backup, {}, [&](const WalkEntry& entry) {
    if (entry.kind == FileKind::kFile && !kept.contains(entry.path)) fs::remove(entry.path, error);
    // Stops at the first file that can't be removed. The marker then stays, because it is removed
    // only without an error.
    return error ? WalkStep::kStop : WalkStep::kOn;
  });
  // While this is there, the next start goes on.
  if (!error) fs::remove(backup / kBackupGrows, error);
}

}  // namespace

fs::path backups_root_dir() {
  return private_folder() / "backups";
}

fs::path rule_backups_dir() {
  return backups_root_dir() / kAutomations;
}

std::string StoredBackup::id() const {
  if (!is_zip) return path.filename();
  const std::string name = path.stem();
  // Without a part mark, find gives npos and substr takes the whole name.
  return name.substr(0, name.find(kBackupPart));
}

std::vector<StoredBackup> stored_backups(const fs::path& folder) {
  std::vector<StoredBackup> backups;
  walk(folder, {.max_depth = 1}, [&](const WalkEntry& entry) {
    const bool is_folder = entry.kind == FileKind::kFolder && entry.depth == 1 &&
                           entry.name() != kAutomations && is_finished(entry.path);
    const bool is_zip = entry.kind == FileKind::kFile && entry.path.extension() == ".zip";
    // One that disappears between the walk and this look is left out.
    if (const auto facts = is_folder || is_zip ? file_facts(entry.path) : std::nullopt) {
      backups.push_back({entry.path, is_zip, facts->size, facts->modified});
    }
    return WalkStep::kSkip;
  });
  // Newest first, as prune_old_backups needs it; those with equal times keep the order of the
  // walk.
  std::ranges::stable_sort(backups, std::ranges::greater(), &StoredBackup::modified);
  return backups;
}

std::optional<uint64_t> backup_size_limit(const Connection& db) {
  const std::string setting = read_setting_if_readable(db, "backup_size_limit_mb").value_or("");
  std::string_view digits = trim(setting);
  // from_chars takes no plus sign, so "+500" would otherwise fall back to the usual limit.
  if (digits.starts_with('+')) digits.remove_prefix(1);
  uint64_t megabytes = 0;
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), megabytes);
  // "abc", "5x" and a number too large for 64 bits all give the usual 1 GiB, while "0" below means
  // no limit.
  if (digits.empty() || error != std::errc() || end != digits.data() + digits.size()) return kUsualLimit;
  if (megabytes == 0) return std::nullopt;
  // Capped before multiplying, because a huge number of megabytes would wrap around to a small
  // limit.
  return std::min(megabytes, std::numeric_limits<uint64_t>::max() / kMega) * kMega;
}

std::optional<uint64_t> backup_free_space() {
  try {
    // The folder may not exist before the first backup, so the nearest existing one above it is
    // asked; it tells of the same disk.
    fs::path place = backups_root_dir();
    while (!fs::exists(place) && place.has_relative_path()) place = place.parent_path();
    return fs::space(place).available;
  } catch (const std::exception&) {
    return std::nullopt;
  }
}

std::optional<std::string_view> backup_preflight_verdict(uint64_t total, std::optional<uint64_t> free) {
  if (total > kTooSlowAbove) return "too_slow";
  if (!free) return "unknown_space";
  // `total` is at most 50 GiB here, so the sum can't overflow. A backup of 3 GiB needs 5 GiB free,
  // and with 4 it gets "no_space".
  if (*free < total + kMustStayFree) return "no_space";
  return std::nullopt;
}

void prune_backup_root(const fs::path& root, const fs::path& newest) {
  prune_old_backups(root, newest);
  // `newest` lies in one of the two folders at most; in the other it matches nothing, and the
  // plain count decides.
  prune_old_backups(root / kAutomations, newest);
}

void prune_rule_backups(const fs::path& newest) {
  prune_old_backups(rule_backups_dir(), newest);
}

void remove_unfinished_backups() {
  walk(backups_root_dir(), {.max_depth = 1}, [](const WalkEntry& entry) {
    if (entry.kind != FileKind::kFolder || entry.depth != 1 || entry.name() == kAutomations) {
      return WalkStep::kOn;
    }
    // Only a manifest that is truly absent lets the folder be deleted. Any other error, such as
    // missing rights, keeps it. errno must be read right after file_facts, before another call can
    // change it.
    if (!file_facts(entry.path / kBackupManifest) && errno == ENOENT) {
      std::error_code ignored;
      fs::remove_all(entry.path, ignored);
    } else if (file_facts(entry.path / kBackupGrows)) {
      try {
        remove_added_files(entry.path);
      } catch (const Error&) {  // What can't be understood stays whole.
      }
    }
    return WalkStep::kOn;
  });
}

BackupList list_backups() {
  BackupList list;
  const fs::path root = backups_root_dir();
  add_list_entries(root, "sort", list.backups);
  add_list_entries(root / kAutomations, "automation", list.backups);
  // Compares the timestamps as text. Entries with equal ones stay in the order they were added,
  // sorts before automations.
  std::ranges::stable_sort(list.backups, std::ranges::greater(), &BackupListEntry::timestamp);
  return list;
}

}  // namespace quorva
