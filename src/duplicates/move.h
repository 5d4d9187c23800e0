// Moves copies that a search has found into the folder "_Duplicates". Of each file one good copy stays where
// it is, whatever happened since the search.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/phrase.h"
#include "base/task.h"
#include "db/engine/database.h"
#include "duplicates/records.h"

namespace quorva {

inline constexpr Phrase kScanExpired{
    "duplicates.scan_expired",
    "The duplicates check is out of date, for example because Quorva restarted, so nothing was moved. "
    "Preview the folder again to check it afresh.",
    Fixed("duplicates_error:scan_expired")};
inline constexpr Phrase kBadSelection{"duplicates.bad_selection",
                                      "The selected copies have changed since they were checked, so nothing "
                                      "was moved. Preview the folder again.",
                                      Fixed("duplicates_error:bad_selection")};
inline constexpr Phrase kNoDuplicatesFolder{
    "duplicates.cannot_create_folder",
    "Quorva could not create the _Duplicates folder. Check that you have permission to write to this folder.",
    Fixed("duplicates_error:cannot_create_folder")};
inline constexpr Phrase kNoHistory{
    "duplicates.ledger", "Quorva could not record this in Activity, so nothing was moved. Try again.",
    Fixed("duplicates_error:ledger")};

// Throws one of these, or of kDuplicatesRefusals, when nothing can be moved. A stopped move leaves in
// "_Duplicates" what is there; an undo of its entry in History brings it back.
DuplicateMoveResult move_duplicates(Database& db, const DuplicateScanResult& scan,
                                    const std::vector<DuplicateSelection>& selections,
                                    const std::optional<std::string>& prompt, const Run& run);

}  // namespace quorva
