// Puts the files of a backup back where they were. Nothing is replaced: where a file has changed since, the
// backup's copy is put beside it as "report (from backup).pdf".
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <string>
#include <vector>

#include "base/task.h"
#include "json/record.h"
#include "json/sentence.h"

namespace quorva {

struct BackupRestoreReport {
  std::vector<Sentence> errors;  // One for each file that isn't back.
  uint64_t files_identical = 0;  // They were as in the backup.
  uint64_t files_kept_alongside = 0;
  uint64_t files_restored = 0;  // With those alongside.
  bool was_stopped = false;     // Then files may be missing that no error names.
  std::string session_id;
  std::string status_message;  // For other programs. Pages say it by the numbers.
  static const json::Record record;
};

// Throws Error when there is no such backup or it can't be understood. A file that can't be put back doesn't
// keep the others from it. When the run is stopped, what is back stays. Nothing goes where the drive is away.
using IsDriveAway = std::function<bool(const std::filesystem::path& folder)>;
BackupRestoreReport restore_from_backup(const std::string& session_id, const Run& run = {},
                                        const IsDriveAway& is_away = {});

}  // namespace quorva
