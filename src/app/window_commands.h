// What pages ask of the window that shows them: the commands whose names begin with "plugin:".
#pragma once

#include "app/desktop.h"
#include "bridge/command_table.h"

namespace quorva {

void show_file_info(Desktop& desktop, std::string_view path);

void add_window_commands(CommandTable& table, Desktop& desktop);

}  // namespace quorva
