// "cancel_sort_task" stops any running work by its task id, not only a sort.
#pragma once

#include "bridge/command_table.h"

namespace quorva {

void add_task_commands(CommandTable& table);

}  // namespace quorva
