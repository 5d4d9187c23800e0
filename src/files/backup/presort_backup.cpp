#include "files/backup/presort_backup.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <map>
#include <mutex>
#include <span>
#include <unordered_set>
#include <utility>

#include "base/bytes.h"
#include "base/clock.h"
#include "base/log.h"
#include "base/text.h"
#include "base/thread.h"
#include "db/ledger/file_operations.h"
#include "files/backup/backup_manifest.h"
#include "files/backup/backup_phrases.h"
#include "files/backup/backups.h"
#include "files/move/move.h"
#include "files/move/new_file.h"
#include "files/paths/file_names.h"
#include "files/paths/file_paths.h"
#include "files/read/content.h"
#include "json/value.h"
#include "os/file_descriptor.h"
#include "os/file_facts.h"
#include "os/file_store.h"
#include "os/private_dir.h"
#include "os/system_error.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

constexpr int kNamesTried = 9999;
constexpr size_t kErrorsTold = 3;
constexpr size_t kCopiers = 6;  // More of them only wait for the disk.
constexpr size_t kFilesForACopier = 50;

// One file that this run copies.
struct PlannedCopy {
  std::string source;
  std::string relative;  // To the sorted folder, where it lay first.
  std::string original;
  uint64_t size = 0;
};

// A path that JSON can't hold belongs to a file that never moves by itself.
bool is_text(const fs::path& path) {
  return to_valid_utf8(path.native()) == path.native();
}

fs::path folder_of_backup(const std::string& session_id) {
  const fs::path name = plain_relative_path(session_id);
  if (name != session_id || name.has_parent_path()) throw ProgramError("Invalid backup session id");
  return backups_root_dir() / name;
}

bool is_gone(const fs::path& file) {
  return !file_facts(file) && errno == ENOENT;
}

BackupError cannot_grow(const std::string& details) {
  return BackupError(kBackupCannotGrow, {{"details", details}});
}

BackupError not_stored(const char* details, std::error_code error) {
  return BackupError(kBackupNotStored, {{"details", details}, {"cause", sentence_of(error)}}, error);
}

// The manifest of the backup that shall grow; null when there is none.
json::Value earlier_manifest(const fs::path& backup, const fs::path& folder) {
  std::optional<std::string> text;
  try {
    text = read_file(backup / kBackupManifest);
  } catch (const Error& error) {
    throw BackupError(kBackupNotStored,
                      {{"details", "Cannot read existing backup manifest"}, {"cause", error.sentence()}});
  }
  if (!text) return {};
  json::Value manifest;
  try {
    manifest = json::parse(*text);
  } catch (const json::ReadError& error) {
    throw cannot_grow(fmt::format("Cannot extend unreadable backup manifest: {}", error.what()));
  }
  const auto earlier_folder = text_member(manifest, "folder_path");
  if (!earlier_folder) throw cannot_grow("Cannot extend backup with no original folder");
  if (!same_file_path(*earlier_folder, folder)) {
    throw cannot_grow("Cannot extend a backup for a different folder");
  }
  const json::Value* const files = manifest.find("files");
  if (!files || !files->get<json::Value::Array>()) {
    throw cannot_grow("Cannot extend backup with an unreadable file list");
  }
  return manifest;
}

std::unordered_set<std::string> collect_original_paths(const json::Value::Array& files,
                                                       const fs::path& folder) {
  std::unordered_set<std::string> originals;
  for (const json::Value& file : files) {
    if (auto original = text_member(file, "original_path")) {
      originals.insert(std::move(*original));
    } else if (const auto path = text_member(file, "path")) {
      originals.insert(folder / *path);
    }
  }
  return originals;
}

// Side by side, where there are enough files for that.
void share_files(const std::string& name, size_t count, const std::function<void(size_t)>& work) {
  share_work(name, count, work, std::min(kCopiers, count / kFilesForACopier));
}

