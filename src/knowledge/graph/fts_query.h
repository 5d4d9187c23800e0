// What a person typed, as an expression for the entities' full-text index (FTS5).
#pragma once

#include <string>
#include <string_view>

namespace quorva {

// Without the signs that FTS5 takes for operators, the words joined by single spaces. May be empty. AND, OR
// and NOT keep their meaning, and the engine still refuses a word with "-" or "," in it.
std::string fts_query_text(std::string_view text);

// The same words without any such meaning, each in quotes: the engine takes all of them.
std::string fts_plain_words(std::string_view text);

}  // namespace quorva
