// Marks the rows of files that are back, while others still move: so History tells the truth whenever the
// program is killed. Not thread-safe.
#pragma once

#include <string>
#include <thread>
#include <vector>

#include "db/engine/database.h"

namespace quorva {

class UndoneMarks {
 public:
  explicit UndoneMarks(Database& db) : db_(db) {}
  UndoneMarks(const UndoneMarks&) = delete;
  UndoneMarks& operator=(const UndoneMarks&) = delete;
  ~UndoneMarks();

  void add(std::string row);  // Thousands are stored together, beside the caller.
  void store();               // The rest, too. What can't be stored is tried again the next time.
  bool are_stored() const { return waiting_.empty(); }

 private:
  void wait();
  void store_next();

  Database& db_;
  std::vector<std::string> waiting_;
  std::vector<std::string> next_;  // That the thread stores.
  std::thread thread_;
};

}  // namespace quorva
