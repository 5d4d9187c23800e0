// Rows that earlier versions let stand, though their files had gone back with another run's undo or one by
// one. Their entries offered an undo that moves nothing.
#pragma once

#include "db/engine/database.h"

namespace quorva {

// Settles them, once for each database. Before anything moves. Throws DatabaseError; then the next start does
// it.
void settle_old_rows(Database& db);

}  // namespace quorva
