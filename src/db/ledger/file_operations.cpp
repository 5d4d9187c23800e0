/*
 * Keeps the rows of file_operations through the life of a move: written before the file moves,
 * taken back or redirected while it has not, marked undone once the file is back, and let stand
 * again. The state of sort_sessions follows these marks: settle_file_operations closes a run when
 * none of its rows stands, and let_file_operations_stand opens it again. Paths are written and
 * looked up by way of ledger_path, so that both sides compare the same form. The readers of whole
 * rows share kOperationColumns and read_operation, whose order must agree.
 */
#include "db/ledger/file_operations.h"

#include <fmt/format.h>

#include <algorithm>
#include <functional>
#include <set>

#include "base/clock.h"
#include "base/paths.h"
#include "db/ledger/ledger_rows.h"
#include "db/ledger/ledger_words.h"
#include "json/stored_sentence.h"

namespace quorva {
namespace {

// The session's two columns stand right behind those of the operation, in the order in which
// select_found names them.
FoundOperation read_found(const Row& row) {
  return {.operation = read_operation(row),
          .folder_path = row.text(kOperationColumnCount),
          .prompt = row.maybe_text(kOperationColumnCount + 1)};
}

// The condition becomes part of the SQL, so it must be fixed text with placeholders for what is
// searched. The ORDER BY comes last, so that a caller can append a LIMIT.
std::string select_found(std::string_view condition) {
  return fmt::format(
      R"sql(
        SELECT {}, s.folder_path, s.prompt
        FROM file_operations o JOIN sort_sessions s ON s.id = o.session_id
        WHERE {} ORDER BY o.created_at DESC)sql",
      kOperationColumns, condition);
}

}  // namespace

const json::Record FileOperation::record{
    "FileOperation",
    json::field("id", &FileOperation::id),
    json::field("sessionId", &FileOperation::session_id),
    json::field("fileName", &FileOperation::file_name),
    json::field("sourcePath", &FileOperation::source_path),
    json::field("targetPath", &FileOperation::target_path),
    json::field("renameTo", &FileOperation::rename_to),
    json::word_field<kOperationKinds>("operationType", &FileOperation::operation_type),
    json::field("createdAt", &FileOperation::created_at),
    json::field("undone", &FileOperation::undone),
};

const json::Record FoundOperation::record{
    "FoundOperation",
    json::flat(&FoundOperation::operation),
    json::field("folderPath", &FoundOperation::folder_path),
    json::field("prompt", &FoundOperation::prompt),
};

// Reads by position: a query must begin with kOperationColumns, and further columns start at
// kOperationColumnCount. The number must be the rowid, since settle_file_operations looks rows up
// by it.
FileOperation read_operation(const Row& row) {
  return {.id = row.text(0),
          .session_id = row.text(1),
          .file_name = row.text(2),
          .source_path = row.text(3),
          .target_path = row.text(4),
          .rename_to = row.maybe_text(5),
          .operation_type = row.text(6),
          .created_at = row.text(7),
          .undone = row.flag(8),
          .file_size = row.maybe_integer(9),
          .file_hash = row.maybe_text(10),
          .identity = row.maybe_text(11),
          .number = row.integer(12)};
}

// Both arguments are pieces of SQL. Counts a file once per run, by its first row there: of A to B
// and B to C, the second is left out, because an earlier row ends where it starts. Two known
// identities that differ make them two files; an unknown one counts as the same. A target with "
// (moving" in it counts only if it ends in the file's own name, or if a row of the run leads on
// from it to a place without " (restored".
std::string count_files(std::string_view session, std::string_view condition) {
  // The plus keeps the engine on the index of paths.
  return fmt::format(R"sql(
    SELECT COUNT(*) FROM file_operations later
    WHERE later.session_id = {} AND {} AND NOT EXISTS (
      SELECT 1 FROM file_operations earlier
      WHERE earlier.target_path = later.source_path AND +earlier.session_id = later.session_id
        AND +earlier.created_at < later.created_at
        AND COALESCE(+earlier.identity = later.identity, 1))
      AND (later.target_path NOT LIKE '% (moving%'
        OR substr(later.target_path, -length(later.file_name)) = later.file_name
        OR EXISTS (
          SELECT 1 FROM file_operations next
          WHERE next.source_path = later.target_path AND +next.session_id = later.session_id
            AND next.target_path NOT LIKE '% (restored%')))sql",
                     session, condition);
}

std::string ledger_path(std::string_view path) {
  std::string form = strip_verbatim_prefix(path);
  // Cuts off what follows the last name, such as a closing separator: in "/a/b/" the name "b" ends
  // at 4, which leaves "/a/b". The subtraction needs a name that points into `form` itself. A path
  // without a name stays whole.
  if (const auto name = last_name(form)) form.resize(name->data() + name->size() - form.data());
  return form;
}

