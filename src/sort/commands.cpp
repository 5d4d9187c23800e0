#include "sort/commands.h"

#include "sort/backup_preflight.h"
#include "sort/progress.h"

namespace quorva {

void add_sort_commands(CommandTable& table) {
  table.event(kSortProgress);
  table.disk_task("preflight_sort_backup", {"db", "plan", "basePath"},
                  [](Database& db, std::vector<SortingPlan> plan, std::string folder) {
                    return preflight_sort_backup(db, plan, folder);
                  });
}

}  // namespace quorva
