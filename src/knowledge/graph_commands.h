// What pages ask about people and topics, and how they correct them.
#pragma once

#include "bridge/command_table.h"

namespace quorva {

void add_graph_commands(CommandTable& table);

}  // namespace quorva
