// What pages ask and hear about sorting a folder.
#pragma once

#include "bridge/command_table.h"

namespace quorva {

void add_sort_commands(CommandTable& table);

}  // namespace quorva
