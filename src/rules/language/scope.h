// The pattern that limits which files a rule looks at: a glob such as "*.{jpg,png}" for names, or, with a
// separator in it, "**/Invoices/*.pdf" for whole paths. Letter case doesn't count.
#pragma once

#include <optional>
#include <string_view>

#include "rules/language/pattern_budget.h"
#include "rules/language/rule.h"

namespace quorva::rules {

struct ScopeGlob {
  std::optional<RulePattern> pattern;  // Nothing when it doesn't compile: then no file is in scope.
  bool matches_whole_path = false;
};
std::optional<ScopeGlob> compile_scope_glob(const Rule& rule);  // Nothing when every file is in scope.

bool outside_rule_scope(const std::optional<ScopeGlob>& scope, std::string_view path, PatternBudget& budget);

}  // namespace quorva::rules
