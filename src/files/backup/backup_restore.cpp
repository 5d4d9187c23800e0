/*
 * Puts the files of one backup back into the folder that its manifest names. restore_from_backup
 * finds the source by the session id: a backup folder, or one or more zips. Either way each file's
 * copy becomes a BackupCopy and goes to Restore::put_back, which compares, writes and counts, so
 * the rules for taken names are the same for both. Building the Restore comes before any change,
 * because its constructor refuses a damaged manifest, a protected folder and a drive that is away.
 * Trouble with a single file goes into the report and the next file follows; finish() comes last,
 * since it moves the report out.
 */
#include "files/backup/backup_restore.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <functional>
#include <map>
#include <optional>
#include <utility>

#include "base/counted.h"
#include "base/error.h"
#include "base/log.h"
#include "files/backup/backup_manifest.h"
#include "files/backup/backup_phrases.h"
#include "files/backup/backups.h"
#include "files/move/new_file.h"
#include "files/move/placed_paths.h"
#include "files/paths/drives.h"
#include "files/paths/file_names.h"
#include "files/paths/file_paths.h"
#include "files/paths/protected_folders.h"
#include "files/read/fingerprint.h"
#include "files/read/zip_archive.h"
#include "os/file_descriptor.h"
#include "os/file_facts.h"
#include "os/file_store.h"
#include "os/file_tags.h"
#include "os/system_error.h"

namespace quorva {

// `errors` goes out under two names, so both fields tell of the same failures in the same order.
const json::Record BackupRestoreReport::record{
    "BackupRestoreReport",
    json::field("errors", &BackupRestoreReport::errors),
    json::phrase_field("errorPhrases", &BackupRestoreReport::errors),
    json::field("files_identical", &BackupRestoreReport::files_identical),
    json::field("files_kept_alongside", &BackupRestoreReport::files_kept_alongside),
    json::field("files_restored", &BackupRestoreReport::files_restored),
    json::field("session_id", &BackupRestoreReport::session_id),
    json::field("was_stopped", &BackupRestoreReport::was_stopped),
    json::field("status_message", &BackupRestoreReport::status_message),
};

namespace fs = std::filesystem;
namespace {

// The backup's copy can't be read. The text is the whole one for the person.
class ReadFailure : public Error {
 public:
  using Error::Error;
};

ReadFailure copy_damaged(const std::string& file, const char* place, const char* details) {
  return ReadFailure(kCopyDamaged, {{"file", file}, {"place", place}, {"details", details}});
}

// The copy of one file, wherever it lies in the backup.
struct BackupCopy {
  // For a zip this unpacks the entry to compare it, so it can throw ReadFailure as well.
  std::function<bool(const fs::path& file)> equals;
  std::function<void(NewFile& file)> write_to;  // Throws ReadFailure, or Error when writing fails.
};

void throw_if(std::error_code error) {
  if (error) throw Error(sentence_of(error));
}

// "report (from backup).pdf", then "report (from backup 2).pdf".
fs::path place_beside(const fs::path& original, int number) {
  const std::string mark = number == 1 ? "from backup" : fmt::format("from backup {}", number);
  return original.parent_path() / marked_name(original.filename().native(), mark);
}

// At its place, or beside it since an earlier restore.
bool lies_there_already(const fs::path& original, const BackupCopy& copy) {
  fs::path place = original;
  // Goes through the names in the order in which put_in_place tries them and ends at the first
  // free one. If "report.pdf" and "report (from backup).pdf" exist and both differ, "report (from
  // backup 2).pdf" is free and the answer is false. Without this search each further restore would
  // add one more copy.
  for (int number = 1; const auto facts = file_facts_behind_links(place); ++number) {
    if (facts->kind == FileKind::kFile && copy.equals(place)) return true;
    place = place_beside(original, number);
  }
  return false;
}

// Gives a whole file the place of its original, or one beside it when that is taken.
fs::path put_in_place(NewFile& file, const fs::path& original) {
  // Number 0 is the original place itself. Whether a name is taken shows only in the answer of
  // give_name, so a file that appears after lies_there_already has looked leads to the next name.
  for (int number = 0;; ++number) {
    const fs::path place = number == 0 ? original : place_beside(original, number);
    // Recorded before the file gets the name and forgotten again if that fails, so the file
    // doesn't stand there unrecorded in between.
    record_placed_path(place);
    const std::error_code error = file.give_name(place);
    if (!error) {
      note_placed_path(place);
      return place;
    }
    forget_placed_path(place);
    // Only a taken name leads to another round. Any other error would come back for each number,
    // and the loop has no end of its own.
    if (error != std::errc::file_exists) throw_if(error);
  }
}

Error damaged(const std::string& details) {
  return Error(kBackupDamaged, {{"details", details}});
}

json::Value parse_manifest(const std::string& text) {
  try {
    return json::parse(text);
  } catch (const json::ReadError& error) {
    throw damaged(fmt::format("Failed to parse manifest: {}", error.what()));
  }
}

std::string status_message_of(const BackupRestoreReport& report) {
  // With errors, the message leaves out how many files were alongside or already in place; the
  // report's numbers still tell it.
  if (!report.errors.empty()) {
    std::string message = fmt::format("Restored {} with {}", counted(report.files_restored, "file", "files"),
                                      counted(report.errors.size(), "error", "errors"));
    // The first error is known by its address and not by its text, so two equal sentences still
    // get "; " between them.
    for (const Sentence& error : report.errors)
      message += (&error == &report.errors.front() ? ": " : "; ") + error.text;
    return message;
  }
  std::string message =
      fmt::format("Successfully restored {} from backup", counted(report.files_restored, "file", "files"));
  // These are among the restored ones too: with 3 restored and 1 alongside, 2 went to their
  // original places.
  if (report.files_kept_alongside > 0) {
    message +=
        fmt::format(", {} placed next to a newer file as \"(from backup)\"", report.files_kept_alongside);
  }
  if (report.files_identical > 0) message += fmt::format(", {} already in place", report.files_identical);
  return message;
}

// Puts files back one by one and keeps count.
class Restore {
 public:
  Restore(const json::Value& manifest, const std::string& session_id, const Run& run,
          const IsDriveAway& is_drive_away)
      : run_(run), is_drive_away_(is_drive_away) {
    report_.session_id = session_id;
    const auto folder = text_member(manifest, "folder_path");
    if (!folder) throw damaged("Manifest missing folder_path");
    folder_ = *folder;
    // Checks the folder as it is named and also where its links lead, because a link with a
    // harmless name can end in a protected folder.
    for (const fs::path& place : {folder_, resolve_links(folder_)}) {
      if (const auto reason = classify_protected_folder(place)) {
        throw Error(kRestoreRefused, {{"folder", *folder}, {"reason", *reason}});
      }
    }
    if (is_away(folder_)) throw Error(kDriveAway, {{"folder", *folder}});
  }

