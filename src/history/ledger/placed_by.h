// Who has put files where they lie, so that an automation knows its own output. Each file is followed through
// whatever has moved it since, alone or with its folder. What an undo has taken back no longer counts.
//
// For one pass over some files: it reads the ledger at most once. Not thread-safe. Throws DatabaseError,
// because without History's answer a run could change a file a second time.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "db/engine/database.h"
#include "db/ledger/file_tracing.h"
#include "history/ledger/file_lines.h"

namespace quorva {

class PlacedBy {
 public:
  explicit PlacedBy(Database& db) : db_(db) {}

  // The moves that have led to this path and still stand, newest first.
  std::vector<HistoryStep> moves_to(const std::string& path);

  // Whether one of them belongs to an entry whose prompt passes the test, and the file is as it was then.
  bool was_placed_by(const std::string& path, uint64_t size,
                     const std::function<bool(std::string_view prompt)>& is_own_entry);

 private:
  Database& db_;
  std::optional<FileLines> lines_;
};

}  // namespace quorva
