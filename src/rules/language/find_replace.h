// The text that a RENAME looks for in a name, a regular expression, and what it puts there. In the replace
// text "$1", "\1", "${1}", "$name" and "${name}" stand for what brackets caught, and "$$" for a dollar sign.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "rules/language/pattern_budget.h"
#include "rules/language/rule.h"

namespace quorva::rules {

struct FindReplace {
  RulePattern find;
  std::vector<std::variant<std::string, size_t>> replacement;  // Texts, and numbers of groups.

  // With every match replaced; nothing when there is none.
  std::optional<std::string> apply(std::string_view stem, PatternBudget& budget) const;
};

// Nothing when the action has no find text. Throws Error with what is wrong in it.
std::optional<FindReplace> parse_find_replace(const Action& action);

}  // namespace quorva::rules
