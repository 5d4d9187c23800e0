// The comparison of one condition, made ready once for all files of a run: its pattern compiled, its value
// folded, its size or date read. One that can't be made is an error: as "false" it would take every file
// under a NOT.
#pragma once

#include <functional>
#include <optional>
#include <string_view>

#include "rules/language/dates.h"
#include "rules/language/pattern_budget.h"
#include "rules/language/vocabulary.h"

namespace quorva::rules {

// Takes a file's value as rule_field_value gives it. Nothing when that should be a date and is none: then
// neither the comparison nor its opposite holds.
using Comparison = std::function<std::optional<bool>(std::string_view value)>;

Comparator without_not(Comparator comparator);  // "equals" for "not_equals".

// Compares as if the comparator had no "not"; empty for "exists". The budget must outlive the comparison.
// Throws Error with a sentence for the person: the value can't be read, or the comparator doesn't fit the
// field.
Comparison make_comparison(const Field& field, Comparator comparator, const Condition& condition,
                           LocalTime now, PatternBudget& budget);

}  // namespace quorva::rules
