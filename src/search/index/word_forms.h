// Other forms of a word, such as "invoice" for "invoices": of the words that the index holds, those that
// begin like it and have the same stem in English, German, French or Spanish. So the index itself needs no
// stems. Months are also found by their short names, and dates however they are written.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/written_dates.h"
#include "db/engine/database.h"

namespace quorva::search {

enum class WordsOf { kNames, kTexts };

// `word` as cut_query() gives it. Answers none that begins with the whole of it.
std::vector<std::string> forms_of(const Connection& db, WordsOf where, const std::string& word);

// Words that only a slip of the finger tells from this one: a letter more, less, another or swapped, and not
// among the first two.
std::vector<std::string> nearly(const Connection& db, WordsOf where, const std::string& word);

// FTS5 expressions, any of which finds the date: as "15.07.2023", "2023-7-15", "July 15, 2023" and so on.
// Also what may mean another one, if wanted: for July 2023 "07/15/2023", but then "07.12.2023", too.
std::vector<std::string> forms_of(const WrittenDate& date, bool also_unsure);

// In simplified and in traditional letters: people have files of both kinds.
std::vector<std::string> in_other_chinese(const std::string& word);

// The shortest of its stems, for a word that is a part of another: "rechnung" for "rechnungen".
std::string stem_of(const std::string& word);

}  // namespace quorva::search
