// What pages ask about language models.
#pragma once

#include "bridge/command_table.h"

namespace quorva {

void add_model_commands(CommandTable& table);

}  // namespace quorva
