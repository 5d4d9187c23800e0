/*
 * Moves files and folders so that the ledger has a row for a move before the disk changes.
 * move_all works in groups: plan_group chooses targets and takes fingerprints, write_ahead writes
 * the rows in one transaction, and carry_out moves them one by one. Rows that are written but not
 * moved yet stand in waiting_rows_; those that failed go to stale_rows_ and are taken back with a
 * later write. A lock and a counter, shared between runs, keep rows and moves of folders in order.
 * At the end, folders that stayed empty are removed and the entry is closed.
 */
#include "history/ledger/ledger_run.h"

#include <sys/stat.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <mutex>
#include <unordered_map>
#include <utility>

#include "base/bytes.h"
#include "base/error.h"
#include "base/log.h"
#include "base/paths.h"
#include "base/text.h"
#include "base/thread.h"
#include "db/ledger/file_operations.h"
#include "files/move/move.h"
#include "files/paths/drives.h"
#include "files/paths/file_paths.h"
#include "files/read/fingerprint.h"
#include "history/ledger/empty_folders.h"
#include "history/ledger/folder_sample.h"
#include "history/ledger/identity.h"
#include "os/file_facts.h"
#include "os/remove.h"
#include "os/system_error.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

constexpr int kNamesTried = 10;  // For one file, while others take them.

constexpr size_t kManyFiles = 200;  // Are worth threads of their own.

constexpr int kAttemptsToClose = 3;  // Until then nobody can see or undo what has moved.

// The rows of all runs stand in the ledger in the order in which files and folders move: what was put into a
// folder before it moves goes along, and what comes after that lies in another one. So the row of a folder is
// written and carried out in one go, and whoever had planned to fill folders then plans anew. Nobody waits
// long for a folder on a server that doesn't answer.
std::timed_mutex rows_in_order;
// When this time is over, the group goes on without the lock. Then the counter below still tells
// whether a folder has moved.
constexpr std::chrono::seconds kLongestWaitForFolder{5};
// A group notes this number, and carry_out compares it before a move. If 4 was noted and it is 5
// by now, a folder has moved in between, and the paths of the group may be wrong.
std::atomic<uint64_t> folder_moves = 0;

using State = LedgerMoveResult::State;
using Step = LedgerMoveResult::Step;

LedgerMoveResult failure(const LedgerMove& move, Step step, Sentence reason) {
  return {State::kFailed, move.from, step, {}, std::move(reason)};
}

LedgerMoveResult failure(const LedgerMove& move, Step step, std::error_code error) {
  const bool is_folder = error == std::errc::cross_device_link;  // Files go there as copies.
  return {State::kFailed, move.from, step, error,
          is_folder ? Sentence(kFolderToOtherDisk) : sentence_of(error)};
}

LedgerMoveResult not_recorded(const LedgerMove& move, const Error& error) {
  return failure(move, Step::kRecord, Sentence(kMoveNotRecorded, {{"cause", error.sentence()}}));
}

bool can_stand_in_history(const fs::path& path) {
  // The ledger keeps paths as text. One that changes on its way to valid UTF-8 would no longer
  // lead to the file.
  const std::string& text = path.native();
  return to_valid_utf8(text) == text &&
         text.find('\0') == std::string::npos;  // There the system's path ends.
}

std::optional<std::string> new_name(const LedgerMove& move, const fs::path& target) {
  if (!move.name.empty() || target.filename() == move.from.filename()) return std::nullopt;
  return target.filename().native();
}

// The folder and those above it, outer ones first.
std::vector<fs::path> missing_folders(fs::path folder) {
  std::vector<fs::path> missing;
  // If /a is there and nothing below it, /a/b/c gives /a/b and then /a/b/c. Links are followed:
  // one that leads to a folder counts as there, one that leads nowhere as missing.
  while (folder.has_relative_path() && !file_facts_behind_links(folder)) {
    missing.insert(missing.begin(), folder);
    folder = folder.parent_path();
  }
  return missing;
}

std::optional<uint32_t> rights_of(const fs::path& folder) {
  struct stat facts {};
  // A link is asked for itself, not for what it leads to. The mask drops the kind of file, so
  // 040755 becomes 0755.
  return lstat(folder.c_str(), &facts) == 0 ? std::optional<uint32_t>(facts.st_mode & 07777) : std::nullopt;
}

}  // namespace

