// Follows one file back through the ledger of file_operations.h, for pages that show its past. A file also
// goes where a folder above it is moved, if that was one move of the whole folder.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "db/ledger/file_operations.h"

namespace quorva {

struct HistoryStep {
  struct Session {
    std::string folder_path;
    std::optional<std::string> prompt;
    std::string created_at;
    std::string session_type;
    static const json::Record record;
  };
  FileOperation operation;  // Its paths and name are those of the file, also when a folder was moved.
  std::optional<int64_t> file_size;
  std::optional<std::string> file_hash;
  Session session;
  std::optional<std::string> folder_source_path;  // Only when a folder was moved.
  std::optional<std::string> folder_target_path;
  static const json::Record record;
};
// What had brought the file to this path until then, undone or not, oldest first.
std::vector<HistoryStep> file_history_by_path(const Connection& db, std::string_view path,
                                              std::string_view until = "9999-12-31T23:59:59Z");

}  // namespace quorva
