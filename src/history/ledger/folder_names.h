// Folders that have several names: a sorted one may lead through a link (symlink), as "~/Documents" to
// "/data/Documents". For the ledger they are one.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "db/engine/database.h"

namespace quorva {

class FolderNames {
 public:
  FolderNames() = default;
  explicit FolderNames(std::vector<std::string> sorted);  // Looks where their links lead today.
  static FolderNames read(Database& db);

  // The same path for all names of a file: through the link that a person chose.
  std::string one_for_all(std::string path) const;

 private:
  std::vector<std::pair<std::string, std::string>> others_;  // Each with the name that stands for it.
};

}  // namespace quorva
