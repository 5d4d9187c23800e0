// What stands in the way of a search.
#pragma once

#include "base/phrase.h"

namespace quorva::search {

inline constexpr Phrase kIndexUnavailable{"search.index_unavailable",
                                          "Local search index is unavailable: {cause}"};
// match_files throws this with the database error's sentence as {cause}. Its main text equals that
// of kIndexUnavailable, so the key tells them apart.
inline constexpr Phrase kFilesUnavailable{"search.files_unavailable",
                                          "Local search index is unavailable: {cause}",
                                          Fixed("Local file index is unavailable: {cause}")};
inline constexpr Phrase kRepairFailed{"search.repair_failed", "Search index repair failed: {cause}"};
// Has no {cause}, so whoever throws it needs no value to fill in.
inline constexpr Phrase kBeyondRepair{
    "search.beyond_repair",
    "Search index could not be repaired. Re-index the affected folders or contact support."};

}  // namespace quorva::search
