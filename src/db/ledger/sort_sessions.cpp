/*
 * Writes and reads the single rows of sort_sessions, mostly by id. A forward run goes from
 * 'in_progress' through add_session_counts to 'completed' and through mark_session_undone to
 * 'undone', and the reopen functions lead back. Several updates carry the state they expect in
 * their WHERE, so a call in another state changes no row and raises no error. A NULL duration_ms
 * marks a run that has not finished. The folder lists are JSON text in columns of the same row, so
 * they are read, merged and written back inside one transaction. At start-up,
 * settle_cut_off_session has to come before reconcile_interrupted_sessions, which takes up the
 * rows that it reopens.
 */
#include "db/ledger/sort_sessions.h"

#include <fmt/format.h>

#include <unordered_set>

#include "base/clock.h"
#include "base/paths.h"
#include "db/ledger/ledger_rows.h"
#include "db/ledger/renamed_folders.h"
#include "json/record.h"

namespace quorva {
namespace {

std::optional<std::string> first_text(const Connection& db, std::string_view sql, std::string_view id) {
  return db.first(
      sql, [](const Row& row) { return row.text(0); }, id);
}

// Nothing when it was never written.
template <class Folders>
Folders read_folders(const Connection& db, std::string_view sql, std::string_view id) {
  // The outer optional is empty when there is no such row, the inner one when the column is NULL.
  // Both give an empty container, as does text that can't be parsed, so callers need not tell
  // these cases apart.
  const auto json = db.first(
      sql, [](const Row& row) { return row.maybe_text(0); }, id);
  if (!json || !*json) return {};
  try {
    return json::from_json<Folders>(**json);
  } catch (const json::ReadError&) {
    return {};
  }
}

}  // namespace

void create_in_progress_session(const Connection& db, std::string_view id, std::string_view folder,
                                std::optional<std::string_view> prompt) {
  db.run(
      R"sql(
        INSERT INTO sort_sessions (id, folder_path, prompt, status, created_at)
        VALUES (?, ?, ?, 'in_progress', ?))sql",
      id, strip_verbatim_prefix(folder), prompt, stored_now());
}

// Adds to what the row holds, so a continued session sums up: 12 files in 840 ms, then 3 in 200
// ms, make 15 in 1040 ms. COALESCE is needed because NULL plus a number is NULL in SQL. A missing
// duration counts as 0, which still marks the run as finished.
void add_session_counts(const Connection& db, std::string_view id, int64_t files, int64_t folders,
                        std::optional<int64_t> duration_ms) {
  db.run(
      R"sql(
        UPDATE sort_sessions SET file_count = file_count + ?2, folders_created = folders_created + ?3,
          duration_ms = COALESCE(duration_ms, 0) + ?4, status = 'completed'
        WHERE id = ?1 AND status <> 'undone')sql",
      id, files, folders, duration_ms.value_or(0));
}

bool has_moved_to(const Connection& db, std::string_view id, std::string_view path) {
  // The unary plus keeps SQLite from using an index on session_id for this term, so that the
  // search goes by the path and not through all the files of a long session.
  return db.exists("SELECT 1 FROM file_operations WHERE target_path = ? AND +session_id = ?", path, id);
}

// Replaces the sum that add_session_counts has built by a count over the operations, so it comes
// after that call. Two runs of 10 and 5 files with 2 in common were added up to 15 and become 13.
// Repeating it does no harm.
void recount_session_files(const Connection& db, std::string_view id) {
  db.run(
      fmt::format("UPDATE sort_sessions SET file_count = ({}) WHERE id = ?", count_files("sort_sessions.id")),
      id);
}

// Changes the status alone. Counts and duration stay, since add_session_counts will add to them
// when the continued run ends.
void reopen_completed_session(const Connection& db, std::string_view id) {
  db.run("UPDATE sort_sessions SET status = 'in_progress' WHERE id = ? AND status = 'completed'", id);
}

// Has to follow add_session_counts, which would turn the NULL into a number again and so make the
// run look finished.
void note_session_unfinished(const Connection& db, std::string_view id) {
  db.run("UPDATE sort_sessions SET duration_ms = NULL WHERE id = ? AND status = 'completed'", id);
}

// Only the placeholder is replaced, so words that a person has already given stay, and a second
// call changes nothing.
void give_merge_a_prompt(const Connection& db, std::string_view id, std::string_view prompt) {
  db.run("UPDATE sort_sessions SET prompt = ? WHERE id = ? AND prompt = '[folder_consolidation]'", prompt,
         id);
}

