// What a rule has done to files before, as History tells it, so that no name grows and no folder nests from
// run to run. That stays, unless the file was edited, or a person or an earlier rule of the same run has
// brought it elsewhere since. An edited rule begins anew at what it had found, but goes on from a name or a
// folder that others have changed.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <unordered_map>

#include "history/ledger/placed_by.h"
#include "rules/language/rule.h"

namespace quorva::rules {

class PlannedDisk;
struct RuleInput;

std::string history_prompt(std::span<const Rule> rules);  // "Rule: Invoices, Letters (<id> <id>)"

// By which History knows the moves of a rule: a stamp of what it does, and its id.
std::string mark_of(Rule rule);
bool was_made_by(const StandingMove& move, std::string_view rule_id);

struct OwnOutput {
  bool is_done;        // The rule still does the same.
  bool was_moved_on;   // By another one, into a folder that stays.
  std::string before;  // By this path the rule judges the file.
  StandingMove move;   // By the rule, the last one.
};
// By path. Throws DatabaseError: without History's answer the run could change a file a second time.
using OwnOutputs = std::unordered_map<std::string, OwnOutput>;
OwnOutputs own_outputs(Database& db, const Rule& rule, const RuleInput& input, const PlannedDisk& disk);

// Whether the last thing that happened to the file is that some rule gave it this name where it lay.
bool was_only_renamed_by_rule(PlacedBy& past, const std::string& path);

}  // namespace quorva::rules
