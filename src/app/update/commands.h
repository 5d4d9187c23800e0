// Updates: looking for one, installing it, and starting anew.
#pragma once

#include <filesystem>
#include <functional>

#include "bridge/command_table.h"

namespace quorva::update {

void add_commands(CommandTable& table, const std::filesystem::path& program, std::function<void()> restart);

}  // namespace quorva::update