// Touches the session's row only. The undone marks that mark_session_undone has set on the
// operations are not cleared here.
void reopen_undone_session(const Connection& db, std::string_view id) {
  db.run("UPDATE sort_sessions SET status = 'completed', undone_at = NULL WHERE id = ? AND status = 'undone'",
         id);
}

// Tells whether a row went. It is false for a session that has operations, has already ended or
// does not exist.
bool delete_empty_in_progress_session(const Connection& db, std::string_view id) {
  return db.run(
             R"sql(
               DELETE FROM sort_sessions
               WHERE id = ? AND status = 'in_progress'
                 AND NOT EXISTS (SELECT 1 FROM file_operations WHERE session_id = sort_sessions.id))sql",
             id) > 0;
}

// The status is not asked, since undo rows are 'completed' from the start. One with
// renamed_folders is kept even if it moved no file, because that note would go with the row.
bool delete_empty_undo_session(const Connection& db, std::string_view id) {
  return db.run(
             R"sql(
               DELETE FROM sort_sessions
               WHERE id = ? AND session_type = 'undo' AND renamed_folders IS NULL
                 AND NOT EXISTS (SELECT 1 FROM file_operations WHERE session_id = sort_sessions.id))sql",
             id) > 0;
}

// The row is 'completed' at once, so only a NULL duration tells that the undo is still going on.
// close_undo_session fills it in at the end, or close_undo_children after an interruption.
void create_undo_session(const Connection& db, std::string_view id, std::string_view parent_id, int64_t files,
                         std::optional<int64_t> duration_ms) {
  std::optional<std::string> folder;
  try {
    folder = get_session_folder_path(db, parent_id);
  } catch (const DatabaseError&) {
    // The undo matters more than the folder that History shows for it.
  }
  // The folder becomes "unknown" both when the lookup failed and when the parent has no row.
  db.run(
      R"sql(
        INSERT INTO sort_sessions (id, folder_path, prompt, file_count, status, created_at, duration_ms,
          session_type, parent_session_id)
        VALUES (?, ?, ?, ?, 'completed', ?, ?, 'undo', ?))sql",
      id, folder.value_or("unknown"), fmt::format("Undo of session {}", parent_id), files, stored_now(),
      duration_ms, parent_id);
}

// Starts as 'in_progress', unlike the rows of undos, so reconcile_interrupted_sessions can discard
// one that was cut off before any operation was recorded.
void create_revert_session(const Connection& db, std::string_view id, std::string_view current_path) {
  db.run(
      R"sql(
        INSERT INTO sort_sessions (id, folder_path, prompt, status, created_at, session_type,
          parent_session_id)
        VALUES (?, ?, 'Undo of session ', 'in_progress', ?, 'revert', ''))sql",
      id, strip_verbatim_prefix(current_path), stored_now());
}

// The count is taken from the operations, so the move must be recorded before this call or it is
// not counted.
void complete_revert_session(const Connection& db, std::string_view id) {
  db.run(fmt::format("UPDATE sort_sessions SET status = 'completed', file_count = ({}) WHERE id = ?",
                     count_files("sort_sessions.id")),
         id);
}

// No parent is written, and by that close_restore_sweeps tells a restore from the undo of a single
// run. With 40 changes to everything, the prompt reads "Restored everything (40 changes)".
void create_restore_session(const Connection& db, std::string_view id, std::string_view folder,
                            int64_t changes, bool is_of_folder) {
  db.run(
      R"sql(
        INSERT INTO sort_sessions (id, folder_path, prompt, status, created_at, session_type)
        VALUES (?, ?, ?, 'completed', ?, 'undo'))sql",
      id, strip_verbatim_prefix(folder),
      fmt::format("Restored {} ({} changes)", is_of_folder ? "one folder" : "everything", changes),
      stored_now());
}

void close_undo_session(const Connection& db, std::string_view id, int64_t files,
                        std::optional<int64_t> folders, int64_t duration_ms) {
  db.run("UPDATE sort_sessions SET file_count = ?2, folders_put_back = ?3, duration_ms = ?4 WHERE id = ?1",
         id, files, folders, duration_ms);
}

