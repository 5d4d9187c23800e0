// Keeping devices alike: a person's rules through their account, and hand edits of the knowledge graph
// through their team.
//
//   protocol/  the records that the program and the service exchange
//   line/      calls to the service, and noticing that it, the account or the team is another one
//   rules/     rule sync: the later `updated_at` wins, a deletion beats every edit
//   graph/     graph sync: a log of events for each team, by a hybrid logical clock; the team's search
#pragma once

#include "bridge/command_table.h"

namespace quorva::sync {

void add_commands(CommandTable& table);

}  // namespace quorva::sync
