// What pages ask about the relay, and about which entities assistants may see.
#pragma once

#include "bridge/command_table.h"

namespace quorva::relay {

void add_commands(CommandTable& table);

}  // namespace quorva::relay
