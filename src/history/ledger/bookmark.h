// At which of its moves a run is, for the start after a kill. Rows are written ahead by thousands, and a
// person may put the folders elsewhere before the next start: then the disk can't tell which of the files had
// moved, nor which folders the run had made.
//
// It lies beside the database. To write it takes a microsecond, as nobody waits for the disk. So after a
// power cut it tells nothing. Not thread-safe. Never fails.
#pragma once

#include <sys/types.h>

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "base/clock.h"
#include "db/engine/database.h"
#include "db/ledger/renamed_folders.h"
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
  // What it would store of this folder with its next rows. It must have a place first.
  void note(std::string_view folder, std::string_view note);
  RenamedFolders notes() const;
  void forget_notes();  // They are stored.
  void remove();
  static void remove_all(const Connection& db);  // When nothing runs.

 private:
  std::filesystem::path path_;
  FileDescriptor file_;
  ssize_t length_ = 0;  // Of its place. The notes come after it.
};

}  // namespace quorva
