// Finding files: by the first letters of a word, by words, or by a description in plain language.
//
//   index/   the search by words, which needs no model, and the health of its indexes
//   model/   questions to the model that a search can do without
//   query/   structured queries: made by the model, run against the index, answered with reasons
//   rank/    ranking by words and facets, also for files that other programs ask for
#pragma once

#include "bridge/command_table.h"

namespace quorva::search {

void add_commands(CommandTable& table);

}  // namespace quorva::search
