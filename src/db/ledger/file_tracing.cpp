#include "db/ledger/file_tracing.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/paths.h"
#include "db/ledger/ledger_rows.h"
#include "db/ledger/ledger_words.h"

namespace quorva {
namespace {

enum class Moved { kAnything, kWholeFolder };

HistoryStep read_step(const Row& row) {
  HistoryStep step;
  step.operation = read_operation(row);
  step.session = {.folder_path = row.text(kOperationColumnCount),
                  .prompt = row.maybe_text(kOperationColumnCount + 1),
                  .created_at = row.text(kOperationColumnCount + 2),
                  .session_type = row.text(kOperationColumnCount + 3)};
  step.file_size = step.operation.file_size;
  step.file_hash = step.operation.file_hash;
  return step;
}

// The last operation that led to exactly this path.
std::optional<HistoryStep> last_move(const Connection& db, std::string_view path, std::string_view before,
                                     Moved moved) {
  static const std::string sql = fmt::format(
      R"sql(
        SELECT {}, s.folder_path, s.prompt, s.created_at, s.session_type
        FROM file_operations o JOIN sort_sessions s ON s.id = o.session_id
        WHERE {} AND o.created_at < ?2 AND (?3 OR {})
        ORDER BY +o.created_at DESC LIMIT 1)sql",
      kOperationColumns, holds_path("o.target_path"), kIsWholeFolder);
  return db.first(sql, read_step, path, before, moved == Moved::kAnything);
}

// What last brought a file to its path. A folder's move is told as the file's own.
std::optional<HistoryStep> last_step(const Connection& db, const std::string& path, std::string_view before) {
  std::optional<HistoryStep> last = last_move(db, path, before, Moved::kAnything);
  for (std::string_view folder : folder_ancestors(path)) {
    std::optional<HistoryStep> carried = last_move(db, folder, before, Moved::kWholeFolder);
    if (!carried || (last && last->operation.created_at >= carried->operation.created_at)) continue;
    FileOperation& operation = carried->operation;
    carried->folder_source_path = operation.source_path;
    carried->folder_target_path = operation.target_path;
    operation.source_path += path.substr(folder.size());
    operation.target_path = path;
    operation.file_name = last_name(path).value_or(operation.file_name);
    last = std::move(carried);
  }
  return last;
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

std::vector<HistoryStep> file_history_by_path(const Connection& db, std::string_view path,
                                              std::string_view until) {
  std::vector<HistoryStep> steps;
  std::string current = ledger_path(path);
  std::string before(until);
  while (std::optional<HistoryStep> step = last_step(db, current, before)) {
    current = step->operation.source_path;
    before = step->operation.created_at;
    steps.push_back(std::move(*step));
  }
  std::ranges::reverse(steps);
  return steps;
}

}  // namespace quorva
