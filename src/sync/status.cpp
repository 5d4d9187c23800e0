/*
 * Answers two questions from the local tables: how the sync stands, and what it did lately. For
 * the status, the rule counts are essential and a failed query ends the call with an Error, while
 * the activity around them is optional: its failure is logged and the remaining fields keep their
 * defaults. The history joins recorded events and failures into one list, sorted by time. The
 * records at the end give both answers their JSON names.
 */
#include "sync/status.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/log.h"
#include "base/meaning.h"
#include "json/sentence.h"
#include "json/stored_sentence.h"
#include "json/words.h"
#include "sync/rules/failures.h"
#include "sync/rules/rule_sync.h"

namespace quorva::sync {
namespace {

template <class... Values>
int64_t count(const Connection& db, std::string_view what, std::string_view sql, const Values&... values) {
  try {
    // Dereferenced without a check, so `sql` must give a row whatever the tables hold. A COUNT
    // without GROUP BY does so, with 0 for an empty table.
    return *db.first(
        sql, [](const Row& row) { return row.integer(0); }, values...);
  } catch (const DatabaseError& error) {
    // `what` serves the message alone: a failure then reads "count pending rules: " and the
    // database's own text.
    throw Error(meaning(error.sentence(), fmt::format("count {}: {}", what, error.what())));
  }
}

// Reads two neighbouring columns, the text and then its phrase, so a query must select them side
// by side in this order. A NULL text means that there was no failure, and the phrase is not looked
// at.
std::optional<Sentence> read_failure(const Row& row, int column) {
  auto text = row.maybe_text(column);
  if (!text) return std::nullopt;
  return json::stored_sentence(std::move(*text), row.maybe_text(column + 1));
}

// The counts of the rules are told without it.
void add_activity(const Connection& db, const std::optional<std::string>& device_id,
                  const TeamDevice& present, SyncStatus& status) {
  // One try for the three reads: if the second fails, the corrections counted by the first stay in
  // `status`, and what was not reached keeps its default.
  try {
    const WaitingEvents waiting = count_waiting_events(db, present);
    status.corrections_pending = waiting.here;
    status.corrections_elsewhere = waiting.for_other_teams;
    // ?1 stands twice: without a device it is NULL, the first test holds for each row and the
    // events of all devices count. The time is the latest of three sources. MAX passes over NULL,
    // so an empty table does not hide the others. The time of the last clean sync is among them
    // because a sync that changed no rule leaves no other trace.
    db.each(R"sql(
      SELECT (SELECT COUNT(*) FROM sync_events WHERE ?1 IS NULL OR node_id = ?1),
             (SELECT MAX(time) FROM (SELECT MAX(remote_updated_at) AS time FROM rules
                                     UNION ALL SELECT MAX(created_at) FROM sync_events
                                     UNION ALL SELECT value FROM settings WHERE key = ?2)))sql",
            [&](const Row& row) {
              status.kg_events_count = row.integer(0);
              status.last_sync_at = row.maybe_text(1);
            },
            device_id, kLastCleanRuleSyncKey);
    // Without failures the callback does not run, and both fields stay empty.
    db.each("SELECT failed_at, last_error, error_phrase FROM sync_failures ORDER BY failed_at DESC LIMIT 1",
            [&](const Row& row) {
              status.last_failure_at = row.maybe_text(0);
              status.last_failure_error = read_failure(row, 1);
            });
  } catch (const DatabaseError& error) {
    log_warn("The sync's last activity cannot be read: {}", error.what());
  }
}

// The order is that of the struct's members and of the query's columns. read_failure takes columns
// 6 and 7, hence the step to 8.
SyncHistoryEntry read_history_entry(const Row& row) {
  return {row.text(0), row.text(1), row.text(2),          row.text(3),
          row.text(4), row.flag(5), read_failure(row, 6), row.text(8)};
}

}  // namespace

SyncStatus get_sync_status(const Connection& db, const std::string& account,
                           const std::optional<std::string>& device_id, const TeamDevice& present) {
  SyncStatus status;
  // Three rules that wait and two deletions give 5. Both 'pending' and 'local' count as waiting.
  status.rules_pending = count(db, "pending rules",
                               "SELECT (SELECT COUNT(*) FROM rules WHERE sync_status IN ('pending', 'local')"
                               "        AND account = ?1)"
                               " + (SELECT COUNT(*) FROM rule_deletions WHERE account = ?1)",
                               account);
  status.rules_synced = count(
      db, "synced rules", "SELECT COUNT(*) FROM rules WHERE sync_status = 'synced' AND account = ?", account);
  // A rule with four failures on record counts once.
  status.rules_failed = count(db, "failed rules", "SELECT COUNT(DISTINCT rule_id) FROM sync_failures");
  add_activity(db, device_id, present, status);
  return status;
}

std::vector<SyncHistoryEntry> get_sync_history(const Connection& db, std::optional<int64_t> limit) {
  // The prefix keeps the ids of the two tables apart: failure 7 becomes "failure:7". The first
  // SELECT names the columns, so `created_at` in the ORDER BY also sorts the failures by their
  // `failed_at`, and at equal times an event comes before a failure. A limit out of range is moved
  // to the nearest bound, not refused: 0 becomes 1, and 1000 becomes 200.
  return db.all_readable(R"sql(
    SELECT id, 'event' AS kind, operation, target_type, target_id, 1, NULL, NULL, created_at FROM sync_events
    UNION ALL
    SELECT 'failure:' || id, 'failure', operation, 'rule', rule_id, 0, last_error, error_phrase, failed_at FROM sync_failures
    ORDER BY created_at DESC, kind LIMIT ?)sql",
                         read_history_entry, std::clamp<int64_t>(limit.value_or(50), 1, 200));
}

const json::Record SyncStatus::record{
    "SyncStatus",
    json::field("rulesPending", &SyncStatus::rules_pending),
    json::field("rulesFailed", &SyncStatus::rules_failed),
    json::field("rulesSynced", &SyncStatus::rules_synced),
    json::field("kgEventsCount", &SyncStatus::kg_events_count),
    json::field("lastSyncAt", &SyncStatus::last_sync_at),
    json::field("lastFailureAt", &SyncStatus::last_failure_at),
    json::field("lastFailureError", &SyncStatus::last_failure_error),
    json::phrase_field("lastFailureErrorPhrase", &SyncStatus::last_failure_error),
    json::field("correctionsPending", &SyncStatus::corrections_pending),
    json::field("correctionsElsewhere", &SyncStatus::corrections_elsewhere),
};

// The history query writes both of these words itself, so a new kind has to be added in both
// places.
constexpr auto kHistoryKinds = json::words("event", "failure");
// "rule" comes from the failure half of the query. The events' `target_type` is passed on as
// stored.
constexpr auto kHistoryTargets = json::words("entity", "relationship", "rule");
const json::Record SyncHistoryEntry::record{
    "SyncHistoryEntry",
    json::field("id", &SyncHistoryEntry::id),
    json::word_field<kHistoryKinds>("kind", &SyncHistoryEntry::kind),
    json::field("operation", &SyncHistoryEntry::operation),
    json::word_field<kHistoryTargets>("targetType", &SyncHistoryEntry::target_type),
    json::field("targetId", &SyncHistoryEntry::target_id),
    json::field("success", &SyncHistoryEntry::success),
    json::field("error", &SyncHistoryEntry::error),
    json::phrase_field("errorPhrase", &SyncHistoryEntry::error),
    json::field("createdAt", &SyncHistoryEntry::created_at),
};

}  // namespace quorva::sync