// A move that is planned, with what History is told about it.
struct LedgerRun::Row {
  // A reference, so the list of moves has to outlive the group.
  const LedgerMove& move;
  fs::path target;
  bool is_folder = false;
  PendingFileOperation operation = {};
  std::optional<LedgerMoveResult> result = {};  // Known already, when nothing is going to move.
};

// Moves whose rows are written together, because none depends on another.
struct LedgerRun::Group {
  std::vector<Row> rows;
  std::unordered_set<std::string> sources;
  std::unordered_set<std::string> targets;
  std::unordered_map<std::string, int> last_numbers;  // By the names that were wanted.
  uint64_t folder_moves = 0;                          // Of all runs, when its rows were written.

  bool is_full() const { return rows.size() >= kMovesAtOnce || (!rows.empty() && rows.back().is_folder); }
  // A move that begins where an earlier row ends, or ends where one begins, needs that row carried
  // out first. With a to b and then b to c, the second has to wait for the next group. An empty
  // group has room for whatever comes, so each group can begin.
  bool has_room_for(const LedgerMove& move) const {
    return !is_full() && !targets.contains(move.from.native()) && !sources.contains(move.to.native());
  }
  bool promises(const fs::path& name) const { return targets.contains(name.native()); }
  void add(Row row) {
    // A row whose result is known leaves the disk as it is, so it claims no names.
    if (!row.result) {
      sources.insert(row.move.from.native());
      targets.insert(row.target.native());
    }
    rows.push_back(std::move(row));
  }
};

LedgerRun::LedgerRun(Database& db, Kind kind, std::string id, std::string operation, fs::path folder)
    : db_(db),
      kind_(kind),
      id_(std::move(id)),
      operation_(std::move(operation)),
      folder_(std::move(folder)),
      started_(steady_now()) {}

// The entry is opened before there is a run. If that throws, no destructor runs, and an entry that
// is in use elsewhere isn't closed by mistake.
LedgerRun::LedgerRun(Database& db, const Entry& entry)
    : LedgerRun(db, open_entry(db, entry), entry.id, entry.operation, entry.folder) {
  lasting_folders_ = entry.lasting_folders;
  is_part_ = entry.is_part;
  if (entry.continues) since_ = stored_now();
}

LedgerRun::Kind LedgerRun::open_entry(Database& db, const Entry& entry) {
  if (!entry.continues) {
    remember_drive_of(db, entry.folder);              // Nothing may go back while it is away.
    const auto identity = identity_of(entry.folder);  // The person may rename it.
    const Connection open(db);
    // The session and the identity of its folder are written together, so that neither stands
    // there without the other.
    open.transaction([&] {
      create_in_progress_session(open, entry.id, entry.folder.native(), entry.prompt);
      if (identity) record_renamed_folders(open, entry.id, {{std::string(kSortedFolder), *identity}});
    });
    return Kind::kNew;
  }
  Connection open(db);
  return open.transaction([&] {
    // Read before the entry is opened again, because the kind returned below depends on how it was
    // left: one that was undone has to become undone again if nothing moves.
    const auto status = get_session_status(open, entry.id);
    if (!status) throw Error(kNoEntryToContinue);
    if (status == "in_progress" && !entry.is_part) throw Error(kEntryInUse);
    reopen_undone_session(open, entry.id);
    reopen_completed_session(open, entry.id);
    if (entry.prompt) give_merge_a_prompt(open, entry.id, *entry.prompt);
    return status == "undone" ? Kind::kContinuedAfterUndo : Kind::kContinued;
  });
}

void LedgerRun::end_parts(Database& db, const std::string& session_id, const Run& run) {
  try {
    // write_end leaves the entry of a part open. Adding zeros closes it and leaves its counts as
    // they are.
    add_session_counts(db, session_id, 0, 0, 0);
    if (run.stopped()) note_session_unfinished(db, session_id);
  } catch (const DatabaseError& error) {
    log_warn("An entry of History could not be closed, which the next start will do: {}", error.what());
  }
}

LedgerRun LedgerRun::undo(Database& db, const std::string& session_id) {
  const std::string id = random_uuid();
  create_undo_session(db, id, session_id, 0, std::nullopt);
  return LedgerRun(db, Kind::kUndo, id, "undo_move");
}

LedgerRun LedgerRun::restore(Database& db, const fs::path& folder, int64_t changes, bool is_of_folder) {
  const std::string id = std::string(kRestoreSessionPrefix) + random_uuid();
  create_restore_session(db, id, folder.native(), changes, is_of_folder);
  return LedgerRun(db, Kind::kUndo, id, "undo_move");
}

