// Commits that don't wait until the disk has written them (fsync). A power cut may take the last ones, some
// 16 MB at most, but never one from the middle: whatever is committed later in the usual way brings the
// earlier ones with it. For what can be made again from people's files.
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
