// The refusal of Quorva's service on a computer where no model server runs. Features that can do without a
// model tell it from other failures: asking again is of no use.
//
//   catch (const LLMError& error) { if (error.is(kNoModelAnswers)) ... }
#pragma once

#include "base/phrase.h"

namespace quorva {

inline constexpr Phrase kNoModelAnswers{
    "llm.no_model", "No language model answers. Choose a provider in Settings.",
    Fixed("No language model answers on this computer. Choose a provider in Settings.")};

}  // namespace quorva
