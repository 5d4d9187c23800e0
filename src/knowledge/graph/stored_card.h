// The card of a file, as the graph keeps it.
#pragma once

#include <string_view>

#include "db/engine/database.h"
#include "knowledge/cards/card.h"

namespace quorva {

// Its entities and relationships by their names, without properties: write_card_to_graph() finds those again.
// Throws DatabaseError.
ExtractionCard stored_card(const Connection& db, std::string_view path);

}  // namespace quorva
