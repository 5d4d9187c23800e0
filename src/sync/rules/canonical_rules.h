// Rules that did not come through the editor may spell their words in any of the ways that the engine reads.
// Here they get the one spelling in which rules are stored.
#pragma once

#include <string>

#include "db/engine/database.h"
#include "json/value.h"

namespace quorva::sync {

struct RuleLogic {
  json::Value conditions;
  json::Value actions;
  bool operator==(const RuleLogic&) const = default;
};
// Both stay as they are when one cannot be read. Such a rule is stored, and counts as turned off.
RuleLogic canonical_logic(const RuleLogic& written);

// For the rules that earlier versions stored. It is no edit, so nothing is synced because of it. Never fails.
void canonicalize_stored_rules_once(Database& database);

}  // namespace quorva::sync
