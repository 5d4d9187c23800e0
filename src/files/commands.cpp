/*
 * Puts the questions that pages may ask about folders, files and backups into the command table,
 * each with its name, the names of its arguments and the function that answers it. The argument
 * names match the parameters of the function by position, so both lists have to change together.
 * The lambdas do little themselves: they fill in defaults, set limits and pass on what they got;
 * only the restore does more.
 */
#include "files/commands.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "files/backup/backup_phrases.h"
#include "files/backup/backup_restore.h"
#include "files/backup/backups.h"
#include "files/move/companions.h"
#include "files/move/move.h"
#include "files/move/running_operations.h"
#include "files/paths/drives.h"
#include "files/paths/protected_folders.h"
#include "files/paths/skip_rules.h"
#include "files/read/cloud_storage.h"
#include "files/read/folder_browsing.h"
#include "files/read/folder_glance.h"
#include "files/read/folder_scan.h"
#include "files/read/onboarding_folders.h"

namespace quorva {

void add_file_commands(CommandTable& table) {
  table.phrases(running_phrases());
  table.phrases({std::begin(kBackupPhrases), std::end(kBackupPhrases)});
  table.phrases({kWholeDisk, kHomeFolder, kHoldsHomesOrDisks, kSystemFolder, kSystemFolderOnVolume,
                 kAppDataFolder, kPackageFolder, kInPackage});
  table.phrases(
      {kFolderGone, kIsNoFolder, kPathGone, kFolderRefused, kFolderUnresolved, kNoFreeName, kDriveAway});
  table.disk_task(
      "count_files_fast", {"path", "maxDepth", "excludePatterns", "includeHidden", "scanMode", "fileCap"},
      [](std::string folder, std::optional<uint32_t> max_depth,
         std::optional<std::vector<std::string>> exclude_patterns, std::optional<bool> include_hidden,
         std::optional<ScanMode> mode, std::optional<uint64_t> file_cap) {
        // What the page left out goes on as left out, so no default is chosen here. The order in
        // the braces has to follow the options that they fill.
        return count_files_fast(folder,
                                {max_depth, std::move(exclude_patterns), include_hidden, mode, file_cap});
      });

  table.quick("browse_directory", {"db", "path", "showHidden"},
              [](Database& db, std::string folder, std::optional<bool> show_hidden) {
                return browse_directory(db, folder, show_hidden.value_or(false));
              });
  table.quick("list_folder_tree", {"path", "maxDepth", "maxEntries"},
              [](std::string folder, std::optional<uint32_t> max_depth, std::optional<uint64_t> max_entries) {
                // The answer is bounded whatever a page asks for: a depth of 0 becomes 1, one of
                // 20 becomes 8, and none at all means 4. Of the entries, 5000 become 2000.
                return list_folder_tree(folder, std::clamp<uint32_t>(max_depth.value_or(4), 1, 8),
                                        std::clamp<uint64_t>(max_entries.value_or(300), 1, 2000));
              });
  table.quick("list_top_level_subdirs", {"path", "showHidden"},
              [](std::string folder, std::optional<bool> show_hidden) {
                return list_top_level_subdirs(folder, show_hidden.value_or(false));
              });
  table.disk_task("check_cloud_storage", {"path"},
                  [](std::string path) { return check_cloud_storage(path); });
  table.disk_task("suggest_onboarding_folders", {}, suggest_onboarding_folders);
  table.disk_task("scan_directory_fast", {"path", "maxFiles"},
                  [](std::string folder, std::optional<uint64_t> max_files) {
                    // Only a missing number becomes 1000; one that is given goes on without a
                    // limit, zero too.
                    return scan_directory_fast(folder, max_files.value_or(1000));
                  });
  table.disk_task("find_by_name", {"path", "words", "maxFiles"},
                  [](std::string folder, std::string words, uint64_t max_files) {
                    return find_by_name(folder, words, max_files);
                  });
  table.disk_task("find_companions", {"moves"},
                  [](std::vector<MeantMove> moves) { return find_companions(moves); });
  table.disk_task(
      "list_known_finder_tags", {"folderPath", "maxDepth", "includeHidden"},
      [](std::string folder, std::optional<uint32_t> max_depth, std::optional<bool> include_hidden) {
        return list_known_finder_tags(folder, max_depth.value_or(8), include_hidden.value_or(false));
      });

  table.task("list_backups", {}, [] { return list_backups(); });
  table.disk_task("restore_from_backup", {"db", "sessionId", "taskId?"},
                  [](Database& db, std::string session_id, Run run) {
                    // Has a name so that it lives until the lambda returns; a temporary would be
                    // gone before the restore begins.
                    const auto restoring = begin_file_operation(db, FileOperationKind::kBackupRestore);
                    // The restore is handed the question about drives as a function, and so gets
                    // no database.
                    BackupRestoreReport report = restore_from_backup(
                        session_id, run, [&](const auto& folder) { return is_drive_away(db, folder); });
                    // Asked after the restore, so that a stop during it is told along with what
                    // was done until then.
                    report.was_stopped = run.stopped();
                    return report;
                  });
}

}  // namespace quorva
