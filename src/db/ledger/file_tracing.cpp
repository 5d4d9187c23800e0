/*
 * Follows files through the ledger without changing it. For a history, file_history_by_path goes
 * backwards: last_step finds what brought the file to a path, and that step's source and time are
 * where the next search begins. places_since goes forwards from a path instead. The standing_moves
 * functions each hand a condition to standing_moves_where, which leaves out undone rows and the
 * runs that put files back.
 */
#include "db/ledger/file_tracing.h"

#include <fmt/format.h>

#include <algorithm>
#include <unordered_map>

#include "base/paths.h"
#include "db/ledger/ledger_rows.h"
#include "db/ledger/ledger_words.h"

namespace quorva {
namespace {

// Whether last_move takes every row or only those that fulfil kIsWholeFolder.
enum class Moved { kAnything, kWholeFolder };

HistoryStep read_step(const Row& row) {
  HistoryStep step;
  step.operation = read_operation(row);
  step.session = {.folder_path = row.text(kOperationColumnCount),
                  .prompt = row.maybe_text(kOperationColumnCount + 1),
                  .created_at = row.text(kOperationColumnCount + 2),
                  .session_type = row.text(kOperationColumnCount + 3)};
  // Repeated beside the operation because FileOperation::record doesn't write size and hash, while
  // a history shows them.
  step.file_size = step.operation.file_size;
  step.file_hash = step.operation.file_hash;
  return step;
}

// The last operation of which this is true. `condition` asks for `those`, as ?1.
std::optional<HistoryStep> last_move(const Connection& db, std::string_view condition, std::string_view those,
                                     std::string_view before, Moved moved = Moved::kAnything) {
  // Times are compared as text, and strictly, so a step never finds itself again. When ?3 is true,
  // the test for whole folders is switched off. The plus leaves the choice of index to the
  // condition.
  const std::string sql = fmt::format(
      R"sql(
        SELECT {}, s.folder_path, s.prompt, s.created_at, s.session_type
        FROM file_operations o JOIN sort_sessions s ON s.id = o.session_id
        WHERE {} AND o.created_at < ?2 AND (?3 OR {})
        ORDER BY +o.created_at DESC LIMIT 1)sql",
      kOperationColumns, condition, kIsWholeFolder);
  return db.first(sql, read_step, those, before, moved == Moved::kAnything);
}

// What last brought a file to its path. A folder's move is told as the file's own. Where a person has renamed
// the folder since, or another one has its name, only the file's identity leads on.
std::optional<HistoryStep> last_step(const Connection& db, const std::string& path, std::string_view before,
                                     const std::optional<std::string>& identity) {
  static const std::string leads_there = holds_path("o.target_path");
  std::optional<HistoryStep> last;
  // The identity goes first, since it still finds the file where the path no longer leads. The
  // path is asked only if that gives nothing.
  if (identity) last = last_move(db, "o.identity = ?1", *identity, before);
  if (!last) last = last_move(db, leads_there, path, before);
  for (std::string_view folder : folder_ancestors(path)) {
    std::optional<HistoryStep> carried = last_move(db, leads_there, folder, before, Moved::kWholeFolder);
    // The latest move wins, be it the file's own or that of a folder around it at whatever depth.
    // At equal times the one found first stays.
    if (!carried || (last && last->operation.created_at >= carried->operation.created_at)) continue;
    FileOperation& operation = carried->operation;
    // Must be kept before the next lines turn the folder's paths into the file's.
    carried->folder_source_path = operation.source_path;
    carried->folder_target_path = operation.target_path;
    // Appends what lies below the folder: for "/new/f.txt" and a move of "/old" to "/new", "/old"
    // and "/f.txt" give "/old/f.txt", where the search goes on.
    operation.source_path += path.substr(folder.size());
    operation.target_path = path;
    operation.file_name = last_name(path).value_or(operation.file_name);
    last = std::move(carried);
  }
  return last;
}

// `condition` may ask for the texts in `those`.
std::vector<StandingMove> standing_moves_where(const Connection& db, std::string_view condition,
                                               const std::vector<std::string>& those) {
  // A run has many moves. To join its entry to each of them would take as long as all the rest.
  std::unordered_map<std::string, std::shared_ptr<const std::string>> prompts;
  // Asks once for each run and shares the text among its moves. A null pointer stands for a run of
  // kind 'undo' or 'revert', or one without an entry; a run that merely has no prompt gets an
  // empty text.
  const auto prompt_of = [&](const std::string& session) {
    const auto [prompt, is_new] = prompts.try_emplace(session);
    if (is_new) {
      const auto read = [](const Row& row) {
        return std::make_shared<const std::string>(row.maybe_text(0).value_or(""));
      };
      prompt->second = db.first(
                             "SELECT prompt FROM sort_sessions"
                             " WHERE id = ? AND session_type NOT IN ('undo', 'revert')",
                             read, session)
                           .value_or(nullptr);
    }
    return prompt->second;
  };
  const auto read = [&](const Row& row) {
    return StandingMove{row.integer(0),    row.text(1),          row.text(2),
                        row.text(3),       row.maybe_integer(4), row.maybe_text(5),
                        row.maybe_text(6), row.maybe_text(7),    prompt_of(row.text(8))};
  };
  // The brackets are needed because a condition may contain OR. Without them, undone rows would
  // come through its first part.
  const std::string sql = fmt::format(
      R"sql(
        SELECT o.rowid, o.created_at, o.source_path, o.target_path, o.file_size, o.file_hash, o.identity, o.rule_mark,
          o.session_id
        FROM file_operations o WHERE ({}) AND o.undone = 0)sql",
      condition);
  std::vector<StandingMove> moves = db.all(sql, read, json::to_json_string(those));
  // Removes the moves of the runs that prompt_of has refused. Those with an empty prompt stay.
  std::erase_if(moves, [](const StandingMove& move) { return !move.prompt; });
  return moves;
}

}  // namespace

