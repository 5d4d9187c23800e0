#include "files/commands.h"

#include <utility>

#include "files/backup_restore.h"
#include "files/backups.h"
#include "files/folder_scan.h"
#include "files/running_operations.h"

namespace quorva {

void add_file_commands(CommandTable& table) {
  table.disk_task(
      "count_files_fast", {"path", "maxDepth", "excludePatterns", "includeHidden", "scanMode", "fileCap"},
      [](std::string folder, std::optional<uint32_t> max_depth,
         std::optional<std::vector<std::string>> exclude_patterns, std::optional<bool> include_hidden,
         std::optional<ScanMode> mode, std::optional<uint64_t> file_cap) {
        return count_files_fast(folder,
                                {max_depth, std::move(exclude_patterns), include_hidden, mode, file_cap});
      });

  table.task("list_backups", {}, [] { return list_backups(); });
  table.disk_task("restore_from_backup", {"db", "sessionId"}, [](Database& db, std::string session_id) {
    const auto restoring = begin_file_operation(db, FileOperationKind::kBackupRestore);
    return restore_from_backup(session_id);
  });
}

}  // namespace quorva
