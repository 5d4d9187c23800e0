/*
 * Reads sort_sessions, with sums over their rows in file_operations, for the pages of the history,
 * for undo and restore, and for work that was cut off. Nothing here writes, and a DatabaseError
 * goes on to the caller. Conditions that several queries need are shared pieces of SQL, so that a
 * list and its count cannot drift apart; they name the session `s`, an alias that each query using
 * them has to give. Rows are read by position, so a query and its reader must change together. An
 * undo without duration_ms counts as one that did not reach its end.
 */
#include "db/ledger/session_history.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>

#include "base/clock.h"
#include "base/paths.h"
#include "db/ledger/ledger_rows.h"
#include "db/ledger/ledger_words.h"

namespace quorva {
namespace {

// The order is that of the indexes 0 to 10 in `read_session`. A query that needs more puts its own
// columns behind these, from 11 on, so a new column here shifts those in `read_history_entry`,
// too.
constexpr std::string_view kSessionColumns =
    "id, folder_path, prompt, file_count, folders_created, status, created_at, undone_at, duration_ms, "
    "session_type, parent_session_id";

SortSession read_session(const Row& row) {
  return {.id = row.text(0),
          .folder_path = row.text(1),
          .prompt = row.maybe_text(2),
          .file_count = row.integer(3),
          .folders_created = row.integer(4),
          .status = row.text(5),
          .created_at = row.text(6),
          .undone_at = row.maybe_text(7),
          .duration_ms = row.maybe_integer(8),
          .session_type = row.text(9),
          .parent_session_id = row.maybe_text(10)};
}

// Takes the rows of `list_sort_history` alone. Columns 13 to 18 are sums and tests over the
// operations of the session, 19 tells of a run without a duration, and 20 is folders_put_back,
// which may be null.
HistoryEntry read_history_entry(const Row& row) {
  HistoryEntry entry{.session = read_session(row),
                     .last_preflight_at = row.maybe_text(11),
                     .last_preflight_restorable = row.maybe_integer(12),
                     .ops_total = row.integer(13),
                     .ops_restored = row.integer(14),
                     .reapplied_after_undo = row.flag(15),
                     .duplicates_set_aside = row.integer(16),
                     .folders_moved = row.integer(17),
                     .only_renamed = row.flag(18),
                     .was_cut_off = row.flag(19)};
  if (entry.session.session_type == "undo") {  // It also moves what only makes room, or is removed then.
    const int64_t files = entry.ops_total - entry.folders_moved;  // Earlier versions noted only the sum.
    // With 10 operations, 4 of them on whole folders, 6 are left for files; a file_count of 8 then
    // means 2 folders put back. If only 5 were put back in all, the difference is -1 and the clamp
    // makes it 0. The noted number, where there is one, goes before this estimate.
    const int64_t folders = std::clamp<int64_t>(entry.session.file_count - files, 0, entry.folders_moved);
    entry.folders_moved = row.maybe_integer(20).value_or(folders);
  }
  return entry;
}

// For queries whose first column is a number. The values are bound in the order of the
// placeholders.
template <class... Values>
int64_t count(const Connection& db, std::string_view sql, const Values&... values) {
  return db
      .first(
          sql, [](const Row& row) { return row.integer(0); }, values...)
      .value_or(0);
}

}  // namespace

const json::Record SortSession::record{
    "SortSession",
    json::field("id", &SortSession::id),
    json::field("folderPath", &SortSession::folder_path),
    json::field("prompt", &SortSession::prompt),
    json::field("fileCount", &SortSession::file_count),
    json::field("foldersCreated", &SortSession::folders_created),
    json::word_field<kRunStatus>("status", &SortSession::status),
    json::field("createdAt", &SortSession::created_at),
    json::field("undoneAt", &SortSession::undone_at),
    json::field("durationMs", &SortSession::duration_ms),
    json::word_field<kRunKinds>("sessionType", &SortSession::session_type),
    json::field("parentSessionId", &SortSession::parent_session_id),
};

// The fields from isGone on have no column in the query of `list_sort_history`, so its entries
// leave them at their defaults.
const json::Record HistoryEntry::record{
    "HistoryEntry",
    json::flat(&HistoryEntry::session),
    json::field("lastPreflightAt", &HistoryEntry::last_preflight_at),
    json::field("lastPreflightRestorable", &HistoryEntry::last_preflight_restorable),
    json::field("opsTotal", &HistoryEntry::ops_total),
    json::field("opsRestored", &HistoryEntry::ops_restored),
    json::field("reappliedAfterUndo", &HistoryEntry::reapplied_after_undo),
    json::field("duplicatesSetAside", &HistoryEntry::duplicates_set_aside),
    json::field("foldersMoved", &HistoryEntry::folders_moved).omit_empty(),
    json::field("onlyRenamed", &HistoryEntry::only_renamed).omit_empty(),
    json::field("wasCutOff", &HistoryEntry::was_cut_off),
    json::field("isGone", &HistoryEntry::is_gone).omit_empty(),
    json::field("copiesDeleted", &HistoryEntry::copies_deleted).omit_empty(),
    json::field("emptyFoldersGone", &HistoryEntry::empty_folders_gone).omit_empty(),
    json::field("namesKept", &HistoryEntry::names_kept).omit_empty(),
    json::field("unchanged", &HistoryEntry::unchanged).omit_empty(),
    json::field("opsLost", &HistoryEntry::ops_lost).omit_empty(),
};

// An undo that was killed before it had put anything back can be continued, but has nothing to tell. Nor has
// one that only removed empty folders. A run that goes on with an entry keeps it in its place meanwhile.
constexpr std::string_view kIsInHistory = R"sql(
  (status <> 'in_progress' OR file_count > 0) AND (session_type <> 'undo' OR file_count > 0
    OR (duration_ms IS NULL AND EXISTS (SELECT 1 FROM file_operations WHERE session_id = s.id))))sql";

