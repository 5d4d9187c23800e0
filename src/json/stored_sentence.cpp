/*
 * Turns a sentence's phrase into JSON text and back; no stored phrase leaves the sentence as
 * constructed, and unparsable text counts as null.
 */
#include "json/stored_sentence.h"

#include <utility>

#include "json/sentence.h"
#include "json/value.h"

namespace quorva::json {

std::string stored_phrase(const Sentence& sentence) {
  return to_json_string(phrase_value(sentence));
}

Sentence stored_sentence(std::string text, const std::optional<std::string>& phrase) {
  Sentence sentence(std::move(text));
  if (phrase) read_phrase(sentence, parse_if_json(*phrase).value_or(nullptr));
  return sentence;
}

}  // namespace quorva::json
