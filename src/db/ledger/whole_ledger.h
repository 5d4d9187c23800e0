// The whole ledger in the order in which files moved, for whoever follows files through all of it.
#pragma once

#include <cstddef>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "db/engine/database.h"
#include "db/ledger/file_operations.h"
#include "db/ledger/renamed_folders.h"
#include "db/ledger/sort_sessions.h"

namespace quorva {

struct LedgerSession {
  std::string id;
  std::string created_at;
  std::string undone_at;                     // Empty while any of its files is elsewhere.
  std::string folder;                        // In which it has worked.
  std::string parent_id;                     // Of an undo: the run that it puts back, if it is one.
  std::vector<std::string> created_folders;  // As they were called when they were made.
  FolderRights removed_folders;
  RenamedFolders renamed_folders;
};
// Those in which runs have worked. A run notes which folder that was, so the last identity counts.
std::vector<std::pair<std::string, std::string>> list_sorted_folders(const Connection& db);
std::vector<LedgerSession> list_ledger_sessions(const Connection& db);

// For a row that an earlier version has written.
void set_identity(const Connection& db, std::string_view operation, std::string_view identity);

// All that the ledger tells of the folder and what lies in it, as though it had always been at its new place.
void follow_folder_in_ledger(const Connection& db, const std::string& from, const std::string& to);
// All that the ledger tells of the folder with this identity, as though its copy had always been that folder.
void follow_copy_in_ledger(const Connection& db, const std::string& folder, const std::string& copy);
// For a run that has worked in a folder of which there is a copy now, as on another disk. What lies there is
// another file, too.
void forget_sorted_folder(const Connection& db, std::string_view folder);

void each_operation(const Connection& db, const std::function<void(FileOperation)>& take);

}  // namespace quorva
