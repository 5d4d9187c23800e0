// Copies files before a run moves them. The backup belongs to the run's entry in History. When the run goes
// on later, its backup grows: a file that was moved already is kept under the place where it lay first.
//
//   const PresortBackup backup = backup_with_history(db, session_id, folder, files, limit, run, tell);
//
// It is there as a whole or not at all: a failure, a stop and the death of the program leave what was there
// before.
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <system_error>
#include <utility>
#include <vector>

#include "base/error.h"
#include "base/task.h"
#include "db/engine/database.h"

namespace quorva {

struct PresortBackup {
  enum class State { kCreated, kSkippedTooLarge, kNothingBackedUp };
  State state = State::kNothingBackedUp;
  std::filesystem::path folder = {};  // Of a created one.
  bool is_new = false;                // It didn't grow, but was made by this run.
  uint64_t total_bytes = 0;           // Of one that is too large.
};

// Then nothing may move. The text is for people; `cause` tells what the system said, if it was the system.
class BackupError : public Error {
 public:
  explicit BackupError(const Phrase& phrase, Sentence::Facts facts, std::error_code cause = {})
      : Error(phrase, std::move(facts)), cause(cause) {}
  const std::error_code cause;
};

struct BackupProgress {
  uint64_t files_processed = 0;
  uint64_t total_files = 0;
  uint64_t bytes_processed = 0;
  uint64_t total_bytes = 0;
};
using BackupProgressSink = std::function<void(const BackupProgress&)>;

struct BackupSource {
  std::string current_path;
  std::string original_path;  // Before the run moved anything.
};

// Files that stay without a copy because nobody can read them, with what the system says.
using UnreadableFiles = std::map<std::filesystem::path, std::error_code>;

// Nothing for what is left out: folders, links, and files whose content lies with a cloud service.
std::optional<uint64_t> size_in_backup(const std::filesystem::path& file);

// `folder` is the one that is sorted. Without a limit every size will do. A file that can't be read ends the
// whole backup, unless somebody wants to know of it.
PresortBackup create_presort_backup(const std::string& session_id, const std::filesystem::path& folder,
                                    const std::vector<BackupSource>& sources, std::optional<uint64_t> limit,
                                    const Run& run = {}, const BackupProgressSink& tell = {},
                                    UnreadableFiles* unreadable = nullptr);

// Finds out by itself what earlier moves of this entry have already put elsewhere.
PresortBackup backup_with_history(Database& db, const std::string& session_id,
                                  const std::filesystem::path& folder,
                                  const std::vector<std::filesystem::path>& files,
                                  std::optional<uint64_t> limit, const Run& run = {},
                                  const BackupProgressSink& tell = {}, UnreadableFiles* unreadable = nullptr);

// For a run that moved nothing in the end. A backup that was there before stays.
void drop_new_backup(const PresortBackup& backup);

}  // namespace quorva