// What this run has to copy.
std::vector<PlannedCopy> plan_copies(const std::vector<BackupSource>& sources, const fs::path& folder,
                                     std::unordered_set<std::string> originals) {
  std::vector<std::optional<uint64_t>> sizes(sources.size());
  share_files("sizes", sources.size(), [&](size_t i) { sizes[i] = size_in_backup(sources[i].current_path); });

  std::vector<PlannedCopy> plan;
  plan.reserve(sources.size());
  for (size_t i = 0; i < sources.size(); ++i) {
    const auto& [current, original] = sources[i];
    std::string relative =
        plain_relative_path(relative_path_under(original, folder).value_or(fs::path(original).filename()));
    if (relative.empty() || !is_text(original) || originals.contains(original)) continue;
    // A file is left out only when it has no size for sure, and not because a thread has failed.
    const auto size = sizes[i] ? sizes[i] : size_in_backup(current);
    if (!size) continue;
    originals.insert(original);
    plan.push_back({current, std::move(relative), original, *size});
  }
  return plan;
}

struct StoredCopy {
  fs::path place;  // Below "files".
  uint64_t size = 0;
};

// A backup to which files are being added. Unless it is committed, all that was added goes again.
class GrowingBackup {
 public:
  GrowingBackup(fs::path folder, bool is_new) : folder_(std::move(folder)), is_new_(is_new) {
    std::error_code ignored;
    if (is_new_) fs::remove_all(folder_, ignored);  // Without a manifest it is what a dead program left.
    make_private_dir(files());
    if (is_new_) return;
    const FileDescriptor sign(
        ::open((folder_ / kBackupGrows).c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, S_IRUSR | S_IWUSR));
    if (!sign) throw system_error();
  }
  GrowingBackup(const GrowingBackup&) = delete;
  ~GrowingBackup() {
    std::error_code ignored;
    if (is_new_ && !is_committed_) {
      fs::remove_all(folder_, ignored);
      return;
    }
    if (!is_committed_) {
      for (const std::string& copy : copies_) fs::remove(copy, ignored);
    }
    fs::remove(folder_ / kBackupGrows, ignored);
  }

  // Several threads may add files. What a dead program leaves half copied is no harm: the manifest doesn't
  // name it, and the next start deletes it.
  std::error_code add(const PlannedCopy& planned, const GoOn& go_on, StoredCopy& stored) {
    const FileDescriptor in(::open(planned.source.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK | O_NOFOLLOW));
    if (!in) return last_error();
    stored.place = planned.relative;
    FileDescriptor copy = create(stored.place);
    if (!copy && (errno == ENOENT || errno == ENOTDIR)) {
      if (const auto error = make_folder_for(stored.place)) return error;
      copy = create(stored.place);
    }
    if (!copy) return last_error();
    if (!is_new_) {
      const std::lock_guard lock(mutex_);
      copies_.push_back(files() / stored.place);
    }
    const std::error_code error = copy_file_into(copy.get(), in.get(), go_on);
    if (error) {
      unlink((files() / stored.place).c_str());
    } else if (const auto facts = file_facts(copy.get())) {
      stored.size = facts->size;
    }
    return error;
  }

  void commit(const json::Value& manifest) {
    // Nobody waits until the copies themselves are on the disk, which can take minutes. If the power fails
    // before, they are too short, and the restore sees it from their sizes.
    NewFile file;
    const fs::path place = folder_ / kBackupManifest;
    std::error_code error = file.create_for(place);
    if (!error) error = write_all(file.descriptor(), json::to_json_string_indented(manifest));
    if (!error) error = file.flush();
    if (error) throw not_stored("Failed to write backup manifest", error);
    if ((error = file.replace(place))) throw not_stored("Failed to commit backup manifest", error);
    is_committed_ = !is_new_;  // The manifest of an older backup now names the added copies: they stay.
    if ((error = flush_folder(folder_))) throw not_stored("Failed to commit backup manifest", error);
    is_committed_ = true;
  }

 private:
  fs::path files() const { return folder_ / kBackupFiles; }

  // Where another file's copy has the name of its folder, it gets another folder.
  std::error_code make_folder_for(fs::path& place) const {
    const fs::path folder = (files() / place).parent_path();
    std::error_code error;
    fs::create_directories(folder, error);
    if (error != std::errc::not_a_directory && error != std::errc::file_exists) return error;
    place = fs::path(random_uuid()) / place.filename();
    fs::create_directories((files() / place).parent_path(), error);
    return error;
  }

  // Two originals can have one place: files from outside the folder lie here without theirs.
  FileDescriptor create(fs::path& place) const {
    const fs::path wanted = place;
    for (int number = 2;; ++number) {
      FileDescriptor copy(
          ::open((files() / place).c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, S_IRUSR | S_IWUSR));
      if (copy || errno != EEXIST || number > kNamesTried) return copy;
      place = wanted.parent_path() / numbered_name(wanted.filename().native(), number);
    }
  }

