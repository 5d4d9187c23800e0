// Folders that have several names. A sorted one may lead through a link (symlink): "~/Documents" to
// "/data/Documents". Or the person has renamed a folder since. For the ledger they are one.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "db/engine/database.h"
#include "history/ledger/identity.h"

namespace quorva {

class FolderNames {
 public:
  // With the identity of each, if it is known.
  using Sorted = std::vector<std::pair<std::string, std::string>>;

  FolderNames() = default;
  // Looks where their links lead today, and where they lie. What runs have moved as a whole has had each of
  // its names for a time, and the ledger follows it by itself.
  explicit FolderNames(Sorted sorted, const std::vector<std::string>& places_of_moved = {},
                       const FoundFolders& found = {});
  static FolderNames read(Database& db, const FoundFolders& found);

  // The same path for all names of a file: through the link that a person chose, in the folder as it is
  // called today.
  std::string one_for_all(std::string path) const;
  // With the names that folders had then: one that the person has renamed may have left its name to another.
  std::string through_links(std::string path) const;

 private:
  std::vector<std::pair<std::string, std::string>> others_;  // Each with the name that stands for it.
  std::vector<std::pair<std::string, std::string>> links_;   // The same, of these alone.
};

}  // namespace quorva
