// The knowledge graph for whoever lists and counts: without the files below a watched folder that is gone, or
// whose drive is away. What is known of those stays, and counts again when the folder is back or the files
// are found elsewhere.
//
//   all_entities(seen_graph(db, watched), 100);
#pragma once

#include <memory>

#include "db/engine/database.h"
#include "files/paths/watched_folders.h"

namespace quorva {

// Only for reading, and only as long as `db` lives. A folder whose disk doesn't answer within a second counts
// as there.
std::shared_ptr<Database> seen_graph(Database& db, const WatchedFolders& watched);

}  // namespace quorva
