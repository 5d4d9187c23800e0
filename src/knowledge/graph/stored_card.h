// The card of a file, as the graph keeps it.
#pragma once

#include <string_view>

#include "db/engine/database.h"
#include "knowledge/cards/card.h"

namespace quorva {

// Its entities and relationships by the names that they have now. Throws DatabaseError.
ExtractionCard stored_card(const Connection& db, std::string_view path);

}  // namespace quorva
