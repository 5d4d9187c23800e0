#include "db/ledger/renamed_folders.h"

#include "json/record.h"

namespace quorva {

bool has_moved_folders(const Connection& db) {
  return db.exists("SELECT 1 FROM file_operations WHERE operation_type = 'folder_move' AND identity > ''");
}

std::optional<std::string> place_of_moved_folder(const Connection& db, std::string_view identity) {
  return db.first(
      R"sql(
        SELECT target_path FROM file_operations
        WHERE identity = ? ORDER BY created_at DESC, rowid DESC LIMIT 1)sql",
      [](const Row& row) { return row.text(0); }, identity);
}

void record_renamed_folders(const Connection& db, std::string_view session, RenamedFolders folders) {
  if (folders.empty()) return;
  const auto recorded = db.first(
      "SELECT renamed_folders FROM sort_sessions WHERE id = ?",
      [](const Row& row) { return row.maybe_text(0); }, session);
  if (recorded && *recorded) folders.merge(json::from_json<RenamedFolders>(**recorded));
  db.run("UPDATE sort_sessions SET renamed_folders = ?2 WHERE id = ?1", session,
         json::to_json_string(folders));
}

}  // namespace quorva