LedgerRun LedgerRun::revert(Database& db, const fs::path& file) {
  const std::string id = random_uuid();
  create_revert_session(db, id, file.native());
  return LedgerRun(db, Kind::kRevert, id, "revert_move");
}

LedgerRun::~LedgerRun() {
  // An undo that nobody closed ends as not whole: its rows are put in order, but its session is
  // neither closed nor deleted here.
  if (open_) end(std::nullopt, kind_ != Kind::kUndo);
}

LedgerRun::Summary LedgerRun::close(std::optional<int64_t> files, std::optional<int64_t> folders) {
  folders_put_back_ = folders;
  return end(files, true);
}

LedgerMoveResult LedgerRun::move(const LedgerMove& move, const Run& run) {
  // Stands for a run that was stopped beforehand, since move_all then gives no result.
  LedgerMoveResult result = failure(move, Step::kMove, std::make_error_code(std::errc::operation_canceled));
  move_all({move}, run, [&](size_t, const LedgerMoveResult& given) { result = given; });
  return result;
}

void LedgerRun::move_all(const std::vector<LedgerMove>& moves, const Run& run, const AfterEach& after_each) {
  const auto may_go_on = [&](size_t next) {
    // After a stop, only moves that go along are still made. Without a stop this stays true past
    // the last move, too: there plan_group returns an empty group, which ends the loop.
    return !run.stopped() || (next < moves.size() && moves[next].goes_along);
  };
  // `next` rises with the results given, not with the rows planned. If three of five rows are done
  // when a folder moves elsewhere, the next group begins with the fourth.
  for (size_t next = 0; may_go_on(next);) {
    Group group = plan_group(moves, next, run);
    // Planning reads files and may take long, so the stop is asked for again before rows are
    // written.
    if (group.rows.empty() || !may_go_on(next)) return;
    std::unique_lock in_order(rows_in_order, kLongestWaitForFolder);
    write_ahead(group);
    const bool moves_folder = group.rows.back().is_folder && !group.rows.back().result;
    // The group of a folder notes the number that it has just raised, so carry_out doesn't take
    // its own move for that of another run.
    group.folder_moves = moves_folder ? ++folder_moves : folder_moves.load();
    const auto let_others_go_on = [&] {
      if (in_order) in_order.unlock();
    };
    // Once the rows of files are written, their order is settled, and they may move beside other
    // runs. A folder keeps the lock until it has moved.
    if (!moves_folder) let_others_go_on();
    for (Row& row : group.rows) {
      if (run.stopped() && !row.move.goes_along) break;
      const auto result = row.result ? row.result : carry_out(row, group, row.move.goes_along ? Run() : run);
      if (!result) {
        // Folders that were ready may lie elsewhere by now. The rows left over still wait, and the
        // next write_ahead takes them back.
        ready_folders_.clear();
        break;
      }
      if (moves_folder) let_others_go_on();
      after_each(next++, *result);
    }
  }
}

LedgerRun::Group LedgerRun::plan_group(const std::vector<LedgerMove>& moves, size_t begin, const Run& run) {
  Group group;
  for (size_t i = begin; i < moves.size() && group.has_room_for(moves[i]); ++i) {
    if (run.stopped() && !moves[i].goes_along) break;
    Row row = plan(moves[i], group);
    // What lies in a folder may move before it, so a folder has a group of its own.
    if (row.is_folder && !group.rows.empty()) break;
    group.add(std::move(row));
  }
  take_fingerprints(group, run);
  return group;
}

// Of many files side by side, because each has to be opened. Random ids take their time, too.
void LedgerRun::take_fingerprints(Group& group, const Run& run) {
  constexpr size_t kThreads = 8;
  const auto take_fingerprint = [&](size_t i) {
    Row& row = group.rows[i];
    if (row.result) return;
    row.operation.id = random_uuid();
    // A folder without files to sample gets no hash.
    if (row.is_folder) row.operation.file_hash = text_of(sample_folder(row.move.from));
    // Folders and other things that aren't plain files have no size here and end at this line, and
    // so do files whose hash came with the move.
    if (!row.operation.file_size || row.operation.file_hash) return;
    if (run.stopped() && !row.move.goes_along) return;
    // A file that is there but can't be read keeps its row without a hash, and is moved all the
    // same.
    if (const auto fingerprint = file_content_fingerprint(row.move.from)) {
      // Size and hash then come from one reading. The size found while planning may be out of
      // date.
      row.operation.file_size = fingerprint->size;
      row.operation.file_hash = fingerprint->hash;
    } else if (!file_facts(row.move.from)) {
      row.result = failure(row.move, Step::kMove, last_error());  // Another run has just moved it.
    }
  };
  const size_t count = group.rows.size();
  // A call writes to its own row alone, so the threads need no lock between them.
  if (count >= kManyFiles) return share_work("fingerprints", count, take_fingerprint, kThreads);
  for (size_t i = 0; i < count; ++i) take_fingerprint(i);
}

