// What a Space's rules have made of the one file that they were given.
#pragma once

#include <optional>
#include <string>

#include "db/engine/database.h"
#include "rules/run/results.h"
#include "spaces/on_change/leftovers.h"

namespace quorva::spaces {

bool has_succeeded(const rules::RuleRunResult& result, std::string_view action_type);

// The first reason that says anything; empty when there is none.
Sentence first_failure(const rules::RulesRunResult& ran);

// Whether it was for a folder that is gone, perhaps with its drive.
bool is_target_away(const rules::RulesRunResult& ran);

// What the AI step gets: a file that no rule has moved or claimed, or one that was moved to a folder below
// the Space's own.
std::optional<Leftover> leftover_of(Database& db, const Space& space, const std::string& path,
                                    const rules::RulesRunResult& ran);

}  // namespace quorva::spaces