  bool stopped() const { return run_.stopped(); }
  void fail(Sentence reason) { report_.errors.push_back(std::move(reason)); }

  // Whether the file's folder lies in the restored one, also when links lead there.
  bool lies_inside(const fs::path& relative) const {
    // Both sides have their links resolved. If only one had, a restored folder that is itself
    // reached through a link would seem not to hold its own files.
    return relative_path_under(resolve_links((folder_ / relative).parent_path()), resolve_links(folder_))
        .has_value();
  }

  void put_back(const fs::path& relative, const BackupCopy& copy) {
    const fs::path original = folder_ / relative;
    // Has to come before create_directories, which would otherwise make the folders on whatever
    // stands in the place of the missing drive.
    if (is_away(original.parent_path())) {
      return fail({kDriveAway, {{"folder", original.parent_path().native()}}});
    }
    std::error_code error;
    fs::create_directories(original.parent_path(), error);
    if (error) {
      return fail(
          {kFolderNotMade, {{"folder", original.parent_path().native()}, {"cause", sentence_of(error)}}});
    }
    try {
      const auto there = file_facts_behind_links(original);
      // Thrown only as far as the catch below, which puts it into kFileNotWritten as the cause.
      // When nothing is there at all, the file simply goes to its place.
      if (there && there->kind != FileKind::kFile) {
        throw Error(kFolderInPlace);
      }
      if (lies_there_already(original, copy)) {
        ++report_.files_identical;
        return;
      }
      // The new file gets its content first and its name last, so a copy that fails halfway
      // doesn't appear under the original's name. The flush stands before the naming for the same
      // reason: its errors come up while the file can still be given up.
      NewFile file;
      throw_if(file.create_for(original));
      copy.write_to(file);
      throw_if(file.flush());
      if (put_in_place(file, original) != original) ++report_.files_kept_alongside;
      ++report_.files_restored;
    } catch (const ReadFailure& failure) {
      // This catch must stay in front of the one for Error, its base class, or the whole sentence
      // would be wrapped as a writing failure.
      fail(failure.sentence());
    } catch (const Error& failure) {
      // A stop reaches this place as an Error too, made from the code of check_stop. It isn't the
      // file's fault, so the report names none.
      if (stopped()) return;  // In the midst of a long file: nothing is left of it.
      fail({kFileNotWritten, {{"file", original.native()}, {"cause", failure.sentence()}}});
    }
  }