std::optional<fs::path> LedgerRun::free_name(const LedgerMove& move, const Group& group, int* last_number) {
  // Names promised to earlier rows count as taken, though nothing lies there yet.
  return claim_destination_name(
      move.from, move.to, [&](const fs::path& name) { return group.promises(name); }, last_number);
}

LedgerRun::Row LedgerRun::plan(const LedgerMove& move, Group& group) {
  Row row{.move = move, .target = move.to};
  // What ends here has a result and no operation for the ledger. The later steps pass over such
  // rows.
  const auto known = [&](LedgerMoveResult result) {
    row.result = std::move(result);
    return row;
  };
  if (!can_stand_in_history(move.from) || !can_stand_in_history(move.to)) {
    return known(failure(move, Step::kRecord, Sentence(kNameNotRecorded)));
  }
  const auto facts = own_file_details(move.from);
  if (!facts) return known(failure(move, Step::kMove, last_error()));
  row.is_folder = facts->kind == FileKind::kFolder;

  // `is_free` spares a question to the disk, but not the look at this group: if two files want
  // x.txt, the second finds it promised to the first, though the disk doesn't show it yet.
  if (group.promises(move.to) || (!move.is_free && file_facts(move.to))) {
    if (same_file_path(move.from, move.to)) return known({State::kAlreadyThere, move.from});
    if (move.if_taken == LedgerMove::IfTaken::kFail) {
      return known(failure(move, Step::kMove, std::make_error_code(std::errc::file_exists)));
    }
    if (move.if_taken == LedgerMove::IfTaken::kFreeName) {
      try {
        // If there is no name to be had, the wanted one stays, and carry_out tries once more when
        // it finds it taken. With kReplace the target stays as it is, too.
        row.target = free_name(move, group, &group.last_numbers[move.to]).value_or(move.to);
      } catch (const Error& error) {
        return known(failure(move, Step::kMove, error.sentence()));
      }
    }
  }

  row.operation = {.id = {},  // It gets one with its fingerprint.
                   .file_name = move.name.empty() ? move.from.filename().native() : move.name,
                   .source_path = move.from.native(),
                   .target_path = row.target.native(),
                   .rename_to = new_name(move, row.target),
                   .identity = identity_of(move.from, *facts),
                   .rule_mark = move.rule_mark};
  if (facts->kind == FileKind::kFile) row.operation.file_size = facts->size;
  // A hash that the caller brings counts only while the size agrees. If it was taken at 120 bytes
  // and the file has 130 now, take_fingerprints reads it anew.
  if (move.content && move.content->size == facts->size) row.operation.file_hash = move.content->hash;
  return row;
}

// What is put into an empty mount point disappears beneath the drive when that is back.
void LedgerRun::refuse_drives_away(Group& group) {
  std::unordered_map<std::string_view, bool> are_away;
  for (Row& row : group.rows) {
    if (row.result) continue;
    const std::string_view target = row.target.native();
    // The answer is kept for each target folder, so a hundred files for one folder ask for its
    // drive once. The key is the path up to its last slash.
    const auto [is_away, is_new] = are_away.try_emplace(target.substr(0, target.rfind('/')));
    if (is_new) {
      const fs::path folder = row.target.parent_path();
      is_away->second = is_drive_away(db_, folder);
      const bool is_known = recorded_folders_.contains(folder) || met_folders_.contains(folder);
      if (!is_away->second && !is_known) remember_drive_of(db_, folder);
    }
    // What lies there already may move within.
    if (!is_away->second || is_drive_away(db_, row.move.from.parent_path())) continue;
    row.result = failure(row.move, Step::kMove, Sentence(kTargetDriveAway));
  }
}

