// What pages ask about the content of files.
#pragma once

#include "bridge/command_table.h"

namespace quorva {

void add_knowledge_commands(CommandTable& table);

}  // namespace quorva
