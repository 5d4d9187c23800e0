// What pages send to and hear from the search for equal files.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "json/record.h"

namespace quorva {

// Why one of several equal files is the one that stays.
enum class KeeperReason { kCopyName, kLocation, kOldest, kPath };
template <>
inline constexpr auto json::names_of<KeeperReason> =
    json::names<KeeperReason>({{KeeperReason::kCopyName, "copy_name"},
                               {KeeperReason::kLocation, "location"},
                               {KeeperReason::kOldest, "oldest"},
                               {KeeperReason::kPath, "path"}});

enum class DuplicatesPhase { kWalking, kComparing, kMoving };
template <>
inline constexpr auto json::names_of<DuplicatesPhase> =
    json::names<DuplicatesPhase>({{DuplicatesPhase::kWalking, "walking"},
                                  {DuplicatesPhase::kComparing, "comparing"},
                                  {DuplicatesPhase::kMoving, "moving"}});

// What happens to one group of equal files. All are places in lists of the last scan, counted from 0.
struct DuplicateSelection {
  uint64_t group_id = 0;
  uint64_t keeper_index = 0;                          // The copy that stays.
  std::optional<std::vector<uint64_t>> skip_indexes;  // Copies that are not moved either.
  static const json::Record record;
};

}  // namespace quorva
