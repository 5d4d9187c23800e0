// How a rule knows the files that it has made, so that no name grows and no folder nests from run to run.
// History tells: the entry of a run bears the rule's id, and what the rule did then. The rule judges each
// such file by the name and the folder that it had before the rule, and reckons from there.
#pragma once

#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "history/ledger/placed_by.h"
#include "rules/language/rule.h"
#include "rules/run/planned_disk.h"

namespace quorva::rules {

std::string history_prompt(const Rule& rule);  // "Rule: Invoices (<id>)"

// A file that the rule has renamed or moved. What a person has changed since counts as it is now.
struct OwnOutput {
  struct Part {               // Its name, or its folder.
    std::string before;       // This rule.
    bool is_own = false;      // What it is now, the rule has made.
    bool is_settled = false;  // Another rule has changed it since, or the two would never come to an end.
  };
  Part name;
  Part folder;
  bool name_is_unclear = false;     // What the rule had added can't be told from the rest, so the name stays.
  bool is_of_edited_rule = false;   // By now, the rule does something else.
  std::vector<StandingMove> moves;  // Of the file, back to the rule's last one.
};

// By path. Files that the rule hasn't touched have no entry. Throws DatabaseError: without History's answer
// the run could change a file a second time.
using OwnOutputs = std::unordered_map<std::string, OwnOutput>;
OwnOutputs own_outputs(Database& db, const Rule& rule, const std::vector<std::string>& files,
                       const PlannedDisk& disk);

// Whether the last thing that happened to the file is that some rule gave it this name where it lay.
bool was_only_renamed_by_rule(PlacedBy& past, const std::string& path);

}  // namespace quorva::rules