void mark_session_undone(const Connection& db, std::string_view id) {
  // Both updates stand or fall together, so a session is not shown as undone while its operations
  // still count as standing.
  db.transaction([&] {
    db.run("UPDATE sort_sessions SET status = 'undone', undone_at = ?2 WHERE id = ?1", id, stored_now());
    db.run("UPDATE file_operations SET undone = 1 WHERE session_id = ?", id);
  });
}

void set_session_preflight(const Connection& db, std::string_view id, int64_t restorable) {
  db.run("UPDATE sort_sessions SET last_preflight_at = ?2, last_preflight_restorable = ?3 WHERE id = ?1", id,
         stored_now(), restorable);
}

// How long the undo took is not known, so 0 stands in for it: any number closes the row. The files
// are counted from the operations, as close_undo_session never got to report them.
int64_t close_undo_children(const Connection& db, std::string_view parent_id) {
  return db.run(fmt::format(R"sql(
        UPDATE sort_sessions SET duration_ms = 0, file_count = ({})
        WHERE session_type = 'undo' AND duration_ms IS NULL AND parent_session_id = ?)sql",
                            count_files("sort_sessions.id")),
                parent_id);
}

// The prefix is compared with substr and not with LIKE, so "_" and "%" in it are plain characters:
// "a_" fits "a_1" but not "ab1".
int64_t close_restore_sweeps(const Connection& db, std::string_view id_prefix) {
  return db.run(fmt::format(R"sql(
        UPDATE sort_sessions SET duration_ms = 0, file_count = ({})
        WHERE session_type = 'undo' AND duration_ms IS NULL AND parent_session_id IS NULL
          AND substr(id, 1, length(?1)) = ?1)sql",
                            count_files("sort_sessions.id")),
                id_prefix);
}

void record_created_folders(const Connection& db, std::string_view id,
                            const std::vector<std::string>& folders) {
  if (folders.empty()) return;
  db.transaction([&] {
    std::vector<std::string> recorded = get_created_folders(db, id);
    std::unordered_set<std::string> known(recorded.begin(), recorded.end());
    for (const std::string& folder : folders) {
      // The set only answers whether a folder is known, while the vector keeps the order. With "a"
      // recorded, adding "b", "a", "b" gives "a", "b".
      if (known.insert(folder).second) recorded.push_back(folder);
    }
    db.run("UPDATE sort_sessions SET created_folders = ?2 WHERE id = ?1", id, json::to_json_string(recorded));
  });
}

// A folder is struck from the list only if no file of this run was moved into it, or if its note
// says that the run had met it there. With A and B reported gone and an operation that ends in
// A/x.txt, B is struck and A stays; if the note of A begins with kMet, A is struck too.
void forget_created_folders(const Connection& db, std::string_view id,
                            const std::vector<std::string>& folders) {
  if (folders.empty()) return;
  db.transaction([&] {
    std::unordered_set<std::string> gone(folders.begin(), folders.end());
    const auto rows = db.all(
        "SELECT target_path FROM file_operations WHERE session_id = ?",
        [](const Row& row) { return row.text(0); }, id);
    const auto notes =
        read_folders<RenamedFolders>(db, "SELECT renamed_folders FROM sort_sessions WHERE id = ?", id);
    const auto was_there = [&](const std::string& folder) {  // When the run first came to it.
      const auto note = notes.find(folder);
      return note != notes.end() && note->second.starts_with(kMet);
    };
    for (const std::string& target : rows) {  // Else an earlier part of the run had made it.
      for (const std::string_view folder : folder_ancestors(target)) {
        if (!was_there(std::string(folder))) gone.erase(std::string(folder));
      }
    }
    std::vector<std::string> recorded = get_created_folders(db, id);
    std::erase_if(recorded, [&](const std::string& folder) { return gone.contains(folder); });
    db.run("UPDATE sort_sessions SET created_folders = ?2 WHERE id = ?1", id, json::to_json_string(recorded));
  });
}

std::vector<std::string> get_created_folders(const Connection& db, std::string_view id) {
  return read_folders<std::vector<std::string>>(db, "SELECT created_folders FROM sort_sessions WHERE id = ?",
                                                id);
}

void record_removed_folders(const Connection& db, std::string_view id, FolderRights folders) {
  if (folders.empty()) return;
  db.transaction([&] {
    FolderRights recorded = get_removed_folders(db, id);
    // std::map::merge takes over only the keys that are not there yet: a folder recorded with 0755
    // keeps that when it comes again with 0700.
    recorded.merge(folders);  // The first rights are those that the person gave.
    db.run("UPDATE sort_sessions SET removed_folders = ?2 WHERE id = ?1", id, json::to_json_string(recorded));
  });
}

