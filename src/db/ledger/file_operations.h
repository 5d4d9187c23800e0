// The ledger: one row for every file or folder that the program moved or renamed, each in a session of
// sort_sessions.h. Whatever is put back is found through it, so the row of a move that happened never goes
// and never changes, but for being marked undone. Where a file went after a row, and what happened to it
// before, is told by file_tracing.h.
//
// The kinds of operation are "move", "folder_move" (with all that lies in the folder), "consolidate",
// "duplicate_move" (set aside by the duplicate finder), "undo_move" and "revert_move" (put back).
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/phrase.h"
#include "db/engine/database.h"
#include "json/record.h"

namespace quorva {

struct PendingFileOperation {
  std::string id;
  std::string file_name;
  std::string source_path;
  std::string target_path;                    // Ends in the new name, if there is one.
  std::optional<std::string> rename_to = {};  // The new name alone.
  std::optional<int64_t> file_size = {};
  std::optional<std::string> file_hash = {};
  std::optional<std::string> identity = {};   // See history/ledger/identity.h.
  std::optional<std::string> rule_mark = {};  // Of the rule that moves it, see rules/run/own_output.h.
};

// Each row gets a time of its own, later than all before it.
void insert_file_operation(const Connection& db, std::string_view session_id, std::string_view kind,
                           const PendingFileOperation& operation);

// Rows are written before their files move. These two are for moves that have not happened: one that won't,
// and one that leads to another place than planned.
void take_back_file_operations(const Connection& db, const std::vector<std::string>& ids);
void redirect_file_operation(const Connection& db, std::string_view id, std::string_view target_path,
                             const std::optional<std::string>& rename_to);

// What undos have told of files, by their rows: why one stays, or that it is back under another name.
using Reasons = std::vector<std::pair<std::string, Sentence>>;
struct OperationKey {
  std::string id;
  std::string session;
  int64_t number = 0;  // Finds the row sooner. But that of a row that was taken back goes to the next one.
};
// The rows of files that came back. A run whose last one this is has been undone: answers those. What was
// told of them before is forgotten.
std::vector<std::string> settle_file_operations(const Connection& db, const std::vector<OperationKey>& rows,
                                                const Reasons& told = {});
void note_why_they_stay(const Connection& db, const Reasons& reasons);
Reasons why_they_stay(const Connection& db, std::string_view session_id);
// The person has taken such files back to their sorted places. Then their runs can be undone again.
void let_file_operations_stand(const Connection& db, const std::vector<std::string>& ids);

struct FileOperation {
  std::string id;
  std::string session_id;
  std::string file_name;
  std::string source_path;
  std::string target_path;
  std::optional<std::string> rename_to;
  std::string operation_type;
  std::string created_at;
  bool undone = false;
  std::optional<int64_t> file_size;  // This and what follows are for the undo: pages don't get them.
  std::optional<std::string> file_hash;
  std::optional<std::string> identity;
  int64_t number = 0;
  OperationKey key() const { return {id, session_id, number}; }
  static const json::Record record;
};
std::vector<FileOperation> list_session_operations(const Connection& db,
                                                   std::string_view session_id);  // Oldest first.
// Another run has taken that very file on from there, or a folder around it.
bool was_moved_on(const Connection& db, const FileOperation& operation);

struct FoundOperation {
  FileOperation operation;
  std::string folder_path;  // Of the session, like its prompt.
  std::optional<std::string> prompt;
  static const json::Record record;
};
// Both newest first. The search looks for the text in old
// names, new names and target paths; a negative limit is none.
std::vector<FoundOperation> find_file_moves_rows(const Connection& db, std::string_view text, int64_t limit);
std::vector<FoundOperation> find_operations_by_file_name(const Connection& db, std::string_view file_name);

// The newest operation into a path that is not undone, if there is one.
struct LastMoveInto {
  std::string source_path;
  std::string created_at;
  std::optional<int64_t> file_size;
  std::optional<std::string> file_hash;
};
std::optional<LastMoveInto> operations_into_path(const Connection& db, std::string_view path);
// Size and hash of every copy that was ever set aside.
std::vector<std::pair<int64_t, std::string>> set_aside_duplicate_fingerprints(const Connection& db);

}  // namespace quorva
