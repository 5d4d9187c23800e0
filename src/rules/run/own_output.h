// How a rule knows the files that it has made, so that no name grows and no folder nests from run to run.
// History tells: the entry of a run bears the rule's id, and a file is followed back through whatever has
// moved it since. A file that was put back by an undo, or edited, is a new one to the rule.
#pragma once

#include <string>

#include "documents/facts/file_metadata.h"
#include "history/ledger/placed_by.h"
#include "rules/language/rule.h"

namespace quorva::rules {

std::string history_prompt(const Rule& rule);  // "Rule: Invoices (<id>)"

// Throws DatabaseError: without History's answer the run could change a file a second time.
bool already_processed_by_rule(PlacedBy& past, const std::string& rule_id, const FileMetadata& file);

// Whether the rule has put a file just there, whatever was written to it since. Throws DatabaseError.
bool is_place_of_own_output(PlacedBy& past, const std::string& rule_id, const std::string& path);

// What the file was called before this rule, whatever was written to it since. An edited file is a new one to
// the rule, but its name is not: "note scanned" must not become "note scanned scanned". Once another rule has
// renamed it after this one, its name is settled, or the two would never come to an end.
struct NameBeforeRule {
  std::string name;
  bool is_settled = false;
};
NameBeforeRule name_before_rule(PlacedBy& past, const std::string& rule_id,
                                const std::string& path);  // Throws DatabaseError.

// Whether the last thing that happened to the file is that some rule gave it this name where it lay.
bool was_only_renamed_by_rule(PlacedBy& past, const std::string& path);

}  // namespace quorva::rules
