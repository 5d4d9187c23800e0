// What rules have made of each file, so that no name grows and no folder nests from run to run. With the
// last move of a file, History notes which rules have had it since, and where it was at the turn of each.
//
// So a rule judges a file as it was at its own turn. What it has made of it then stays, and so does what
// later rules made of that. Once the rule does something else, it begins anew at that place, and the rules
// after it have the file again.
#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "history/ledger/placed_by.h"
#include "rules/language/rule.h"

namespace quorva::rules {

class PlannedDisk;
struct RuleInput;

std::string history_prompt(std::span<const Rule> rules);  // "Rule: Invoices, Letters (<id> <id>)"
std::string stamp_of(Rule rule);                          // Of what it does, whatever its id.

// The turn of one rule.
struct RuleStep {
  std::string rule;                  // Its id.
  std::optional<std::string> stamp;  // Of what it did then. Empty once it shall have the file again.
  std::string before;  // Where the file lay. What a person has changed since counts as it is now.
  static const json::Record record;
};
using RuleSteps = std::vector<RuleStep>;  // In the order in which they had it.

// A file at the turn of a rule that is about to run.
struct RuleTurn {
  std::string before;        // By this path the rule judges it.
  std::string after;         // Where the rule has left it, or finds it. It may lie elsewhere by now.
  bool is_done = false;      // The rule has had it, and still does the same.
  bool was_content = false;  // The rule had run before the last of the others, and left the file alone.
  RuleSteps others = {};
  size_t later = 0;                            // Of those, the first that comes after this rule.
  std::optional<StandingMove> last_move = {};  // By a rule, unless it is only planned.

  std::string first_name() const;  // Before any rule.
  // What History shall note when the rule moves the file from here to there.
  RuleSteps steps_to(RuleStep own, const std::string& from, const std::string& to) const;
};

// By path. Files that no rule has moved have no entry. Throws DatabaseError: without History's answer the run
// could change a file a second time.
using RuleTurns = std::unordered_map<std::string, RuleTurn>;
RuleTurns turns_of(Database& db, const Rule& rule, const RuleInput& input, const PlannedDisk& disk);

bool was_made_by(const StandingMove& move, const std::string& rule_id);

// Whether the last thing that happened to the file is that some rule gave it this name where it lay.
bool was_only_renamed_by_rule(PlacedBy& past, const std::string& path);

}  // namespace quorva::rules
