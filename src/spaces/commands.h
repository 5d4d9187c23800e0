// Spaces: folders that are watched, so that new files are indexed and filed by themselves. Files move here
// while nobody looks, so in doubt a file stays.
//
//   list/       the Spaces, and the file that holds them
//   on_change/  whether a Space's rules run on a file, and who is told what they did
//   watching/   from the system's events to one file after another, and into the index
#pragma once

#include "bridge/command_table.h"

namespace quorva::spaces {

void add_commands(CommandTable& table);

}  // namespace quorva::spaces
