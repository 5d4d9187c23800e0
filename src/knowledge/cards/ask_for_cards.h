// Asks a model for cards. Small ones don't always end: they write our example, or the same cards, again and
// again until nothing is left to pay for. Such an answer is read no further.
#pragma once

#include "knowledge/cards/ask_model.h"
#include "llm/service.h"

namespace quorva {

AskModel asking_for_cards(LLMService& models);

}  // namespace quorva