  BackupRestoreReport finish() {
    // Must be made before the report is moved out; afterwards this object has nothing left to
    // tell.
    report_.status_message = status_message_of(report_);
    log_info("Restored {} files from a backup, {} were in place, {} errors", report_.files_restored,
             report_.files_identical, report_.errors.size());
    return std::move(report_);
  }

 private:
  bool is_away(const fs::path& folder) {
    // Asks once for each folder and keeps the answer for the whole restore, so 500 files in one
    // folder cost one question.
    const auto [known, is_new] = are_away_.try_emplace(folder);
    // Without a function to ask, no drive counts as away.
    if (is_new) known->second = is_drive_away_ && is_drive_away_(folder);
    return known->second;
  }

  const Run run_;
  // Held by reference only, so the function must outlive this object. `run_` is a copy.
  const IsDriveAway& is_drive_away_;
  std::map<fs::path, bool> are_away_;
  fs::path folder_;
  BackupRestoreReport report_;
};

Sentence unsafe(const char* details, const std::string& file) {
  return {kUnsafeEntry, {{"details", details}, {"file", file}}};
}

// Puts a stop into the form of an error, so that copying ends the way it does when writing fails.
std::error_code check_stop(const Run& run) {
  return run.stopped() ? std::make_error_code(std::errc::operation_canceled) : std::error_code();
}

// --- From a folder ---

// `size` is what the manifest tells.
BackupCopy copy_in_folder(const fs::path& stored, const std::string& name, uint64_t size, const Run& run) {
  // [=] copies the path, the name and the run into both functions, because they are called after
  // this one has returned.
  return {
      [=](const fs::path& file) { return have_equal_content(stored, file); },
      [=](NewFile& file) {
        // O_NONBLOCK keeps the open from waiting forever on a named pipe without a writer, and
        // O_NOFOLLOW refuses a link in the place of the copy. The facts are then taken from the
        // open descriptor, so what is checked is also what is read.
        const FileDescriptor in(::open(stored.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK | O_NOFOLLOW));
        const auto facts = in ? file_facts(in.get()) : std::nullopt;
        if (!facts) {
          throw ReadFailure(kCopyUnreadable, {{"file", name}, {"cause", sentence_of(last_error())}});
        }
        // A copy shorter than the manifest tells was cut off: 4096 bytes where it says 5000 is
        // damaged. A longer one passes, and with `size` 0, for a manifest that names none, any
        // length does.
        if (facts->kind != FileKind::kFile || facts->size < size) {
          throw copy_damaged(name, "backup", "the copy is damaged");
        }
        throw_if(copy_file_into(file.descriptor(), in.get(), [&] { return check_stop(run); }));
      },
  };
}

BackupRestoreReport restore_folder_backup(const fs::path& backup, const std::string& session_id,
                                          const Run& run, const IsDriveAway& is_away) {
  std::optional<std::string> text;
  try {
    text = read_file(backup / kBackupManifest);
  } catch (const Error& error) {
    throw Error(kBackupUnreadable,
                {{"details", "Backup is missing manifest.json"}, {"cause", error.sentence()}});
  }
  // restore_from_backup saw the manifest a moment ago, so no text here means that it went away
  // since.
  if (!text) throw damaged("Backup is missing manifest.json: it was deleted");

  const json::Value manifest = parse_manifest(*text);
  Restore restore(manifest, session_id, run, is_away);
  // A sort that runs beside this makes a backup too, and then the oldest one goes (prune_backup_root).
  std::error_code stays_old;
  // The new time moves this backup to the front of stored_backups, so ten newer ones of its kind
  // have to come before it is pruned. If the time can't be set, the restore goes on without that.
  fs::last_write_time(backup, fs::file_time_type::clock::now(), stays_old);
  for (const json::Value& file : manifest_files(manifest)) {
    if (restore.stopped()) break;
    const auto path = text_member(file, "path");
    if (!path) continue;
    // A path that leads upwards is shortened, not refused: "../notes.txt" goes back as
    // "notes.txt". Only when nothing is left, as with "..", does the entry count as unsafe.
    const fs::path relative = plain_relative_path(*path);
    const fs::path stored = backup / kBackupFiles / place_in_backup(file);
    if (relative.empty()) {
      restore.fail(unsafe("Skipped backup entry with unsafe name", *path));
    } else if (!restore.lies_inside(relative)) {
      restore.fail(unsafe("Skipped backup entry escaping backup root", *path));
    } else if (!relative_path_under(resolve_links(stored), resolve_links(backup / kBackupFiles))) {
      // Links are resolved here as well, because a link inside the backup could make a file from
      // elsewhere pass for its copy.
      restore.fail(unsafe("Skipped backup entry with unsafe stored path", *path));
    } else {
      restore.put_back(relative, copy_in_folder(stored, *path, count_member(file, "size").value_or(0), run));
    }
  }
  return restore.finish();
}

// --- From a zip archive ---

using Tags = std::vector<std::string>;

// The key is the "path" text exactly as the manifest has it, and it must equal the zip entry's
// name for the tags to be found. A tag that isn't text is passed over.
std::map<std::string, Tags> tags_by_entry(const json::Value& manifest) {
  std::map<std::string, Tags> tags;
  for (const json::Value& file : manifest_files(manifest)) {
    const auto path = text_member(file, "path");
    const json::Value* const member = file.find("tags");
    const auto* const names = member ? member->get<json::Value::Array>() : nullptr;
    if (!path || !names) continue;
    for (const json::Value& name : *names) {
      if (const auto* const text = name.get<std::string>()) tags[*path].push_back(*text);
    }
  }
  return tags;
}

bool equals_entry(const ZipArchive& archive, const ZipArchive::Entry& entry, const fs::path& file) {
  const auto facts = file_facts_behind_links(file);
  // The size is the cheap test and spares unpacking the entry. A cloud placeholder counts as
  // different without its content being read.
  if (!facts || facts->size != entry.size || is_cloud_placeholder(file)) return false;
  std::ifstream in(file, std::ios::binary);
  std::string piece_of_file;
  bool is_equal = true;
  archive.read(entry, [&](std::string_view piece) {
    piece_of_file.resize(piece.size());
    in.read(piece_of_file.data(), static_cast<std::streamsize>(piece.size()));
    // A difference once found stays, though the archive still hands over the remaining pieces.
    // Reading just up to the end of the file leaves good() true; it turns false when the file has
    // become shorter since its size was taken.
    is_equal &= in.good() && piece_of_file == piece;
  });
  return is_equal;
}

void extract(const ZipArchive& archive, const ZipArchive::Entry& entry, const Tags& tags, NewFile& file,
             const Run& run) {
  std::error_code error;
  archive.read(entry, [&](std::string_view piece) {
    // The callback has no way to end the reading, so after the first error or a stop the remaining
    // pieces are dropped and the error is thrown once the reading is over.
    if (!error) error = check_stop(run);
    if (!error) error = write_all(file.descriptor(), piece);
  });
  throw_if(error);
  give_file_tags(file.descriptor(), tags);  // Before the rights: a read-only file takes none.
  constexpr mode_t kUsualRights = 0644;
  // fchmod sets the rights as given, without the process's umask, so an entry that carries none
  // gets exactly 0644.
  if (fchmod(file.descriptor(), entry.rights.value_or(kUsualRights)) != 0) throw system_error();
  if (!entry.modified) return;
  // Rounds down and not towards zero, because the nanoseconds of a timespec mustn't be negative: a
  // quarter of a second before 1970 becomes -1 s and 750,000,000 ns. The times are set last, since
  // writing would change them again.
  const auto seconds = std::chrono::floor<std::chrono::seconds>(*entry.modified);
  const timespec time{seconds.time_since_epoch().count(), (*entry.modified - seconds).count()};
  const timespec times[] = {time, time};
  if (futimens(file.descriptor(), times) != 0) throw system_error();
}

BackupCopy copy_in_zip(const ZipArchive& archive, const ZipArchive::Entry& entry, const Tags& tags,
                       const Run& run) {
  // Turns only a ZipError into a ReadFailure. A writing error from `extract` passes through
  // unchanged, and by that put_back tells a bad copy from a full disk.
  const auto reading = [=](const auto& read) {
    try {
      return read();
    } catch (const ZipError& error) {
      throw copy_damaged(entry.name, "zip", error.what());
    }
  };
  return {
      [=](const fs::path& file) { return reading([&] { return equals_entry(archive, entry, file); }); },
      [=](NewFile& file) { reading([&] { extract(archive, entry, tags, file, run); }); },
  };
}

json::Value read_zip_manifest(const ZipArchive& archive) {
  const auto entry = archive.find(std::string(kBackupManifest));
  if (!entry) throw damaged("Backup is missing manifest.json: the archive has none");
  try {
    return parse_manifest(archive.read(*entry));
  } catch (const ZipError& error) {
    throw damaged(fmt::format("Failed to read manifest: {}", error.what()));
  }
}

ZipArchive open_zip(const fs::path& zip) {
  // Asked first so that a missing file or missing rights are told with the system's own cause.
  // What fails after this lies in the archive's content and counts as damage.
  if (access(zip.c_str(), R_OK) != 0) {
    throw Error(kBackupUnreadable,
                {{"details", "Failed to open backup zip"}, {"cause", sentence_of(last_error())}});
  }
  try {
    return ZipArchive(zip);
  } catch (const ZipError& error) {
    throw damaged(fmt::format("Failed to read backup zip: {}", error.what()));
  }
}

BackupRestoreReport restore_zip_backup(const fs::path& zip, const std::string& session_id, const Run& run,
                                       const IsDriveAway& is_away) {
  const ZipArchive archive = open_zip(zip);
  const json::Value manifest = read_zip_manifest(archive);
  Restore restore(manifest, session_id, run, is_away);
  auto tags = tags_by_entry(manifest);
  for (uint64_t index = 0; index < archive.count() && !restore.stopped(); ++index) {
    ZipArchive::Entry entry;
    try {
      entry = archive.entry(index);
    } catch (const ZipError& error) {
      // Ends the work on this archive; files that were put back before it stay.
      throw damaged(fmt::format("Failed to read zip entry: {}", error.what()));
    }
    // Only other systems end a folder with a backslash; here a file's name may.
    const bool is_folder = entry.name.ends_with('/') || (entry.name.ends_with('\\') && !entry.rights);
    // Folders need no entry of their own, because put_back makes those that a file needs.
    if (entry.name == kBackupManifest || is_folder) continue;
    const fs::path relative = plain_relative_path(entry.name);
    if (relative.empty()) {
      restore.fail(unsafe("Skipped zip entry with unsafe name", entry.name));
    } else if (!restore.lies_inside(relative)) {
      restore.fail(unsafe("Skipped zip entry escaping backup root", entry.name));
    } else {
      // An entry without tags gets an empty list made here, which is why `tags` isn't const.
      restore.put_back(relative, copy_in_zip(archive, entry, tags[entry.name], run));
    }
  }
  return restore.finish();
}

// One that is damaged doesn't keep the others from it.
void add_zip(BackupRestoreReport& report, const fs::path& zip, const Run& run, const IsDriveAway& is_away) {
  try {
    const BackupRestoreReport part = restore_zip_backup(zip, report.session_id, run, is_away);
    // The part's status_message isn't taken over; restore_from_backup makes one from the sums.
    report.errors.insert(report.errors.end(), part.errors.begin(), part.errors.end());
    report.files_identical += part.files_identical;
    report.files_kept_alongside += part.files_kept_alongside;
    report.files_restored += part.files_restored;
  } catch (const Error& error) {
    report.errors.push_back(error.sentence());
  }
}

}  // namespace

BackupRestoreReport restore_from_backup(const std::string& session_id, const Run& run,
                                        const IsDriveAway& is_away) {
  const fs::path root = backups_root_dir();
  // "x/abc" becomes "abc". With a slash at the end, as in "abc/", nothing is left and the id is
  // refused.
  const std::string name = fs::path(session_id).filename();  // Whatever stands in front leads elsewhere.
  if (name.empty() || name == "." || name == "..") throw ProgramError("Invalid backup session id");
  if (file_facts(root / name / kBackupManifest))
    return restore_folder_backup(root / name, session_id, run, is_away);

  std::vector<fs::path> zips;
  for (const fs::path& folder : {root, rule_backups_dir()}) {
    for (const StoredBackup& backup : stored_backups(folder)) {
      // Several zips can match, because StoredBackup::id() cuts the part mark off the name.
      if (backup.is_zip && backup.id() == name) zips.push_back(backup.path);
    }
  }
  if (zips.empty()) throw Error(kBackupGone, {{"session", session_id}});
  // With a single zip an error that concerns all of it is thrown to the caller. With several,
  // add_zip puts it into the report so that the other zips still get their turn.
  if (zips.size() == 1) return restore_zip_backup(zips.front(), session_id, run, is_away);
  BackupRestoreReport report;
  report.session_id = session_id;
  for (const fs::path& zip : zips) add_zip(report, zip, run, is_away);
  report.status_message = status_message_of(report);
  return report;
}

}  // namespace quorva