std::string holds_path(std::string_view column) {
  // Case counts only for paths that begin with a slash: "/Docs/a" is not "/docs/a", but
  // "C:/Docs/a" is "c:/docs/a". The path must be bound as ?1 in whatever query this is put into.
  return fmt::format("{0} = ?1 COLLATE NOCASE AND ({0} = ?1 OR ?1 NOT LIKE '/%')", column);
}

void insert_file_operation(const Connection& db, std::string_view session_id, std::string_view kind,
                           const PendingFileOperation& operation) {
  db.run(
      R"sql(
        INSERT INTO file_operations (id, session_id, file_name, source_path, target_path, rename_to,
          operation_type, created_at, undone, file_size, file_hash, identity, rule_mark)
        VALUES (?, ?, ?, ?, ?, ?, ?, ?, 0, ?, ?, ?, ?))sql",
      operation.id, session_id, operation.file_name, ledger_path(operation.source_path),
      ledger_path(operation.target_path), operation.rename_to, kind, stored_now(), operation.file_size,
      operation.file_hash, operation.identity, operation.rule_mark);
}

void take_back_file_operations(const Connection& db, const std::vector<std::string>& ids) {
  // All go or none. When the highest row goes, its rowid can be given to the next one, which is
  // why settle_file_operations compares the id as well.
  db.transaction([&] {
    for (const std::string& id : ids) db.run("DELETE FROM file_operations WHERE id = ?", id);
  });
}

void redirect_file_operation(const Connection& db, std::string_view id, std::string_view target_path,
                             const std::optional<std::string>& rename_to) {
  // Without a new name rename_to becomes NULL, so a name planned earlier doesn't outlive the
  // change. The source stays as it was written.
  db.run("UPDATE file_operations SET target_path = ?2, rename_to = ?3 WHERE id = ?1", id,
         ledger_path(target_path), rename_to);
}

std::vector<std::string> settle_file_operations(const Connection& db, const std::vector<OperationKey>& rows,
                                                const Reasons& told) {
  return db.transaction([&] {
    // These views, and the pointers below, refer to `rows`, which must stay unchanged until the
    // transaction ends.
    std::set<std::string_view> runs;
    std::vector<const OperationKey*> newest_first;
    for (const OperationKey& row : rows) {
      runs.insert(row.session);
      newest_first.push_back(&row);
    }
    // Puts consecutive numbers side by side, so that one UPDATE can mark a whole stretch of rows.
    std::ranges::sort(newest_first, std::greater(), &OperationKey::number);
    // Those of a run mostly follow each other. Only the last number of all is ever given again: while a row
    // has its own, so have those before it.
    for (auto row = newest_first.begin(); row != newest_first.end();) {
      const OperationKey& last = **row++;
      int64_t first = last.number;
      auto next = row;
      // Stretches the range downwards while the numbers have no gap: of 9, 8, 7 and 4, the first
      // round marks 7 to 9 and the next one 4.
      for (; next != newest_first.end() && (*next)->number == first - 1; ++next) --first;
      // Only the id of the highest row is compared. If it still has its number, the lower ones
      // have theirs too.
      const int64_t marked = db.run(
          R"sql(
            UPDATE file_operations SET undone = 1, why_it_stays = NULL
            WHERE rowid BETWEEN ?1 AND ?2
              AND EXISTS (SELECT 1 FROM file_operations WHERE rowid = ?2 AND id = ?3))sql",
          first, last.number, last.id);
      // When nothing was marked, `row` has moved on by just one, so the rest of the stretch is
      // tried again: if 9 is gone, 8 becomes the last and 7 to 8 are marked.
      if (marked > 0) row = next;  // Else it was taken back.
    }
    // Must come after the marking, which clears why_it_stays and would wipe out what is told here.
    note_why_they_stay(db, told);
    std::vector<std::string> undone;
    for (const std::string_view id : runs) {
      // Asks for 'completed' too, so that a run which was closed before keeps its undone_at and is
      // not answered again.
      const int64_t ended = db.run(
          R"sql(
            UPDATE sort_sessions SET status = 'undone', undone_at = ?2
            WHERE id = ?1 AND status = 'completed'
              AND NOT EXISTS (SELECT 1 FROM file_operations WHERE session_id = ?1 AND undone = 0))sql",
          id, stored_now());
      if (ended > 0) undone.emplace_back(id);
    }
    return undone;
  });
}

void note_why_they_stay(const Connection& db, const Reasons& reasons) {
  // Also runs inside the transaction of settle_file_operations, so a failure here takes the marks
  // back as well.
  db.transaction([&] {
    for (const auto& [id, reason] : reasons) {
      db.run("UPDATE file_operations SET why_it_stays = ?2, why_it_stays_phrase = ?3 WHERE id = ?1", id,
             reason.text, json::stored_phrase(reason));
    }
  });
}