// The `rtrim` calls cut a path after its last slash, "/in/a.jpg" to "/in/", since they strip all
// characters that the path has besides slashes. So an entry counts as only renamed if no operation
// changed the folder; the EXISTS before it keeps an entry without operations from passing as one.
// An undo that was itself undone is what marks its parent as applied again.
std::vector<HistoryEntry> list_sort_history(const Connection& db, const HistoryPage& page) {
  // The plus keeps the engine from counting through the index of all duplicate moves.
  const std::string sql = fmt::format(
      R"sql(
        SELECT {}, last_preflight_at, last_preflight_restorable,
          (SELECT COUNT(*) FROM file_operations WHERE session_id = s.id),
          (SELECT COUNT(*) FROM file_operations WHERE session_id = s.id AND undone = 1),
          EXISTS (SELECT 1 FROM sort_sessions
                  WHERE parent_session_id = s.id AND session_type = 'undo' AND status = 'undone'),
          (SELECT COUNT(*) FROM file_operations
           WHERE session_id = s.id AND +operation_type = 'duplicate_move'),
          (SELECT COUNT(*) FROM file_operations WHERE session_id = s.id AND {}),
          EXISTS (SELECT 1 FROM file_operations WHERE session_id = s.id) AND NOT EXISTS (
            SELECT 1 FROM file_operations
            WHERE session_id = s.id AND rtrim(source_path, replace(source_path, '/', ''))
                                     <> rtrim(target_path, replace(target_path, '/', ''))),
          duration_ms IS NULL AND session_type NOT IN ('undo', 'revert'), folders_put_back
        FROM sort_sessions s
        WHERE {}
          AND (?1 IS NULL OR folder_path LIKE '%' || ?1 || '%' OR prompt LIKE '%' || ?1 || '%')
        ORDER BY created_at {} LIMIT ?2 OFFSET ?3)sql",
      kSessionColumns, kIsWholeFolder, kIsInHistory, page.oldest_first ? "ASC" : "DESC");
  // A null search lets every entry pass. Otherwise it may stand anywhere in the folder or the
  // prompt, and a "%" or "_" in it works as a wildcard of LIKE.
  return db.all(sql, read_history_entry, page.search, page.limit, page.offset);
}

// Counts by the same condition as the list but without its search, so it is the total for the
// unfiltered pages only.
int64_t count_finished_sessions(const Connection& db) {
  static const std::string sql = fmt::format("SELECT COUNT(*) FROM sort_sessions s WHERE {}", kIsInHistory);
  return count(db, sql);
}

// An undo that was undone itself no longer counts, as its files have gone back again. Without any
// undo the sum would be null, hence the COALESCE.
int64_t count_files_put_back(const Connection& db, std::string_view id) {
  return count(db,
               "SELECT COALESCE(SUM(file_count), 0) FROM sort_sessions "
               "WHERE parent_session_id = ? AND session_type = 'undo' AND status <> 'undone'",
               id);
}

