// Automations: rules that say which files, and where they go, what they are called and how they are tagged.
//
//   language/   what a rule says and what that means for one file; touches neither disk nor database
//   run/        stored rules, their previews and their runs
//   authoring/  rules that a model writes, and packs of other people's rules
#pragma once

#include "bridge/command_table.h"
#include "rules/run/automation_guard.h"

namespace quorva::rules {

void add_commands(CommandTable& table, AutomationGuards& guards);

}  // namespace quorva::rules