FolderRights get_removed_folders(const Connection& db, std::string_view id) {
  return read_folders<FolderRights>(db, "SELECT removed_folders FROM sort_sessions WHERE id = ?", id);
}

std::optional<std::string> get_session_type(const Connection& db, std::string_view id) {
  return first_text(db, "SELECT session_type FROM sort_sessions WHERE id = ?", id);
}

std::optional<std::string> get_session_status(const Connection& db, std::string_view id) {
  return first_text(db, "SELECT status FROM sort_sessions WHERE id = ?", id);
}

std::optional<std::string> get_session_created_at(const Connection& db, std::string_view id) {
  return first_text(db, "SELECT created_at FROM sort_sessions WHERE id = ?", id);
}

std::optional<std::string> get_session_folder_path(const Connection& db, std::string_view id) {
  return first_text(db, "SELECT folder_path FROM sort_sessions WHERE id = ?", id);
}

// The right-hand sides of an UPDATE see the old row, so the CASE still finds is_unclear set
// although it is cleared in the same statement. An unclear sort that was adopted as 'completed'
// goes back to 'in_progress', for the next reconcile to adopt or discard. An undo keeps its
// status, as its duration tells whether it is finished.
void settle_cut_off_session(const Connection& db, std::string_view id) {
  db.run(fmt::format(R"sql(
        UPDATE sort_sessions SET is_unclear = 0, file_count = ({}),
          status = CASE WHEN is_unclear AND status = 'completed' AND session_type <> 'undo'
            THEN 'in_progress' ELSE status END
        WHERE id = ?)sql",
                     count_files("sort_sessions.id")),
         id);
}

ReconciledSessions reconcile_interrupted_sessions(const Connection& db,
                                                  const std::vector<std::string>& unclear) {
  return db.transaction([&] {
    // The marks come first because the DELETE below spares the rows that carry them.
    for (const std::string& id : unclear) {
      db.run("UPDATE sort_sessions SET is_unclear = 1 WHERE id = ?", id);
    }
    ReconciledSessions sessions;
    sessions.discarded = db.run(
        R"sql(
          DELETE FROM sort_sessions
          WHERE status = 'in_progress' AND NOT is_unclear
            AND NOT EXISTS (SELECT 1 FROM file_operations WHERE session_id = sort_sessions.id))sql");
    // An unclear run with operations is adopted too and keeps its mark; one without any stays
    // 'in_progress'. RETURNING gives the values after the update, so file_count is the new count.
    sessions.adopted =
        db.all(fmt::format(R"sql(
          UPDATE sort_sessions SET status = 'completed', duration_ms = NULL, file_count = ({})
          WHERE status = 'in_progress'
            AND EXISTS (SELECT 1 FROM file_operations WHERE session_id = sort_sessions.id)
          RETURNING id, folder_path, file_count, ({}))sql",
                           count_files("sort_sessions.id"), count_files("sort_sessions.id", kIsWholeFolder)),
               [](const Row& row) {
                 return CutOffSort{row.text(0), row.text(1), row.integer(2), row.integer(3)};
               });
    return sessions;
  });
}

void restore_lost_sessions(const Connection& db) {
  // The inner rtrim strips from the end every character that occurs in the path except "/", which
  // cuts off the file name: "/p/A/x.txt" becomes "/p/A/", and the outer one makes it "/p/A".
  // min(undone) is 1 only if all operations are undone. The time of the newest operation then
  // serves as undone_at, and the duration of 0 lets the run count as finished.
  db.run(R"sql(
    INSERT INTO sort_sessions (id, folder_path, file_count, status, created_at, undone_at, duration_ms, session_type)
      SELECT session_id, rtrim(rtrim(min(source_path), replace(min(source_path), '/', '')), '/'), count(*),
        iif(min(undone), 'undone', 'completed'), min(created_at), iif(min(undone), max(created_at), NULL), 0,
        CASE min(operation_type) WHEN 'undo_move' THEN 'undo' WHEN 'revert_move' THEN 'revert' ELSE 'sort' END
      FROM file_operations WHERE session_id NOT IN (SELECT id FROM sort_sessions) GROUP BY session_id)sql");
}

}  // namespace quorva
