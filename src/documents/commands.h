// What pages ask about single files and about the files of a folder.
#pragma once

#include "bridge/command_table.h"

namespace quorva {

void add_document_commands(CommandTable& table);

}  // namespace quorva
