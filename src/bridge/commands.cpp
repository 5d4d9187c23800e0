/*
 * Registers one urgent command that stops a task; when a page gives no reason, the task gets
 * "unknown".
 */
#include "bridge/commands.h"

#include <optional>

namespace quorva {

void add_task_commands(CommandTable& table) {
  table.urgent("cancel_sort_task", {"tasks", "taskId", "reason"},
               [](TaskList& tasks, std::string task_id, std::optional<std::string> reason) {
                 tasks.stop(task_id, reason.value_or("unknown"));
               });
}

}  // namespace quorva
