// Moves copies that a search has found into the folder "_Duplicates". Of each file one good copy stays where
// it is, whatever happened since the search.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/task.h"
#include "db/engine/database.h"
#include "duplicates/records.h"

namespace quorva {

// Throws a duplicates_error when nothing can be moved. A stopped move leaves in "_Duplicates" what is there;
// an undo of its entry in History brings it back.
DuplicateMoveResult move_duplicates(Database& db, const DuplicateScanResult& scan,
                                    const std::vector<DuplicateSelection>& selections,
                                    const std::optional<std::string>& prompt, const Run& run);

}  // namespace quorva
