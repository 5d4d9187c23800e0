// The commands about Clio. They take the Integration, which tells what the room is for.
#pragma once

#include "bridge/command_table.h"

namespace quorva::clio {

void add_commands(CommandTable& table);

}  // namespace quorva::clio