// Copies that were only set aside are no sort.
constexpr std::string_view kIsStandingSort =
    "session_type = 'sort' AND status <> 'undone' AND EXISTS (SELECT 1 FROM file_operations "
    "WHERE session_id = s.id AND +operation_type <> 'duplicate_move')";

// The folder must match the stored text exactly; sorts of folders inside it are not counted. A
// sort that was undone in part still counts, as long as its status is not 'undone'.
int64_t count_sorts_of_folder(const Connection& db, std::string_view folder) {
  return count(
      db, fmt::format("SELECT COUNT(*) FROM sort_sessions s WHERE folder_path = ? AND {}", kIsStandingSort),
      folder);
}

// NOCASE treats only the ASCII letters as equal in both cases, so "Ä" and "ä" make different
// prompts.
int64_t count_sorts_with_prompt(const Connection& db, std::string_view prompt) {
  return count(db,
               fmt::format("SELECT COUNT(*) FROM sort_sessions s WHERE prompt = ? COLLATE NOCASE AND {}",
                           kIsStandingSort),
               prompt);
}

// Gives the newest one only. One operation that still stands is enough, so a completed run of
// which some files were put back stays on offer.
std::optional<SortSession> list_undoable_sessions(const Connection& db) {
  const std::string sql = fmt::format(
      R"sql(
        SELECT {}
        FROM sort_sessions s
        WHERE status = 'completed' AND session_type NOT IN ('undo', 'revert')
          AND EXISTS (SELECT 1 FROM file_operations WHERE session_id = s.id AND undone = 0)
        ORDER BY created_at DESC LIMIT 1)sql",
      kSessionColumns);
  return db.first(sql, read_session);
}

bool latest_undoable_session_id(const Connection& db, std::string_view id) {
  const std::optional<SortSession> latest = list_undoable_sessions(db);
  return latest && latest->id == id;
}

// Nothing comes back unless the session has the status 'undone'. The count is that of its newest
// undo, and is null if no undo names it as parent.
std::optional<UndoneSession> undone_session(const Connection& db, std::string_view id) {
  return db.first(
      R"sql(
        SELECT undone_at,
          (SELECT file_count FROM sort_sessions WHERE parent_session_id = s.id AND session_type = 'undo'
           ORDER BY created_at DESC LIMIT 1)
        FROM sort_sessions s WHERE id = ? AND status = 'undone')sql",
      [](const Row& row) {
        return UndoneSession{row.maybe_text(0), row.maybe_integer(1)};
      },
      id);
}

std::vector<RestorableSession> list_restorable_sessions(const Connection& db,
                                                        std::optional<std::string_view> folder,
                                                        bool automations_only) {
  const auto read = [](const Row& row) {
    return RestorableSession{.id = row.text(0),
                             .folder_path = row.text(1),
                             .prompt = row.maybe_text(2),
                             .created_at = row.text(3)};
  };
  // Unlike `list_undoable_sessions`, this takes each status but 'in_progress': what decides is
  // whether an operation still stands. The flag is bound as ?1, and 0 switches the test for the
  // prompt off.
  std::vector<RestorableSession> sessions = db.all(
      R"sql(
        SELECT id, folder_path, prompt, created_at FROM sort_sessions s
        WHERE status <> 'in_progress' AND session_type IN ('sort', 'duplicates')
          AND (?1 = 0 OR prompt LIKE 'Rule: %')
          AND EXISTS (SELECT 1 FROM file_operations WHERE session_id = s.id AND undone = 0)
        ORDER BY created_at DESC)sql",
      read, automations_only);
  // This is done after the query because `is_within` compares paths, which SQL does not. It keeps
  // sessions whose folder lies within the given one, not those of folders above it, and leaves the
  // order newest first. No folder, or an empty one, means no limit.
  if (folder && !folder->empty()) {
    const std::string scope = strip_verbatim_prefix(*folder);
    std::erase_if(sessions,
                  [&](const RestorableSession& session) { return !is_within(session.folder_path, scope); });
  }
  return sessions;
}