  const fs::path folder_;
  const bool is_new_;
  bool is_committed_ = false;
  std::mutex mutex_;
  std::vector<std::string> copies_;  // That an older backup has got.
};

struct CopyResult {
  std::error_code error = std::make_error_code(std::errc::operation_canceled);
  StoredCopy stored;
};

// Answers in the order of the plan; `tell` hears of each file, one at a time.
std::vector<CopyResult> copy_side_by_side(GrowingBackup& backup, const std::vector<PlannedCopy>& plan,
                                          const GoOn& go_on,
                                          const std::function<void(size_t, const CopyResult&)>& tell) {
  std::vector<CopyResult> results(plan.size());
  std::mutex telling;
  const auto copy = [&](size_t i) {
    if (go_on()) return;
    results[i].error = backup.add(plan[i], go_on, results[i].stored);
    const std::lock_guard lock(telling);
    tell(i, results[i]);
  };
  share_files("backup", plan.size(), copy);
  return results;
}

json::Value describe(const std::string& session_id, const fs::path& folder, json::Value::Array files) {
  uint64_t total = 0;
  for (const json::Value& file : files) total += count_member(file, "size").value_or(0);
  json::Value::Object manifest{
      {"file_count", files.size()}, {"folder_path", folder.native()},     {"format", "directory"},
      {"session_id", session_id},   {"timestamp", time_text(wall_now())}, {"total_size_bytes", total},
  };
  manifest["files"] = std::move(files);  // Among the others it would be copied, as initializer lists do.
  return manifest;
}

struct CopyFailure {
  std::string file;
  std::error_code error;
};

// "2 of 9 files could not be copied (a.txt: Permission denied; b.txt: Permission denied)"
// Pages name the first one only.
BackupError copy_error(const std::vector<CopyFailure>& failures, size_t planned) {
  std::string errors;
  for (const CopyFailure& failure : std::span(failures).first(std::min(failures.size(), kErrorsTold)))
    errors += fmt::format("{}{}: {}", errors.empty() ? "" : "; ", failure.file, failure.error.message());
  if (failures.size() > kErrorsTold) errors += ", …";
  const CopyFailure& first = failures.front();
  return BackupError(kFilesNotCopied,
                     {{"copies", std::to_string(failures.size())},
                      {"total", std::to_string(planned)},
                      {"errors", errors},
                      {"file", first.file},
                      {"cause", sentence_of(first.error)}},
                     first.error);
}

// Why the file can't be read. Nothing when the failure lies with the place of the copies.
std::error_code reading_error(const fs::path& file) {
  const FileDescriptor in(::open(file.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK | O_NOFOLLOW));
  const bool are_too_many_open = !in && (errno == EMFILE || errno == ENFILE);
  if (!in) return are_too_many_open ? std::error_code() : last_error();
  std::vector<char> bytes(1 << 20);
  for (;;) {
    const auto piece = read_piece(in.get(), bytes);
    if (!piece) return last_error();
    if (piece->size() < bytes.size()) return {};
  }
}

// Adds what was copied to the files of the manifest. A file that is gone from its place is left out; any
// other failure ends the backup, if it can't be entered as `unreadable`.
void enter_copies(const std::vector<PlannedCopy>& plan, const std::vector<CopyResult>& copies,
                  json::Value::Array& files, UnreadableFiles* unreadable) {
  std::vector<CopyFailure> failures;
  for (size_t i = 0; i < plan.size(); ++i) {
    const PlannedCopy& planned = plan[i];
    const auto& [error, stored] = copies[i];
    if (error && is_gone(planned.source)) {
      log_info("A file is left out of the backup: it is no longer there");
      continue;
    }
    if (error && unreadable && failures.empty()) {
      if (const auto cause = reading_error(planned.source)) {
        unreadable->emplace(planned.source, cause);
        continue;
      }
    }
    if (error) {
      failures.push_back({planned.relative, error});
      continue;
    }
    json::Value::Object file;
    file["original_path"] = planned.original;
    file["path"] = planned.relative;
    file["size"] = stored.size;
    file["stored"] = stored.place.native();
    files.emplace_back(std::move(file));
  }
  if (!failures.empty()) throw copy_error(failures, plan.size());
}

}  // namespace

