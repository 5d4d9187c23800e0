/*
 * Turns a rule's glob into a regular expression and tests the paths of files against it. Two kinds
 * of nothing mean opposite things: no scope lets every file in, while a scope without a pattern
 * keeps every file out. Glob and path both go through comparison_text, so they must keep being
 * folded alike.
 */
#include "rules/language/scope.h"

#include "base/log.h"
#include "base/text.h"
#include "rules/language/folders.h"
#include "rules/language/values.h"

namespace quorva::rules {
namespace {

std::string glob_as_expression(std::string_view glob) {
  std::string expression = "(?is)^";
  bool in_braces = false;
  while (!glob.empty()) {
    const auto take = [&](std::string_view wildcard, std::string_view meaning) {
      if (!glob.starts_with(wildcard)) return false;
      glob.remove_prefix(wildcard.size());
      expression += meaning;
      return true;
    };
    if (take("{", "(?:")) {
      in_braces = true;
    } else if (in_braces && take("}", ")")) {
      in_braces = false;
    } else if (!(in_braces && take(",", "|")) && !take("**/", "(?:.*/)?") && !take("**", ".*") &&
               !take("*", "[^/]*") && !take("?", "[^/]")) {
      take(glob.substr(0, 1), escape_for_pattern(glob.front()));
    }
  }
  return expression + "$";
}

}  // namespace

std::optional<ScopeGlob> compile_scope_glob(const Rule& rule) {
  const std::string written(trim(rule.scope_glob_pattern.value_or("")));
  const std::string glob = replace_each(comparison_text(written, true), '\\', '/');
  // "*.*" counts as every file here, also one without a point in its name, which the expression
  // would refuse.
  if (glob.empty() || glob == "*" || glob == "**" || glob == "*.*" || glob == "**/*") return std::nullopt;
  try {
    return ScopeGlob{RulePattern{Pattern(glob_as_expression(glob)), written}, glob.find('/') != glob.npos};
  } catch (const Error&) {
    log_warn("A rule's file pattern does not compile, so it matches no file");
    return ScopeGlob{};
  }
}

bool outside_rule_scope(const std::optional<ScopeGlob>& scope, std::string_view path, PatternBudget& budget) {
  if (!scope) return false;
  const std::string text = comparison_text(scope->matches_whole_path ? path : name_of(path), true);
  return !scope->pattern || !budget.matches(*scope->pattern, text);
}

}  // namespace quorva::rules
