// Long work for the first page to try: counts the files below the
// home folder. It goes when the real pages come.
#pragma once

#include "bridge/command_table.h"

namespace quorva {

void add_trial_commands(CommandTable& table);

}  // namespace quorva
