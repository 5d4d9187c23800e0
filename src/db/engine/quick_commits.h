// Commits that don't wait until the disk has written them (fsync). After a power cut the last ones may be
// missing, but never in the middle: whatever is committed later in the usual way brings the earlier ones with
// it. For what can be made again from people's files.
#pragma once

#include "db/engine/database.h"

namespace quorva {

class QuickCommits {
 public:
  explicit QuickCommits(const Connection& db) : db_(db) { db_.batch("PRAGMA synchronous = NORMAL"); }
  ~QuickCommits();

 private:
  const Connection& db_;  // Outside a transaction, at the beginning and at the end.
};

}  // namespace quorva
