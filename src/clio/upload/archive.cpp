/*
 * Moves an uploaded file into a dated folder below its source root. plan_archiving makes the
 * checks and works out the destination, but moves nothing; archive then makes the move through a
 * LedgerRun, which is handed a test that the file's facts are still those of the plan.
 * archive_uploaded_file does both in a row, for a file that has no history id yet. Refusals carry
 * a sentence to show and a technical text.
 */
#include "clio/upload/archive.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/bytes.h"
#include "base/clock.h"
#include "base/paths.h"
#include "clio/api/failures.h"
#include "clio/upload/audit.h"
#include "clio/upload/open_file.h"
#include "db/ledger/file_operations.h"
#include "files/move/running_operations.h"
#include "files/paths/file_paths.h"
#include "files/paths/protected_folders.h"
#include "files/paths/skip_rules.h"
#include "history/ledger/ledger_run.h"
#include "os/system_error.h"

namespace quorva::clio {
namespace fs = std::filesystem;
namespace {

Error refusal(Sentence meant, std::string_view why) {
  return Error(meaning(std::move(meant), fmt::format("{}; refusing to archive", why)));
}

Error file_changed() {
  return refusal(kChangedSinceUpload, "file changed after it was uploaded");
}

// fs::canonical needs the path to exist and follows each symlink in it, so a missing file or
// folder ends here. `what` goes only into the technical text.
fs::path resolve(const fs::path& path, std::string_view what) {
  std::error_code error;
  fs::path real = fs::canonical(path, error);
  if (error) throw Error(caused_by(sentence_of(error), kArchivingFailed, fmt::format("resolve {}", what)));
  return real;
}

// Both paths must be resolved already, since lexically_relative compares nothing but text. With
// root /work and file /work/Smith/a.pdf on 2026-03-14, the day and "Smith/a.pdf" are joined below
// kUploadedFolder in /work.
fs::path place_in_archive(const fs::path& file, const fs::path& root) {
  const std::string today = time_text(wall_now()).substr(0, 10);
  const fs::path wanted = root / kUploadedFolder / today / file.lexically_relative(root);
  // A symlink among these folders could lead out of the root though the text of the path stays
  // inside. So the links are resolved before the check, and the resolved folder is what the caller
  // gets.
  const fs::path folder = resolve_links(wanted.parent_path());
  if (!is_within(folder.native(), root.native()))
    throw refusal(kArchiveOutside, "the archive folder leads outside source root");
  return folder / wanted.filename();
}

// A path with no upload on record counts as unchanged, and its file isn't read. `file` has to be
// the path as it was given at the upload, not the resolved one, or the audit finds nothing.
bool has_changed_since_upload(Database& db, const std::string& file, const Run& run) {
  if (!was_anything_uploaded_from(db, file)) return false;
  const std::string hash = open_for_hash(file).sha256_hex(run);
  return !was_uploaded(db, hash, file);
}

}  // namespace

Archiving plan_archiving(Database& db, const std::string& file, const std::string& source_root,
                         const std::optional<FileFacts>& as_sent, const Run& run) {
  const std::optional<FileFacts> facts = file_facts(file);
  if (!facts || !file_facts_behind_links(file))
    throw Error(meaning(kGoneSinceUpload, fmt::format("source missing: {}", file)));
  const fs::path from = resolve(file, "source");
  const fs::path root = resolve(source_root, "source root");
  // `from` is already the target of a link, so a link to a file outside the root is refused here,
  // and one to a file inside it by the next check.
  if (!is_within(from.parent_path().native(), root.native())) {
    throw refusal(kOutsideFolder, "file resolves outside source root (symlink?)");
  }
  // The move would take the resolved target and leave the link behind, pointing at nothing.
  if (facts->kind == FileKind::kLink) throw refusal(kIsLink, "file is a link");
  if (facts->kind != FileKind::kFile) throw refusal(kIsNoFile, "not a regular file");
  if (const auto reason = classify_protected_folder(root))
    throw refusal({kProtectedRoot, {{"folder", Sentence(*reason)}}},
                  fmt::format("source root is {}", reason->fixed.text()));
  // Equal facts save reading the whole file. An empty `as_sent` never equals facts that exist, so
  // then the audit is asked.
  if (facts != as_sent && has_changed_since_upload(db, file, run)) throw file_changed();
  return {root, from, place_in_archive(from, root), *facts};
}

std::string archive(Database& db, const Archiving& archiving, const std::string& history_id, const Run& run) {
  // The first file with this id opens the entry, and later ones continue it.
  const bool has_entry = get_session_status(db, history_id).has_value();
  LedgerRun history(db, {.id = history_id,
                         .folder = archiving.root,
                         .prompt = "Archived after upload to Clio",
                         .continues = has_entry});
  const auto is_unchanged = [&] { return file_facts(archiving.from) == archiving.facts; };
  const LedgerMoveResult moved =
      history.move({.from = archiving.from, .to = archiving.to, .may_move = is_unchanged}, run);
  // Closed before the outcome is looked at, so that the entry is closed also when one of the
  // throws below is reached.
  history.close();

  if (moved.state == LedgerMoveResult::State::kNotAllowed) throw file_changed();
  if (moved.state != LedgerMoveResult::State::kFailed) return moved.place;
  // A move that was stopped can come back as failed too; it must leave as Stopped, not as an error
  // about the file.
  if (run.stopped()) throw Stopped();
  const bool is_folder_missing = moved.step == LedgerMoveResult::Step::kMakeFolder;
  throw Error(caused_by(moved.reason, kArchivingFailed,
                        is_folder_missing ? "create archive dir" : "move to archive"));
}

// The move was made from the resolved path, so the same form is looked for. fs::canonical would
// not do here: once archived, the file is no longer at that path.
bool was_archived(Database& db, const std::string& file, const std::string& history_id) {
  const std::string from = resolve_links(file);
  return std::ranges::count(list_session_operations(db, history_id), from, &FileOperation::source_path) > 0;
}

std::string archive_uploaded_file(Database& db, const std::string& file, const std::string& source_root,
                                  const Run& run) {
  const Archiving archiving = plan_archiving(db, file, source_root, std::nullopt, run);
  // Held until the return, so that it spans the whole move.
  const auto moving = begin_file_operation(db, FileOperationKind::kMove);
  return archive(db, archiving, random_uuid(), run);
}

}  // namespace quorva::clio