void LedgerRun::write_ahead(Group& group) {
  // Comes first, so that the transaction below takes those rows back before it adds new ones.
  give_up_waiting_rows();  // Of a call that was stopped.
  refuse_drives_away(group);
  std::vector<fs::path> files;  // One of each folder.
  std::vector<std::string> folders;
  std::unordered_set<std::string_view> seen;
  const auto is_first_in_folder = [&](const fs::path& file) {
    // Sources and targets share this set. A folder that holds a source is there already, so a
    // target in it adds no missing folders.
    return seen.insert(std::string_view(file.native()).substr(0, file.native().rfind('/'))).second;
  };
  for (const Row& row : group.rows) {
    if (row.result) continue;
    if (is_first_in_folder(row.move.from)) files.push_back(row.move.from);
    if (!is_first_in_folder(row.target)) continue;
    files.push_back(row.target);
    if (folder_.empty()) note_made(row.target.parent_path());
    // Noted before they are made, so the ledger knows of them even if the run breaks off in
    // between.
    for (const fs::path& missing : missing_folders(row.target.parent_path())) folders.push_back(missing);
  }
  // No row is left that moves something, so there is nothing to write.
  if (files.empty()) return;
  try {
    RenamedFolders renamed = find_renamed_folders(db_, files);
    for (auto& [_, identity] : renamed) identity = note_of("", identity);
    meet_folders(files, renamed);
    // Merging adds only what `renamed` lacks. A note for a path that it has already stays behind
    // in made_again_ for a later write.
    renamed.merge(made_again_);
    renamed.merge(known_folders_);
    Connection open(db_);
    // Either all of this stands in the ledger or nothing of it. Until it does, no row of this
    // group has moved.
    open.transaction([&] {
      take_back_file_operations(open, stale_rows_);
      record_created_folders(open, id_, folders);
      record_renamed_folders(open, id_, std::move(renamed));
      const bool is_folder_move = group.rows.back().is_folder && operation_ == "move";
      for (const Row& row : group.rows) {
        if (!row.result)
          insert_file_operation(open, id_, is_folder_move ? "folder_move" : operation_, row.operation);
      }
    });
    // Cleared only after the transaction: if it fails, the next write takes these rows back.
    stale_rows_.clear();
    recorded_folders_.insert(folders.begin(), folders.end());
    for (const Row& row : group.rows) {
      if (!row.result) waiting_rows_.insert(row.operation.id);
    }
  } catch (const Error& error) {
    // Without its row nothing may move, so a failed write becomes the result of all rows that had
    // none.
    for (Row& row : group.rows) {
      if (!row.result) row.result = not_recorded(row.move, error);
    }
  }
}

// Those in and around the sorted folder that have a part in it. The person may rename them.
void LedgerRun::meet_folders(const std::vector<fs::path>& files, RenamedFolders& met) {
  if (folder_.empty()) return;
  const auto is_around_all = [&](const fs::path& folder) {
    // With /home/a/Docs as the sorted folder, a file in Docs/x meets x and Docs, and the climb
    // ends at /home/a. A target in /home/a/Pics meets Pics and ends there as well.
    return !folder.has_relative_path() || (folder != folder_ && is_within(folder_.native(), folder.native()));
  };
  for (const fs::path& file : files) {
    for (fs::path folder = file.parent_path(); !is_around_all(folder); folder = folder.parent_path()) {
      // Folders that this run has noted as its own are left out. The others are marked as met
      // before their identity is read, so one without an identity isn't asked again for the next
      // file.
      if (recorded_folders_.contains(folder) || !met_folders_.insert(folder).second) continue;
      const auto identity =
          folder_birth(folder) ? identity_of(folder) : std::nullopt;  // Or a file makes room.
      if (!identity) continue;
      met.emplace(folder, note_of(kMet, *identity));
      if (const auto rights = rights_of(folder))
        met.emplace(std::string(kRights) + *identity, std::to_string(*rights));
    }
  }
}

// An entry may have met another folder of that name before.
std::string LedgerRun::note_of(std::string_view kind, const std::string& identity) const {
  std::string note = std::string(kind) + identity;
  // Only a continued entry, or one begun anew, has this time. Without it the note is just the kind
  // and the identity.
  if (!since_.empty()) note.append(kSince).append(since_);
  return note;
}

