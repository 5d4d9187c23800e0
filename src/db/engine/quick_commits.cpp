/*
 * Restores full syncing when the scope ends; a failure is only logged, as destructors mustn't
 * throw.
 */
#include "db/engine/quick_commits.h"

#include "base/log.h"

namespace quorva {

QuickCommits::~QuickCommits() {
  try {
    db_.batch("PRAGMA synchronous = FULL");
  } catch (const DatabaseError& error) {
    log_warn("The database goes on without waiting for the disk: {}", error.what());
  }
}

}  // namespace quorva
