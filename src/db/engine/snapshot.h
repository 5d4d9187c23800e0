// Reads of one moment. The file is locked once instead of for each statement, which would often take longer
// than the statement itself. Nothing is written meanwhile.
#pragma once

#include "db/engine/database.h"

namespace quorva {

class Snapshot {
 public:
  explicit Snapshot(const Connection& db) : db_(db), owner_(db.try_run("BEGIN").has_value()) {}
  Snapshot(const Snapshot&) = delete;
  ~Snapshot() {
    if (owner_) db_.try_run("ROLLBACK");
  }

 private:
  const Connection& db_;
  const bool owner_;  // Inside a transaction it has nothing to do.
};

}  // namespace quorva
