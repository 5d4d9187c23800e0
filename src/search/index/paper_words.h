// What everyday papers and their matters are called in several languages, so that "the bill from the dentist"
// finds a "fattura" while it is typed, and without a model.
#pragma once

#include "search/index/query_words.h"

namespace quorva::search {

// The same words with their translations. A compound, such as "Stromrechnung", becomes two words, of which
// one may be any that a file has.
std::vector<SearchWord> with_other_languages(const std::vector<SearchWord>& words, const IsKnown& is_word);

void learn_other_languages();  // Which takes a tenth of a second, so that nobody who types waits for it.

}  // namespace quorva::search