// Nothing when another run has moved a folder since the rows were written. Then nothing was done.
std::optional<LedgerMoveResult> LedgerRun::carry_out(Row& row, const Group& group, const Run& run) {
  const LedgerMove& move = row.move;
  // Asked before the disk is touched, so that the row can be planned again as if nothing had been.
  if (folder_moves != group.folder_moves) return std::nullopt;
  // The row is in the ledger, but its file stays where it is. So it goes from the waiting rows to
  // the stale ones.
  const auto failed = [&](LedgerMoveResult result) {
    waiting_rows_.erase(row.operation.id);
    stale_rows_.push_back(row.operation.id);
    return result;
  };
  // Asked as late as possible, because the answer may have changed since the move was planned.
  if (move.may_move && !move.may_move()) return failed({State::kNotAllowed, move.from});
  try {
    // Rows of moves that failed before this one go first. If that can't be written, this file
    // stays, too.
    remove_stale_rows();
    for (int names = 1;; ++names) {
      const fs::path folder = row.target.parent_path();
      // Many files go to the same folder, and it is checked and made for the first of them only.
      if (!ready_folders_.contains(folder)) {
        if (const auto gone = missing_lasting_folder(folder))
          return failed(failure(move, Step::kMove, Sentence(kTargetGone, {{"folder", *gone}})));
        if (const auto error = make_folder(folder)) return failed(failure(move, Step::kMakeFolder, error));
        ready_folders_.insert(folder);
      }
      const std::error_code error = move.if_taken == LedgerMove::IfTaken::kReplace
                                        ? replace_file_with_retry(move.from, row.target, run)
                                        : move_file_with_retry(move.from, row.target, run, move.seen);
      if (!error) break;
      // A run beside this one, or a person, has removed the folder while it was empty.
      const bool is_folder_gone = error == std::errc::no_such_file_or_directory && file_facts(move.from);
      if (is_folder_gone && folder_moves != group.folder_moves) return std::nullopt;
      // The folder is made again in the next round. This counts as a try, so a folder that
      // vanishes again and again ends the loop after ten.
      if (is_folder_gone && names < kNamesTried && (!move.may_move || move.may_move())) {
        ready_folders_.erase(folder);
        continue;
      }
      const bool may_have_another = move.if_taken == LedgerMove::IfTaken::kFreeName && names < kNamesTried;
      if (error != std::errc::file_exists || !may_have_another) {
        return failed(failure(move, Step::kMove, error));
      }
      // Somebody has taken the name since it was planned.
      const auto name = free_name(move, group);
      if (!name) return failed({State::kAlreadyThere, move.from});
      // The ledger learns the new name before the next try, so the row names the right place if
      // the run breaks off after the move.
      redirect_file_operation(db_, row.operation.id, name->native(), new_name(move, *name));
      row.target = *name;
    }
  } catch (const Error& error) {
    return failed(not_recorded(move, error));
  }
  // After the move the ledger isn't asked again, so a file that has moved can't be told as not
  // recorded.
  waiting_rows_.erase(row.operation.id);
  moved_.push_back({move.from.native(), row.target.native(), row.is_folder});
  return LedgerMoveResult{State::kMoved, std::move(row.target)};
}

std::optional<std::string> LedgerRun::missing_lasting_folder(const fs::path& folder) const {
  // The folder may be reached through a link, and then its path doesn't show which lasting folder
  // is around it.
  const std::string real = resolve_links(folder);
  const auto missing = std::ranges::find_if(lasting_folders_, [&](const std::string& lasting) {
    // The disk is asked for no other: a share whose server is gone would take for ever.
    const bool is_around = is_within(folder.native(), lasting) || is_within(real, lasting);
    return is_around && !file_facts_behind_links(lasting);
  });
  return missing == lasting_folders_.end() ? std::nullopt : std::optional(*missing);
}

uint32_t LedgerRun::remove_left_folders(const std::vector<fs::path>& folders) {
  FolderRights rights;
  RenamedFolders met;
  for (const fs::path& folder : folders) {
    // Rights and identity have to be read while the folder is still there. After it is removed,
    // nobody could make it again as it was.
    if (const auto own = rights_of(folder)) rights.emplace(folder, *own);
    if (const auto identity = identity_of(folder)) met.emplace(folder, note_of(kMet, *identity));
  }
  try {
    record_removed_folders(db_, id_, std::move(rights));
    record_renamed_folders(db_, id_, std::move(met));
  } catch (const DatabaseError& error) {
    log_warn("{} folder(s) stay, also when they are empty: {}", folders.size(), error.what());
    // What can't be noted isn't removed.
    return 0;
  }
  return remove_empty_parent_dirs(folders, [](const std::string&) {});  // Noted as removed.
}

