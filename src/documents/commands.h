// What pages ask about single files, about the files of a folder and about text recognition.
#pragma once

#include "bridge/command_table.h"

namespace quorva {

void add_document_commands(CommandTable& table);

}  // namespace quorva
