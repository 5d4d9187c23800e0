/*
 * Keeps a table of failed rule syncs with the time when each may be tried again, and puts rules
 * back to pending when that time has come.
 */
#include "sync/rules/failures.h"

#include <algorithm>

#include "base/bytes.h"
#include "base/clock.h"
#include "json/stored_sentence.h"

namespace quorva::sync {

void record_sync_failure(const Connection& db, const std::string& rule_id, const Sentence& error) {
  // An aggregate gives one row even when none match, so there is always a value to dereference.
  const int64_t count = *db.first(
      "SELECT COALESCE(MAX(retry_count), 0) + 1 FROM sync_failures WHERE rule_id = ?",
      [](const Row& row) { return row.integer(0); }, rule_id);
  // With a count of 1 this is 60 << 1, or 120 seconds, and with 5 it is 1920. A count of 6 gives
  // 3840, cut to 3600. The clamp keeps the shift small for larger counts.
  const std::chrono::seconds back_off(std::min(60 << std::clamp<int64_t>(count, 1, 6), 3600));
  const WallTime now = wall_now();
  db.run(
      "INSERT INTO sync_failures (id, rule_id, operation, failed_at, retry_count, last_error, error_phrase,"
      " next_retry_at) VALUES (?, ?, 'push', ?, ?, ?, ?, ?)",
      random_uuid(), rule_id, time_text(now), count, error.text, json::stored_phrase(error),
      time_text(now + back_off));
}

bool take_due_failures(const Connection& db) {
  return db.transaction([&] {
    // Deleted and set to pending in one transaction, so no failure is dropped without its rule
    // waiting again. An entry under kNoRule matches no rule, but still makes the answer true.
    const auto due = db.all(
        "DELETE FROM sync_failures WHERE next_retry_at IS NULL OR next_retry_at <= ? RETURNING rule_id",
        [](const Row& row) { return row.text(0); }, time_text(wall_now()));
    for (const std::string& id : due) db.run("UPDATE rules SET sync_status = 'pending' WHERE id = ?", id);
    return !due.empty();
  });
}

void clear_sync_failures(const Connection& db) {
  db.run("DELETE FROM sync_failures");
}

}  // namespace quorva::sync
