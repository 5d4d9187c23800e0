// Who has put files where they lie, so that an automation knows its own output. A file is known by its
// identity (identity.h), whoever has moved it since, alone or with its folder. One that was saved anew is
// known by its path. Where files have no identity, size and content tell, if nothing is left where the file
// had been put: the same bill, downloaded again, is a new file. What an undo has taken back doesn't count.
//
// For one pass over some files. Not thread-safe. Throws DatabaseError, because without History's answer a run
// could change a file a second time.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "db/engine/database.h"
#include "db/ledger/file_tracing.h"

namespace quorva {

class PlacedBy {
 public:
  explicit PlacedBy(Database& db) : db_(db) {}

  void look_up(const std::vector<std::string>& files);  // All at once, which is much faster.

  // The moves that have led this file here and still stand, newest first. The caller may take them.
  std::vector<StandingMove>& moves_of(const std::string& file);

  // Whether one of them belongs to an entry whose prompt passes the test, and the file is as it was then.
  bool was_placed_by(const std::string& file, uint64_t size,
                     const std::function<bool(std::string_view prompt)>& is_own_entry);

 private:
  using Moves = std::vector<StandingMove>;
  Moves find_lost(const std::string& file);

  Database& db_;
  std::unordered_map<std::string, Moves> moves_;
  std::optional<Moves> without_identity_;
};

// Whether the file is as it was at all of these moves. It is opened only when its size is the same.
bool is_unchanged_since(std::span<const StandingMove> moves, const std::string& file, uint64_t size);

}  // namespace quorva
