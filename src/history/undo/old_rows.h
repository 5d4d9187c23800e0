// Rows of earlier versions.
#pragma once

#include "db/engine/database.h"

namespace quorva {

// Both are done once for each database, before anything moves. They throw DatabaseError; then the next start
// does it.

// Some stood, though their files had gone back with another run's undo or one by one. Their entries offered
// an undo that moves nothing.
void settle_old_rows(Database& db);

// Some tell no identity of the folder that was moved. One that lies where it was put gets it now, so it will
// be found when a person renames it.
void identify_moved_folders(Database& db);

}  // namespace quorva
