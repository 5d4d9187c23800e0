// The field and the comparator of a condition in sentences for people: pages say them as the rule's editor
// does.
#pragma once

#include <string_view>
#include <vector>

#include "base/phrase.h"

namespace quorva::rules {

// Their text stays as it is written. What the editor does not offer is no phrase.
Sentence field_in_words(std::string_view written);
Sentence comparator_in_words(std::string_view written);

std::vector<Phrase> condition_phrases();

}  // namespace quorva::rules
