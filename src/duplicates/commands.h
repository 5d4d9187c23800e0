// Finding files that hold the same, and setting the copies aside.
#pragma once

#include "bridge/command_table.h"

namespace quorva {

void add_duplicate_commands(CommandTable& table);

}  // namespace quorva
