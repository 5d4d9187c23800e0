// The names by which files are found, also those that can't be read or weren't yet.
#pragma once

#include <string>
#include <vector>

#include "base/task.h"
#include "db/engine/database.h"

namespace quorva {

// Takes the names of many files and stores them together. For one thread.
class KnownNames {
 public:
  // `new_paths` gets those that were not known before.
  explicit KnownNames(Database& database, std::vector<std::string>* new_paths = nullptr)
      : database_(database), new_paths_(new_paths) {}

  void add(const std::string& path);  // Does nothing for hidden files, and for those that are known.
  void store();                       // Those that were added last. Throws DatabaseError, as add() does.

 private:
  Database& database_;
  std::vector<std::string>* const new_paths_;
  std::vector<std::string> paths_;
};

// All below the folder. Answers those that were new. Never fails: the next time finds what is missing.
std::vector<std::string> learn_names_below(Database& database, const std::string& folder, const Run& run);

}  // namespace quorva