void LedgerRun::make_folder_again(const fs::path& folder, std::optional<uint32_t> rights,
                                  const std::string* before, std::optional<uint32_t> had_rights) {
  // Kept until the folder is made: make_folder takes the rights from here, and note_made the
  // identity of the one that was there before.
  if (before) before_.insert_or_assign(folder, *before);
  if (had_rights) had_rights_.insert_or_assign(folder, *had_rights);
  // Without `rights` the folder isn't made now. It may come with the first file that needs it.
  if (!rights || is_drive_away(db_, folder)) return;
  // Twice, because the move of a file that belongs there would make it without its rights.
  if (!make_folder(folder, rights)) return;
  if (const auto error = make_folder(folder, rights))
    log_warn("A folder did not come back: {}", error.message());
}

void LedgerRun::keep_rights_of_folders(const std::vector<LedgerMove>& moves) {
  for (const LedgerMove& move : moves) {
    fs::path from = move.from.parent_path();
    // Climbs both paths in step while the names agree and the target is missing. From /in/a/b to
    // /out/a/b it takes the rights of b and of a, and ends at /in and /out. So it has to run
    // before the moves.
    for (fs::path to = move.to.parent_path(); to.filename() == from.filename() && !file_facts(to);
         to = to.parent_path(), from = from.parent_path()) {
      std::error_code error;
      const fs::perms rights = fs::status(from, error).permissions();
      // Only remembers the rights, since no folder should come into being before a file moves
      // there.
      if (!error) make_folder_again(to, {}, nullptr, static_cast<uint32_t>(rights & fs::perms::mask));
    }
  }
}

void LedgerRun::know_folders(const RenamedFolders& identities) {
  // They reach the ledger with the next write_ahead, which merges them into its notes.
  for (const auto& [folder, identity] : identities) known_folders_.emplace(folder, note_of(kMet, identity));
}

void LedgerRun::note_gone(const std::string& identity) {
  const std::string note = std::string(kGone) + identity;
  made_again_.emplace(note, note);
}

std::error_code LedgerRun::make_folder(const fs::path& folder, std::optional<uint32_t> rights) {
  for (const fs::path& missing : missing_folders(folder)) {
    const bool is_again = rights && missing == folder;  // The person's own. It stays when it is empty, too.
    // write_ahead has noted most of these already. One that vanished since is noted here, before
    // it is made.
    if (!is_again && !recorded_folders_.contains(missing)) {
      record_created_folders(db_, id_, {missing});
      recorded_folders_.insert(missing);
    }
    const auto had = is_again ? had_rights_.end() : had_rights_.find(missing);
    // Remembered rights get those of the owner added, or the run couldn't put files into it: 0555
    // becomes 0755. A folder with no rights remembered asks for 0777, of which the system takes
    // its usual part.
    const uint32_t new_rights = is_again ? *rights : had == had_rights_.end() ? 0777 : had->second | S_IRWXU;
    const bool is_made = mkdir(missing.c_str(), new_rights) == 0;
    const std::error_code error = is_made ? std::error_code() : last_error();
    const auto there = is_made ? std::nullopt : file_facts(missing);
    // A server can make it and fail to say so.
    if (is_made || (error != std::errc::file_exists && there)) {
      // Only these are removed at the end if they are empty. A folder that was made again stays
      // out of the list.
      if (!is_again) created_folders_.push_back(missing);
      // The system takes some from new folders.
      if (is_again || had != had_rights_.end()) chmod(missing.c_str(), new_rights);
      note_made(missing);
    } else if (error != std::errc::file_exists || (there && there->kind == FileKind::kLink)) {
      return error;  // A link that somebody has just made may lead anywhere.
    }
  }
  return {};
}

// A run had perhaps met or removed one there before. And a person may rename this one.
void LedgerRun::note_made(const fs::path& folder) {
  auto identity = identity_of(folder);
  if (!identity) return;
  // Taken out of the map, so it serves for one folder only. If "7 300" lay there before and "12
  // 500" does now, the note names both, the new one first.
  const auto before = before_.extract(folder);
  if (before && before.mapped() != *identity) *identity += std::string(kInPlaceOf) + before.mapped();
  made_again_.emplace(folder, note_of(kMadeAgain, *identity));
}

