// Trees of folders by type and date, among which a person can choose without a language model.
#pragma once

#include <cstddef>
#include <vector>

#include "sort/plan/taxonomy.h"
#include "sort/planners/planner.h"

namespace quorva::without_model {

// Only trees that have room for the files, at most so many. None when the wish says already how to sort, or
// asks for more than that. Files need their folder, see add_relative_dirs().
std::vector<TaxonomyOption> design_trees(const SortToPlan& sort, size_t most);

}  // namespace quorva::without_model
