// The command that stops running work by its task id.
#pragma once

#include "bridge/command_table.h"

namespace quorva {

void add_task_commands(CommandTable& table);

}  // namespace quorva
