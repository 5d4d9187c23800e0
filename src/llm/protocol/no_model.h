// The refusal of Quorva's service on a computer where no model server runs. Features that can do without a
// model tell it from other failures: asking again is of no use.
//
//   catch (const LLMError& error) { if (error.is(kNoModelAnswers)) ... }
#pragma once

#include <string_view>

#include "base/phrase.h"

namespace quorva {

inline constexpr Phrase kNoModelAnswers{
    "llm.no_model", "No language model answers on this computer. Choose a provider in Settings."};

// The sentence is all that the service sends, and its callers may put their own words in front of it.
inline bool says_no_model_answers(std::string_view error) {
  return error.find(kNoModelAnswers.text) != std::string_view::npos;
}

}  // namespace quorva
