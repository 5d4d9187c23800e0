// What pages ask about files on the disk and their backups.
#pragma once

#include "bridge/command_table.h"

namespace quorva {

void add_file_commands(CommandTable& table);

}  // namespace quorva
