// A model chooses among the tags that were suggested for files. It can add none of its own.
#pragma once

#include <vector>

#include "knowledge/cards/ask_model.h"
#include "knowledge/tags/tag_suggestions.h"

namespace quorva {

// When the model fails or chooses nothing, the suggestions stay as they are.
void refine_tag_suggestions(std::vector<TagSuggestion>& files, const TagCorpus& corpus, const AskModel& ask,
                            const Run& run);

}  // namespace quorva
