// Files whose words are in the index, and which only lack their cards, because the program ended while the
// model was still busy with others.
#pragma once

#include <functional>
#include <string>

#include "bridge/events.h"
#include "knowledge/reading/ingestion.h"

namespace quorva {

// Asks the model once for the card of each of those below the folder, and shows on pages as the reading of a
// folder does. Answers whether none is left that it hasn't asked about: it ends early when `may_go_on` says
// so, when the model keeps failing, and when `run` is stopped, which cuts off the call. Never fails.
bool read_missing_cards(Ingestion& ingestion, const std::string& folder, const ReadingOrder& order,
                        const std::function<bool()>& may_go_on, Events& events, const Run& run);

}  // namespace quorva
