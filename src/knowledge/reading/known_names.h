// The names by which files are found, also those that can't be read or weren't yet. Each file gets its row in
// the index, where its facts come later (missing_facts.h).
#pragma once

#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "base/task.h"
#include "db/engine/database.h"
#include "knowledge/reading/reading_memory.h"

namespace quorva {

// Takes the names of many files and stores them together. For one thread.
class KnownNames {
 public:
  // Asked whenever names are stored: their folder may have been taken out of Quorva since they were met. It
  // must not wait.
  using IsWanted = std::function<bool(const Connection&)>;

  KnownNames(Database& database, IsWanted is_wanted)
      : database_(database), is_wanted_(std::move(is_wanted)) {}

  void add(const std::string& path);  // Does nothing for hidden files, and for those that are known.
  void store();                       // Those that were added last. Throws DatabaseError, as add() does.

 private:
  Database& database_;
  const IsWanted is_wanted_;
  std::vector<FileState> files_;
};

// All below the folder. Answers those of which nothing but the name is known: they are new, or their reading
// was cut off. Never fails: the next time finds what is missing.
std::vector<std::string> learn_names_below(Database& database, const std::string& folder,
                                           const KnownNames::IsWanted& is_wanted, const Run& run);

}  // namespace quorva
