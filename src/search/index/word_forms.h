// Other forms of a word, such as "invoice" for "invoices": of the words that the index holds, those that
// begin like it and have the same stem in English, German, French or Spanish. So the index itself needs no
// stems. Months are also found by their short names.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "db/engine/database.h"

namespace quorva::search {

enum class WordsOf { kNames, kTexts };

// `word` as cut_query() gives it. Answers none that begins with the whole of it.
std::vector<std::string> forms_of(const Connection& db, WordsOf where, const std::string& word);

// The shortest of its stems, for a word that is a part of another: "rechnung" for "rechnungen".
std::string stem_of(const std::string& word);

}  // namespace quorva::search
