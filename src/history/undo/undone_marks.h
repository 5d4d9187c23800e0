// Marks the rows of files that are back, while others still move: so History tells the truth whenever the
// program is killed. What it tells of such a file is stored with its mark. Not thread-safe.
#pragma once

#include <string>
#include <thread>
#include <vector>

#include "db/engine/database.h"
#include "db/ledger/file_operations.h"

namespace quorva {

class UndoneMarks {
 public:
  explicit UndoneMarks(Database& db) : db_(db) {}
  UndoneMarks(const UndoneMarks&) = delete;
  UndoneMarks& operator=(const UndoneMarks&) = delete;
  ~UndoneMarks();

  // Thousands are stored together, beside the caller.
  void add(OperationKey row, Sentence told = {});
  void store();  // The rest, too. What can't be stored is tried again the next time.
  bool are_stored() const { return waiting_.rows.empty(); }

 private:
  void wait();
  void store_next();

  Database& db_;
  struct Marks {
    std::vector<OperationKey> rows;
    Reasons told;  // Of some of them.
  };
  Marks waiting_;
  Marks next_;  // That the thread stores.
  std::thread thread_;
};

}  // namespace quorva