// A NULL in why_it_stays alone means that nothing is told. Settling a row or letting it stand
// clears only that column, and a phrase still beside it is not read.
Reasons why_they_stay(const Connection& db, std::string_view session_id) {
  return db.all(
      R"sql(
        SELECT id, why_it_stays, why_it_stays_phrase FROM file_operations
        WHERE session_id = ? AND why_it_stays IS NOT NULL)sql",
      [](const Row& row) {
        return std::pair(row.text(0), json::stored_sentence(row.text(1), row.maybe_text(2)));
      },
      session_id);
}

// One standing row is enough to open its run again. Further ids of the same run then find it
// 'completed' and leave it alone.
void let_file_operations_stand(const Connection& db, const std::vector<std::string>& ids) {
  db.transaction([&] {
    for (const std::string& id : ids) {
      db.run("UPDATE file_operations SET undone = 0, why_it_stays = NULL WHERE id = ?", id);
      db.run(
          R"sql(
            UPDATE sort_sessions SET status = 'completed', undone_at = NULL
            WHERE status = 'undone' AND id = (SELECT session_id FROM file_operations WHERE id = ?))sql",
          id);
    }
  });
}

std::vector<FileOperation> list_session_operations(const Connection& db, std::string_view session_id) {
  // Sorted by rowid, the order of writing. The alias o is the one under which the other queries
  // name kOperationColumns, too.
  static const std::string sql =
      fmt::format("SELECT {} FROM file_operations o WHERE session_id = ? ORDER BY rowid", kOperationColumns);
  return db.all(sql, read_operation, session_id);
}

// Only rows written after this one and by other runs count. Without an identity the first half
// can't be true, as NULL equals nothing in SQL, and only the move of a folder around the file is
// found. If the operation's own row is gone, the answer is no.
bool was_moved_on(const Connection& db, const FileOperation& operation) {
  std::vector<std::string> around;
  for (const std::string_view folder : folder_ancestors(operation.target_path)) around.emplace_back(folder);
  return db.exists(
      R"sql(
        SELECT 1 FROM file_operations
        WHERE ((source_path = ? AND identity = ?) OR
               (source_path IN (SELECT value FROM json_each(?)) AND operation_type = 'folder_move'))
          AND session_id <> ? AND rowid > (SELECT rowid FROM file_operations WHERE id = ?))sql",
      operation.target_path, operation.identity, json::to_json_string(around), operation.session_id,
      operation.id);
}

std::vector<FoundOperation> find_file_moves_rows(const Connection& db, std::string_view text, int64_t limit) {
  // instr, because LIKE would take "%" and "_" in the text for wildcards.
  static const std::string sql =
      select_found(
          "instr(lower(o.file_name), lower(?1)) OR instr(lower(o.rename_to), lower(?1)) "
          "OR instr(lower(o.target_path), lower(?1))") +
      " LIMIT ?2";
  // An empty text is found in every name, so it gives the newest operations of all, up to the
  // limit. A missing rename_to is NULL and doesn't spoil the other two tests.
  return db.all(sql, read_found, text, limit);
}

std::vector<FoundOperation> find_operations_by_file_name(const Connection& db, std::string_view file_name) {
  // Takes whole names, and only those in file_name: a name that the file was given by the move is
  // not looked at.
  static const std::string sql = select_found("o.file_name = ?");
  return db.all(sql, read_found, file_name);
}

std::optional<LastMoveInto> operations_into_path(const Connection& db, std::string_view path) {
  // The plus before rowid keeps SQLite from walking the table backwards by rowid instead of using
  // an index on the paths.
  static const std::string sql = fmt::format(
      R"sql(
        SELECT source_path, created_at, file_size, file_hash FROM file_operations
        WHERE {} AND undone = 0 ORDER BY +rowid DESC LIMIT 1)sql",
      holds_path("target_path"));
  const auto read = [](const Row& row) {
    return LastMoveInto{.source_path = row.text(0),
                        .created_at = row.text(1),
                        .file_size = row.maybe_integer(2),
                        .file_hash = row.maybe_text(3)};
  };
  return db.first(sql, read, ledger_path(path));
}

std::vector<std::pair<int64_t, std::string>> set_aside_duplicate_fingerprints(const Connection& db) {
  // The conditions also leave out rows whose size or hash is NULL, so both columns can be read as
  // plain values. Rows marked undone are included.
  return db.all(
      R"sql(
        SELECT DISTINCT file_size, file_hash
        FROM file_operations
        WHERE operation_type = 'duplicate_move' AND file_size > 0 AND file_hash IS NOT NULL)sql",
      [](const Row& row) { return std::pair(row.integer(0), row.text(1)); });
}

}  // namespace quorva