void LedgerRun::begin_anew() {
  remove_stale_rows();
  // The notes so far are written with the old time. Only then does the time change, and it marks
  // the notes that follow.
  record_renamed_folders(db_, id_, std::exchange(made_again_, {}));
  since_ = stored_now();
}

void LedgerRun::give_up_waiting_rows() {
  // Written ahead, but not moved: the ledger must not tell of them as if they had been.
  stale_rows_.insert(stale_rows_.end(), waiting_rows_.begin(), waiting_rows_.end());
  waiting_rows_.clear();
}

void LedgerRun::remove_stale_rows() {
  if (stale_rows_.empty()) return;
  // If this throws, the rows stay in the list, and a later call takes them back.
  take_back_file_operations(db_, stale_rows_);
  stale_rows_.clear();
}

LedgerRun::Summary LedgerRun::end(std::optional<int64_t> files, bool is_whole) {
  // Set first, so the destructor doesn't end the run a second time if something below throws.
  open_ = false;
  give_up_waiting_rows();

  Summary summary{.session_id = id_, .moved = static_cast<uint32_t>(moved_.size())};
  // Inner folders come first: with /a and /a/b made, /a is empty only after b is gone.
  for (auto folder = created_folders_.rbegin(); folder != created_folders_.rend(); ++folder) {
    const auto identity = identity_of(*folder);
    if (remove_empty_folder(*folder)) {  // The system removes only empty ones.
      summary.created_folders.push_back(*folder);
    } else if (identity) {
      note_gone(*identity);
    }
  }
  std::ranges::reverse(summary.created_folders);
  // A new run or a revert that moved nothing leaves no entry. The other kinds had a reason for one
  // before anything moved.
  summary.has_entry = !moved_.empty() || (kind_ != Kind::kNew && kind_ != Kind::kRevert);
  summary.duration_ms =
      std::chrono::duration_cast<std::chrono::milliseconds>(steady_now() - started_).count();
  for (int attempt = 1;; ++attempt) {
    try {
      write_end(summary, files, is_whole);
      break;
    } catch (const DatabaseError& error) {
      // The whole transaction is tried again, three times in all. After that the summary says that
      // the entry is still open.
      if (attempt < kAttemptsToClose) continue;
      summary.left_open = error.what();
      log_warn("An entry of History could not be closed, which the next start will do: {}", error.what());
      break;
    }
  }
  // Done even if the entry couldn't be closed, since the files lie at their new places either way.
  follow_moved_items(db_, moved_);
  return summary;
}

void LedgerRun::write_end(const Summary& summary, std::optional<int64_t> files, bool is_whole) {
  // Folders that have just been removed are no longer among those of this run.
  for (const fs::path& folder : summary.created_folders) recorded_folders_.erase(folder);
  Connection open(db_);
  open.transaction([&] {
    take_back_file_operations(open, stale_rows_);
    forget_created_folders(open, id_, {recorded_folders_.begin(), recorded_folders_.end()});
    record_renamed_folders(open, id_, std::move(made_again_));
    // What is above holds for a run that broke off, too. Its counts and its state are left alone.
    if (!is_whole) return;
    if (kind_ == Kind::kUndo) {
      // An undo that moved nothing is deleted if that call agrees. Otherwise it is closed like the
      // others.
      if (moved_.empty() && delete_empty_undo_session(open, id_)) return;
      close_undo_session(open, id_, files.value_or(summary.moved), folders_put_back_, summary.duration_ms);
    } else if (!summary.has_entry) {
      delete_empty_in_progress_session(open, id_);
    } else if (kind_ == Kind::kRevert) {
      complete_revert_session(open, id_);
    } else if (kind_ == Kind::kContinuedAfterUndo && moved_.empty()) {
      // The entry was opened again for this run, but nothing moved, so it goes back to being
      // undone.
      mark_session_undone(open, id_);
    } else {
      add_session_counts(open, id_, files.value_or(summary.moved), std::ssize(summary.created_folders),
                         summary.duration_ms);
      // If this entry had moved a file from a to b and now from b to c, adding would count it
      // twice. Then the files are counted anew.
      const auto was_moved_before = [&](const MovedItem& item) { return has_moved_to(open, id_, item.from); };
      if (kind_ == Kind::kContinued && std::ranges::any_of(moved_, was_moved_before))
        recount_session_files(open, id_);
      // Adding the counts has closed the entry, but other parts may follow. end_parts closes it
      // after the last one.
      if (is_part_) reopen_completed_session(open, id_);
    }
  });
}

}  // namespace quorva
