// What pages may ask of History, and how they have runs put back.
#pragma once

#include "bridge/command_table.h"

namespace quorva {

void add_history_commands(CommandTable& table);

}  // namespace quorva
