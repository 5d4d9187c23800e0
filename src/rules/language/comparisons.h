// The comparison of one condition, made ready once for all files of a run: its pattern compiled, its value
// folded, its size or date read. A value that can't be read makes a test that nothing passes.
#pragma once

#include <functional>
#include <optional>
#include <string_view>

#include "rules/language/dates.h"
#include "rules/language/pattern_budget.h"
#include "rules/language/vocabulary.h"

namespace quorva::rules {

// Takes a file's value as rule_field_value gives it. Nothing when that is no date, or when the comparator
// means nothing for the field: then neither the comparison nor its opposite holds.
using Comparison = std::function<std::optional<bool>(std::string_view value)>;

// `comparator` is none of those that begin with "not". The budget must outlive the comparison. Throws Error
// for a pattern that does not compile.
Comparison make_comparison(const Field& field, Comparator comparator, const Condition& condition,
                           LocalTime now, PatternBudget& budget);

}  // namespace quorva::rules