std::optional<uint64_t> size_in_backup(const fs::path& file) {
  const auto details = own_file_details(file);
  if (!details || details->kind != FileKind::kFile || details->is_cloud_placeholder) return std::nullopt;
  return details->size;
}

PresortBackup create_presort_backup(const std::string& session_id, const fs::path& folder,
                                    const std::vector<BackupSource>& sources, std::optional<uint64_t> limit,
                                    const Run& run, const BackupProgressSink& tell,
                                    UnreadableFiles* unreadable) {
  using State = PresortBackup::State;
  const fs::path place = folder_of_backup(session_id);
  const json::Value earlier = earlier_manifest(place, folder);
  json::Value::Array files = manifest_files(earlier);
  const bool is_new = earlier.is_null();
  const PresortBackup as_before =
      is_new ? PresortBackup{} : PresortBackup{.state = State::kCreated, .folder = place};

  const std::vector<PlannedCopy> plan = plan_copies(sources, folder, collect_original_paths(files, folder));
  if (plan.empty()) {
    log_info("No valid source files for backup, skipping");
    return as_before;
  }
  BackupProgress progress{.total_files = plan.size()};
  for (const PlannedCopy& planned : plan) progress.total_bytes += planned.size;
  if (limit && progress.total_bytes > *limit) {
    log_warn("Sort backup skipped: total size {}MB exceeds {}MB limit ({} files)", progress.total_bytes >> 20,
             *limit >> 20, plan.size());
    return {.state = State::kSkippedTooLarge, .total_bytes = progress.total_bytes};
  }

  std::optional<GrowingBackup> backup;
  try {
    backup.emplace(place, is_new);
  } catch (const Error& error) {
    throw BackupError(kBackupNotStored,
                      {{"details", "Failed to create backup directory"}, {"cause", error.sentence()}});
  }
  if (tell) tell(progress);

  const GoOn go_on = [&] {
    return run.stopped() ? std::make_error_code(std::errc::operation_canceled) : std::error_code();
  };
  const auto copies = copy_side_by_side(*backup, plan, go_on, [&](size_t i, const CopyResult& copy) {
    ++progress.files_processed;
    if (copy.error) return;
    progress.bytes_processed += plan[i].size;
    if (tell) tell(progress);
  });
  if (run.stopped()) {
    log_info("Sort backup cancelled after {} of {} files", progress.files_processed, plan.size());
    return as_before;
  }
  const size_t earlier_files = files.size();
  enter_copies(plan, copies, files, unreadable);
  if (files.size() == earlier_files && is_new) return as_before;

  const size_t count = files.size();
  backup->commit(describe(session_id, folder, std::move(files)));
  backup.reset();
  log_info("Created sort backup: {} files, {}", count, human_size(progress.total_bytes));
  prune_backup_root(backups_root_dir(), place);
  return {.state = State::kCreated, .folder = place, .is_new = is_new};
}

PresortBackup backup_with_history(Database& db, const std::string& session_id, const fs::path& folder,
                                  const std::vector<fs::path>& files, std::optional<uint64_t> limit,
                                  const Run& run, const BackupProgressSink& tell,
                                  UnreadableFiles* unreadable) {
  std::vector<FileOperation> earlier;
  try {
    earlier = list_session_operations(db, session_id);
  } catch (const DatabaseError& error) {
    throw BackupError(kEarlierMovesUnknown, {{"details", error.what()}});
  }
  std::map<std::string, std::string> originals;  // By where the files are now.
  for (const FileOperation& operation : earlier) {
    if (operation.undone) continue;
    auto moved_before = originals.extract(operation.source_path);
    originals.insert_or_assign(operation.target_path,
                               moved_before ? moved_before.mapped() : operation.source_path);
  }

  std::vector<BackupSource> sources;
  sources.reserve(originals.size() + files.size());
  for (const auto& [current, original] : originals) sources.push_back({current, original});
  for (const fs::path& file : files) {
    if (!originals.contains(file)) sources.push_back({file, file});
  }
  return create_presort_backup(session_id, folder, sources, limit, run, tell, unreadable);
}

void drop_new_backup(const PresortBackup& backup) {
  std::error_code ignored;
  if (backup.is_new) fs::remove_all(backup.folder, ignored);
}

}  // namespace quorva
