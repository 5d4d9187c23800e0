// Files that "Put everything back" has looked for everywhere, in vain: most often the person has deleted
// them. That is told once. Their rows still stand, so they go home as soon as they turn up again.
#pragma once

#include <set>
#include <string>
#include <vector>

#include "db/engine/database.h"
#include "history/ledger/file_lines.h"

namespace quorva {

class GoneFiles {
 public:
  // Both must outlive this one.
  GoneFiles(Database& db, const FileLines& lines);

  bool was_told(FileLines::Item file) const;  // Then another file that lies in its place isn't it.

  // Whether that was told, and the file is still gone. One on a drive that isn't connected, or in a folder
  // that can't be read, is not. Asks the disk.
  bool contains(FileLines::Item file) const;

  void add(const std::vector<FileLines::Item>& files);  // What can't be stored is told again.

 private:
  Database& db_;
  const FileLines& lines_;
  std::set<std::string> rows_;  // The last one of each: when the file has moved again, it isn't gone.
};

}  // namespace quorva
