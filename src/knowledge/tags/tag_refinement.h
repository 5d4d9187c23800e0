// A model chooses among the tags that were suggested for files. It can add none of its own.
#pragma once

#include <vector>

#include "knowledge/cards/ask_model.h"
#include "knowledge/tags/tag_suggestions.h"

namespace quorva {

// A file for which it chooses none is taken out. Where it gives no answer, the suggestions stay as they are.
void refine_tag_suggestions(std::vector<TagSuggestion>& files, const TagCorpus& corpus, const AskModel& ask,
                            const Run& run);

}  // namespace quorva
