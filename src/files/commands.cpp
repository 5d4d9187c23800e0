#include "files/commands.h"

#include "files/backup_restore.h"
#include "files/backups.h"
#include "files/running_operations.h"

namespace quorva {

void add_file_commands(CommandTable& table) {
  table.task("list_backups", {}, [] { return list_backups(); });
  table.disk_task("restore_from_backup", {"db", "sessionId"}, [](Database& db, std::string session_id) {
    const auto restoring = begin_file_operation(db, FileOperationKind::kBackupRestore);
    return restore_from_backup(session_id);
  });
}

}  // namespace quorva
