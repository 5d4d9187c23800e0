// File handoff: carrying a file into another program's Open dialog, and keeping book of what was sent.
#pragma once

#include "bridge/command_table.h"

namespace quorva::handoff {

void add_commands(CommandTable& table);

}  // namespace quorva::handoff