const json::Record HistoryStep::Session::record{
    "HistoryStepSession",
    json::field("folderPath", &Session::folder_path),
    json::field("prompt", &Session::prompt),
    json::field("createdAt", &Session::created_at),
    json::word_field<kRunKinds>("sessionType", &Session::session_type),
};

const json::Record HistoryStep::record{
    "HistoryStep",
    json::flat(&HistoryStep::operation),
    json::field("fileSize", &HistoryStep::file_size),
    json::field("fileHash", &HistoryStep::file_hash),
    json::field("session", &HistoryStep::session),
    json::field("folderSourcePath", &HistoryStep::folder_source_path).omit_empty(),
    json::field("folderTargetPath", &HistoryStep::folder_target_path).omit_empty(),
};

std::vector<HistoryStep> file_history_by_path(const Connection& db, std::string_view path) {
  std::vector<HistoryStep> steps;
  std::string current = ledger_path(path);
  // Later than any time of a row, so that the first search leaves nothing out.
  std::string before = "9999-12-31T23:59:59Z";
  std::optional<std::string> identity;
  // With A to B and then B to C, asking for C finds the second move, then from B the first, then
  // nothing. The time gets earlier with each step, so the loop also ends for a file that went back
  // and forth.
  while (std::optional<HistoryStep> step = last_step(db, current, before, identity)) {
    current = step->operation.source_path;
    before = step->operation.created_at;
    // In a step carried by a folder, the identity is the folder's and would lead away from the
    // file.
    if (!step->folder_source_path && step->operation.identity) identity = step->operation.identity;
    steps.push_back(std::move(*step));
  }
  // Found newest first, answered oldest first.
  std::ranges::reverse(steps);
  return steps;
}

std::vector<std::string> places_since(const Connection& db, std::string_view path) {
  // UNION drops places already found, which ends the recursion when a file returned to an earlier
  // place; UNION ALL would go round forever. The given path is among the answers.
  return db.all(
      R"sql(
        WITH RECURSIVE places(path) AS (
          VALUES (?) UNION
          SELECT target_path FROM places JOIN file_operations ON source_path = places.path)
        SELECT path FROM places)sql",
      [](const Row& row) { return row.text(0); }, path);
}

std::vector<StandingMove> standing_moves(const Connection& db, const std::vector<std::string>& identities) {
  return standing_moves_where(db, "o.identity IN (SELECT value FROM json_each(?1))", identities);
}

std::vector<StandingMove> standing_moves_to(const Connection& db, const std::vector<std::string>& paths) {
  // The second part adds the other moves of the same files: if one went to A and on to B, asking
  // for A gives both. An undone row may still supply the identity, but is not answered itself.
  return standing_moves_where(db, R"sql(o.target_path IN (SELECT value FROM json_each(?1))
      OR o.identity IN (SELECT identity FROM file_operations
                        WHERE target_path IN (SELECT value FROM json_each(?1))))sql",
                              paths);
}

std::vector<StandingMove> standing_moves_from(const Connection& db, const std::vector<std::string>& stems) {
  // In ASCII "/" follows directly on ".", so the range holds just what starts with the stem and a
  // dot: "/a/photo" finds "/a/photo.jpg", but not "/a/photo2.jpg". CROSS JOIN makes SQLite go
  // through the stems first and look up the range for each.
  return standing_moves_where(db, R"sql(o.rowid IN (
      SELECT n.rowid FROM json_each(?1) CROSS JOIN file_operations n
      ON n.source_path >= value || '.' AND n.source_path < value || '/'))sql",
                              stems);
}

std::vector<StandingMove> standing_moves_without_identity(const Connection& db) {
  // The empty list arrives as '[]', so the second test is true. It gives ?1 a place in the query,
  // which standing_moves_where binds in any case.
  return standing_moves_where(db, "o.identity IS NULL AND ?1 = '[]'", {});
}

std::optional<std::string> last_check_of_run(const Connection& db, std::string_view session_id) {
  // A run without a check and an unknown run both answer nothing.
  return db.first(
      "SELECT last_preflight_at FROM sort_sessions WHERE id = ? AND last_preflight_at IS NOT NULL",
      [](const Row& row) { return row.text(0); }, session_id);
}

bool has_run_with_prompt(const Connection& db, std::string_view begin) {
  // Compares the beginning exactly, so "%" and "_" are plain characters here. An empty `begin`
  // fits every run whose prompt is not NULL.
  return db.exists("SELECT 1 FROM sort_sessions WHERE substr(prompt, 1, length(?1)) = ?1", begin);
}

}  // namespace quorva
