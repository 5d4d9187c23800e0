// What pages ask the assistant.
#pragma once

#include "bridge/command_table.h"

namespace quorva {

void add_assistant_commands(CommandTable& table);

}  // namespace quorva
