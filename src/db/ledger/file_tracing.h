// Follows one file back through the ledger of file_operations.h, for pages that show its past. A file also
// goes where a folder above it is moved, if that was one move of the whole folder.
#pragma once

#include <memory>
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
std::vector<HistoryStep> file_history_by_path(const Connection& db, std::string_view path);

// This path, and wherever files were moved from here and from there on, undone or not.
std::vector<std::string> places_since(const Connection& db, std::string_view path);

// A move that nobody has taken back.
struct StandingMove {
  int64_t row = 0;  // A later move has a greater one.
  std::string time = {};
  std::string from = {};
  std::string to = {};
  std::optional<int64_t> file_size = {};
  std::optional<std::string> file_hash = {};
  std::optional<std::string> identity = {};
  std::optional<std::string> rule_mark = {};       // See PendingFileOperation.
  std::shared_ptr<const std::string> prompt = {};  // Of its entry in History. May be empty.
};
// In any order, those of the files with these identities.
std::vector<StandingMove> standing_moves(const Connection& db, const std::vector<std::string>& identities);
// All of the files that have ever been moved to these paths.
std::vector<StandingMove> standing_moves_to(const Connection& db, const std::vector<std::string>& paths);
// All that began at one of these paths with any extension: "/in/IMG_5" stands for "/in/IMG_5.jpg", too.
std::vector<StandingMove> standing_moves_from(const Connection& db, const std::vector<std::string>& stems);
std::vector<StandingMove> standing_moves_without_identity(const Connection& db);
// When it was last looked at what an undo of this run would do.
std::optional<std::string> last_check_of_run(const Connection& db, std::string_view session_id);
bool has_run_with_prompt(const Connection& db, std::string_view begin);  // Of which some prompt begins so.

}  // namespace quorva
