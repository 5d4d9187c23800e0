// At which of its moves a run is, for the start after a kill. Rows are written ahead by thousands, and a
// person may put the folders elsewhere before the next start: then the disk can't tell which of the files had
// moved.
//
// It lies beside the database. To write it takes a microsecond, as nobody waits for the disk. So after a
// power cut it tells nothing. Not thread-safe. Never fails.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "base/clock.h"
#include "db/engine/database.h"
#include "os/file_descriptor.h"

namespace quorva {

class Bookmark {
 public:
  Bookmark(const Connection& db, std::string_view session);

  // Whatever comes before this row has moved, and nothing that comes after it. Without a row nothing has. So
  // it must not stay at one that is taken back.
  enum class Move { kGoesOn = 1, kIsDone };
  void put(std::string_view row, Move move);
  struct Place {
    std::string row;
    Move move = Move::kGoesOn;
  };
  std::optional<Place> read() const;
  std::optional<WallTime> last_put() const;  // The run had stopped soon after.
  void remove();
  static void remove_all(const Connection& db);  // When nothing runs.

 private:
  std::filesystem::path path_;
  FileDescriptor file_;
};

}  // namespace quorva
