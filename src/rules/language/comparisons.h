// The comparison of one condition, made ready once for all files of a run: its patterns compiled, its texts
// folded, its sizes and dates read. One that can't be made is an error: as "false" it would take every file
// under a NOT.
#pragma once

#include <functional>
#include <optional>

#include "documents/facts/file_metadata.h"
#include "rules/language/dates.h"
#include "rules/language/pattern_budget.h"
#include "rules/language/vocabulary.h"

namespace quorva::rules {

// Nothing when the file has no such value, or no date where one is asked for: then neither the comparison nor
// its opposite holds.
using Comparison = std::function<std::optional<bool>(const FileMetadata& file)>;

Comparator without_not(Comparator comparator);  // "equals" for "not_equals".

// Compares as if the comparator had no "not". The budget must outlive the comparison. Throws Error with a
// sentence for the person: no file can have the value, or the comparator doesn't fit the field.
Comparison make_comparison(Field field, Comparator comparator, const Condition& condition, LocalTime now,
                           PatternBudget& budget);

}  // namespace quorva::rules
