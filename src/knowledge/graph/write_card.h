// Puts a file's card into the graph, in place of what the graph knew from that file.
#pragma once

#include <string_view>

#include "db/engine/database.h"
#include "knowledge/cards/card.h"
#include "knowledge/graph/edit_stamp.h"

namespace quorva {

// Entities are found by their names or made; those that only this file mentioned, and no longer does, go.
// What a person edited is not changed, and what they deleted doesn't come back. One transaction: when it
// throws DatabaseError, the old knowledge is whole.
void write_card_to_graph(const Connection& db, std::string_view path, const ExtractionCard& card,
                         const EditStamp& stamp);

}  // namespace quorva
