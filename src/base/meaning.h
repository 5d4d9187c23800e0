// For sentences whose English text is fixed, or tells only a programmer something: logs and other programs
// get that text, and people the phrase.
//
//   throw Error(meaning(kDamagedDocument, "the archive holds no workbook"));
#pragma once

#include <string>
#include <utility>

#include "base/phrase.h"

namespace quorva {

inline Sentence meaning(Sentence phrase, std::string text) {
  phrase.text = std::move(text);
  return phrase;
}

}  // namespace quorva