// Several attempts at the same run make one result, with the time of the latest. Runs of which
// nothing is left to put back drop out through HAVING.
std::vector<UnfinishedUndo> list_interrupted_undos_by_parent(const Connection& db, std::string_view since) {
  const auto read = [](const Row& row) {
    return UnfinishedUndo{.parent_id = row.text(0),
                          .last_started = row.text(1),
                          .folder_path = row.text(2),
                          .prompt = row.maybe_text(3),
                          .put_back = row.integer(4),
                          .folders = row.integer(5)};
  };
  // MIN with two arguments is the smaller value, not an aggregate. If two attempts moved 3 and 4
  // files but only 5 of the run are marked as undone, put_back is 5. The time limit holds for the
  // attempts that bring a run into the list; the inner sum also takes older unfinished ones. The
  // alias `later` comes from the query that `count_files` builds.
  static const std::string sql =
      fmt::format(R"sql(
        SELECT run.id, MAX(undo.created_at) AS last_started, run.folder_path, run.prompt,
          MIN((SELECT SUM(({})) FROM sort_sessions u
               WHERE u.parent_session_id = run.id AND u.session_type = 'undo' AND u.duration_ms IS NULL),
              ({})),
          ({}), ({}) AS pending
        FROM sort_sessions undo JOIN sort_sessions run ON run.id = undo.parent_session_id
        WHERE undo.session_type = 'undo' AND undo.duration_ms IS NULL AND undo.created_at >= ?1
          AND run.session_type NOT IN ('undo', 'revert')
        GROUP BY run.id HAVING pending > 0
        ORDER BY last_started DESC)sql",
                  count_files("u.id"), count_files("run.id", "later.undone = 1"),
                  count_files("run.id", kIsWholeFolder), count_files("run.id", "later.undone = 0"));
  return db.all(sql, read, since);
}

// A restore is an undo without a parent, which sets it apart from the attempts above. Only the
// newest that matches is returned.
std::optional<UnfinishedRestore> list_interrupted_restore_sessions(const Connection& db,
                                                                   std::string_view since,
                                                                   std::string_view id_prefix) {
  const auto read = [](const Row& row) {
    return UnfinishedRestore{.started_at = row.text(0),
                             .put_back = row.integer(1),
                             .folders = row.integer(2),
                             .folder = row.maybe_text(3)};
  };
  // The prefix is compared through `substr`, not LIKE, so that "_" or "%" in it stand for
  // themselves and letter case counts. The folder is filled in only for a restore whose prompt
  // says that it was for one folder; otherwise it is null.
  return db.first(
      fmt::format(R"sql(
        SELECT created_at, ({}), ({}),
          CASE WHEN prompt LIKE 'Restored one folder %' THEN folder_path END
        FROM sort_sessions
        WHERE session_type = 'undo' AND duration_ms IS NULL AND parent_session_id IS NULL
          AND created_at >= ?1 AND substr(id, 1, length(?2)) = ?2
        ORDER BY created_at DESC LIMIT 1)sql",
                  count_files("sort_sessions.id"), count_files("sort_sessions.id", kIsWholeFolder)),
      read, since, id_prefix);
}

// Oldest first. An undo without a duration is listed here by its last condition only while its
// file_count is 0; one that has put files back needs one of the other two.
std::vector<std::string> list_cut_off_sessions(const Connection& db) {
  return db.all(
      R"sql(
        SELECT id FROM sort_sessions
        WHERE status = 'in_progress' OR is_unclear
          OR (session_type = 'undo' AND duration_ms IS NULL AND file_count = 0)
        ORDER BY created_at)sql",
      [](const Row& row) { return row.text(0); });
}

UsageDigest usage_digest_counts(const Connection& db, int days) {
  // Times are compared as text, which works only as long as `time_text` writes them in the form of
  // created_at.
  const std::string since = time_text(wall_now() - std::chrono::days(days));
  UsageDigest digest;
  // Only single files that still stand at their target count, and automation_moves is a part of
  // moves, not an addition to it. An aggregate without groups gives one row even if nothing
  // matches, so both numbers are set.
  db.each(
      R"sql(
        SELECT COUNT(*), COUNT(*) FILTER (WHERE s.prompt LIKE 'Rule: %')
        FROM file_operations o JOIN sort_sessions s ON s.id = o.session_id
        WHERE o.operation_type = 'move' AND o.undone = 0 AND o.created_at >= ? AND s.session_type = 'sort')sql",
      [&](const Row& row) {
        digest.moves = row.integer(0);
        digest.automation_moves = row.integer(1);
      },
      since);
  // Here sorts by a rule are left out altogether. The test for null is needed because NOT LIKE on
  // a null prompt is null, which would drop sorts without a prompt.
  digest.sorts = count(db,
                       R"sql(
                         SELECT COUNT(*) FROM sort_sessions
                         WHERE session_type = 'sort' AND status <> 'undone' AND file_count > 0
                           AND (prompt IS NULL OR prompt NOT LIKE 'Rule: %') AND created_at >= ?)sql",
                       since);
  return digest;
}

}  // namespace quorva
