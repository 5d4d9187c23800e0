// Files that an undo, or the check before it, has looked for everywhere, in vain: most often the person has
// deleted them. Their rows still stand, so they go home as soon as they turn up again.
#pragma once

#include <set>
#include <string>

#include "db/engine/database.h"
#include "history/ledger/file_lines.h"
#include "history/undo/undo_context.h"

namespace quorva {

class GoneFiles {
 public:
  // Both must outlive this one.
  GoneFiles(Database& db, const FileLines& lines);

  static std::set<std::string> rows_told(const Connection& db);  // The last one of each.
  static bool was_looked_for_in_vain(const WayBack& way);
  static bool tells_that(const Sentence& reason);  // It wasn't found.
  // What else has its place comes and goes. Asks the disk, and takes these places for free.
  static Sentence as_it_is_now(const Sentence& reason, bool is_folder,
                               const std::set<std::string>& left = {});

  // Whether that was told, and the file is still gone. One on a drive that isn't connected, or in a folder
  // that can't be read, is not. Asks the disk.
  bool contains(FileLines::Item file) const;

  bool contains_all_left_of(const std::string& run) const;  // False when nothing is left to undo of it.

  void add_from(const UndoContext& context);  // Which has told of them. What can't be stored is told again.

 private:
  Database& db_;
  const FileLines& lines_;
  std::set<std::string> rows_;  // The last one of each: when the file has moved again, it isn't gone.
};

}  // namespace quorva
