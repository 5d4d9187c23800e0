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
  std::vector<std::string> take_new() {
    return std::move(new_);
  }  // Stored ones that nobody had stored before.

 private:
  Database& database_;
  const IsWanted is_wanted_;
  std::vector<FileState> files_;
  std::vector<std::string> new_;
};

struct LearnedNames {
  std::vector<std::string>
      unread;  // Nothing but the name is known: new ones, and those whose reading was cut off.
  std::vector<std::string> added;  // Nobody knew them before.
};

// All below the folder. Never fails: the next time finds what is missing.
LearnedNames learn_names_below(Database& database, const std::string& folder,
                               const KnownNames::IsWanted& is_wanted, const Run& run);

}  // namespace quorva
