// Plans a sort by type and date, for a computer on which no language model answers. It never guesses what a
// file is about. The same files get the same places in whatever order they come, and what it has filed once
// stays there.
#pragma once

#include "sort/plan/plan.h"
#include "sort/planners/planner.h"

namespace quorva::without_model {

// Each file has a row or stays, with its path. Throws kNoModelAnswers for a wish that only a model
// understands.
PreviewRunState plan_without_model(const SortToPlan& sort);

bool needs_no_model(const SortToPlan& sort);

// It asks for types or dates and nothing else, so no model could plan it better.
bool needs_facts_alone(const SortToPlan& sort);

// The person has left it to the program how to sort.
bool asks_for_nothing(const SortToPlan& sort);

}  // namespace quorva::without_model
