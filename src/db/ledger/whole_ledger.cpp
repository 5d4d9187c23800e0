/*
 * Reads all sessions and operations, and rewrites the paths and identities in them when a folder
 * has moved or has been copied. Paths stand in columns of both tables and also within the JSON
 * lists of sort_sessions, so a change has to reach each of these forms. The rewriting functions
 * run several statements without a transaction of their own; a caller that needs all or nothing
 * has to open one.
 */
#include "db/ledger/whole_ledger.h"

#include <fmt/format.h>

#include <ranges>
#include <set>

#include "db/ledger/ledger_rows.h"
#include "json/record.h"

namespace quorva {
namespace {

template <class Folders>
Folders read_folders(const std::optional<std::string>& json) {
  // A NULL column and unreadable text both give an empty container, so one damaged note does not
  // end the reading of all the others.
  if (!json) return {};
  try {
    return json::from_json<Folders>(*json);
  } catch (const json::ReadError&) {
    return {};
  }
}

}  // namespace

std::vector<std::pair<std::string, std::string>> list_sorted_folders(const Connection& db) {
  std::map<std::string, std::string> folders;
  std::set<std::string> moved;
  db.each("SELECT folder_path, renamed_folders FROM sort_sessions ORDER BY created_at", [&](const Row& row) {
    const std::string folder = row.maybe_text(0).value_or("");
    const auto known = read_folders<RenamedFolders>(row.maybe_text(1));
    const auto own = known.find(std::string(kSortedFolder));
    // The reference creates the entry, so a folder is listed even if no run noted its identity.
    // Rows come oldest first: notes of X, none and Y leave Y, since a run without a note does not
    // erase an earlier one.
    std::string& identity = folders[folder];
    if (own != known.end()) identity = own->second;
  });
  db.each("SELECT identity FROM file_operations WHERE operation_type = 'folder_move' AND identity > ''",
          [&](const Row& row) { moved.insert(row.text(0)); });
  for (auto& [_, identity] : folders) {
    // The folder stays in the list, but an identity that was itself moved as a whole folder no
    // longer speaks for this path.
    if (moved.contains(identity)) identity.clear();
  }
  return {folders.begin(), folders.end()};
}

std::vector<LedgerSession> list_ledger_sessions(const Connection& db) {
  // Columns are read by their position in the SELECT, so a change there has to be made in the
  // numbers below as well. The rows come in no fixed order.
  return db.all(
      R"sql(
        SELECT id, parent_session_id, created_folders, removed_folders, renamed_folders, created_at,
          folder_path, undone_at
        FROM sort_sessions)sql",
      [](const Row& row) {
        return LedgerSession{.id = row.text(0),
                             .created_at = row.text(5),
                             .undone_at = row.maybe_text(7).value_or(""),
                             .folder = row.maybe_text(6).value_or(""),
                             .parent_id = row.maybe_text(1).value_or(""),
                             .created_folders = read_folders<std::vector<std::string>>(row.maybe_text(2)),
                             .removed_folders = read_folders<FolderRights>(row.maybe_text(3)),
                             .renamed_folders = read_folders<RenamedFolders>(row.maybe_text(4))};
      });
}

void set_identity(const Connection& db, std::string_view operation, std::string_view identity) {
  db.run("UPDATE file_operations SET identity = ?2 WHERE id = ?1", operation, identity);
}

// Both paths must come without a slash at the end. Going from "/p/A" to "/p/B" turns "/p/A/x" into
// "/p/B/x" and leaves "/p/AB" alone, which lies outside the range from "/p/A/" to "/p/A0".
void follow_folder_in_ledger(const Connection& db, const std::string& from, const std::string& to) {
  const auto follow_in = [&](const char* table, const char* column) {  // From "/" to "0", the next sign.
    db.run(fmt::format("UPDATE {0} SET {1} = ?2 || substr({1}, length(?1) + 1) "
                       "WHERE {1} = ?1 OR ({1} > ?1 || '/' AND {1} < ?1 || '0')",
                       table, column),
           from, to);
  };
  follow_in("file_operations", "source_path");
  follow_in("file_operations", "target_path");
  follow_in("sort_sessions", "folder_path");
  // Lists of folders, in JSON: each begins behind a quote, and ends there or goes on.
  const auto beginning = [](const std::string& folder) {
    // Written as JSON, the folder has the same escapes as the stored lists. Only the closing quote
    // is dropped; the opening one keeps "/p/A" from being found in the middle of "/x/p/A".
    const std::string text = json::to_json_string(folder);
    return text.substr(0, text.size() - 1);
  };
  for (const char* column : {"created_folders", "removed_folders", "renamed_folders"}) {
    // The inner replace takes the paths below the folder, the outer one the folder itself. A plain
    // replace of the beginning would also change "/p/AB".
    db.run(fmt::format("UPDATE sort_sessions SET {0} = replace(replace({0}, ?1 || '/', ?2 || '/'), ?1 || "
                       "'\"', ?2 || '\"') "
                       "WHERE instr({0}, ?1)",
                       column),
           beginning(from), beginning(to));
  }
}

void follow_copy_in_ledger(const Connection& db, const std::string& folder, const std::string& copy) {
  db.run("UPDATE file_operations SET identity = ?2 WHERE identity = ?1", folder, copy);
  // The space put in front lets the first word match like any other, and substr takes it off
  // again: "X a" becomes " X a", " Y a" and then "Y a".
  db.run(  // A note may have several lines, and an identity begins a line or a word.
      R"sql(
        UPDATE sort_sessions SET renamed_folders =
          (SELECT json_group_object(key, substr(
             replace(replace(' ' || value, ' ' || ?1, ' ' || ?2), char(10) || ?1, char(10) || ?2), 2))
           FROM json_each(renamed_folders))
        WHERE instr(renamed_folders, ?1))sql",
      folder, copy);
}

// Notes on the folder and on all below it are dropped. Rows with NULL are left out because
// json_group_object would make "{}" of them, and delete_empty_undo_session tells the two apart.
void forget_sorted_folder(const Connection& db, std::string_view folder) {
  db.run(
      R"sql(
        UPDATE sort_sessions SET renamed_folders =
          (SELECT json_group_object(key, iif(key = '' AND folder_path = ?1, '', value))
           FROM json_each(renamed_folders)
           WHERE key <> ?1 AND NOT (key > ?1 || '/' AND key < ?1 || '0'))
        WHERE renamed_folders IS NOT NULL)sql",
      folder);
  // Only operations that ended below the folder lose their identity; one whose target is the
  // folder itself keeps it.
  db.run(
      "UPDATE file_operations SET identity = NULL WHERE target_path > ?1 || '/' AND target_path < ?1 || '0'",
      folder);
}

void each_operation(const Connection& db, const std::function<void(FileOperation)>& take) {
  static const std::string sql =
      fmt::format("SELECT {} FROM file_operations o ORDER BY rowid", kOperationColumns);
  db.each(sql, [&](const Row& row) { take(read_operation(row)); });
}

}  // namespace quorva
