// A Sentence in the database: its text in one column, and its phrase as JSON in one beside it, which is NULL
// in older rows.
#pragma once

#include <optional>
#include <string>

#include "base/phrase.h"

namespace quorva::json {

std::string stored_phrase(const Sentence& sentence);
Sentence stored_sentence(std::string text, const std::optional<std::string>& phrase);

}  // namespace quorva::json
