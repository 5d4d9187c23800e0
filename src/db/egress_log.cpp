/*
 * Adds a row for each file handed over and answers totals, rankings and lists from the rows sent
 * at or after `since`. Times are compared as stored, so `since` must have the form that
 * stored_now() writes. What counts as a re-send is defined once, in kResends; its ?1 is shared
 * with the statement around it, so `since` has to be the first value bound.
 */
#include "db/egress_log.h"

#include "base/clock.h"
#include "base/log.h"

namespace quorva {
namespace {

// The sends since ?1 that repeat a content.
constexpr const char* kResends =
    "(SELECT id FROM (SELECT id, row_number() OVER (PARTITION BY content_hash ORDER BY sent_at, id) AS place"
    " FROM egress_log WHERE sent_at >= ?1 AND content_hash IS NOT NULL) WHERE place > 1)";

}  // namespace

const json::Record EgressDigest::record{
    "EgressDigest",
    json::field("totalSends", &EgressDigest::total_sends),
    json::field("distinctFiles", &EgressDigest::distinct_files),
    json::field("resends", &EgressDigest::resends),
};

void insert_egress_row(const Connection& db, const EgressRow& row) {
  // A failed insert ends in a warning and not in an exception, so the caller goes on as if the
  // entry had been made.
  const auto inserted = db.try_run(
      "INSERT INTO egress_log (content_hash, path, filename, dest_app, dest_host, surface, sent_at)"
      " VALUES (?, ?, ?, ?, ?, ?, ?)",
      row.content_hash, row.path, row.filename, row.dest_app, row.dest_host, row.surface, stored_now());
  if (!inserted) log_warn("A file was handed over without an entry in the egress log");
}

EgressDigest egress_totals_since(const Connection& db, std::string_view since) {
  static const std::string sql = fmt::format(
      "SELECT count(*), count(DISTINCT path), (SELECT count(*) FROM {}) FROM egress_log WHERE sent_at >= ?1",
      kResends);
  // An aggregate without GROUP BY gives one row even for an empty table, so there is a value to
  // dereference. Contents A, A, A and B make 4 sends and 2 resends.
  return *db.first(
      sql,
      [](const Row& row) {
        return EgressDigest{row.integer(0), row.integer(1), row.integer(2)};
      },
      since);
}

std::vector<EgressDestination> egress_by_destination(const Connection& db, std::string_view since,
                                                     int64_t limit) {
  return db.all(
      "SELECT COALESCE(dest_host, dest_app, 'unknown') AS destination, count(*) AS sends FROM egress_log"
      " WHERE sent_at >= ? GROUP BY destination ORDER BY sends DESC, destination LIMIT ?",
      [](const Row& row) {
        return EgressDestination{row.text(0), row.integer(1)};
      },
      since, limit);
}

std::vector<EgressResend> egress_resends(const Connection& db, std::string_view since, int64_t limit) {
  // Only sends since ?1 are numbered, so the first one in that span is not listed even if the same
  // content went out before it.
  return db.all(
      fmt::format("SELECT filename, COALESCE(dest_host, dest_app, 'unknown'), sent_at FROM egress_log"
                  " WHERE id IN {} ORDER BY sent_at DESC LIMIT ?2",
                  kResends),
      [](const Row& row) {
        return EgressResend{row.text(0), row.text(1), row.text(2)};
      },
      since, limit);
}

std::optional<LastEgress> last_egress_of_content(const Connection& db, std::string_view content_hash,
                                                 std::optional<std::string_view> host) {
  // A null host accepts any destination; with a host given, rows that name only a program don't
  // match. A database error gives the same answer as content that was never sent.
  try {
    return db.first(
        "SELECT COALESCE(dest_host, dest_app, 'a destination'), sent_at FROM egress_log"
        " WHERE content_hash = ?1 AND (?2 IS NULL OR dest_host = ?2) ORDER BY sent_at DESC LIMIT 1",
        [](const Row& row) {
          return LastEgress{row.text(0), row.text(1)};
        },
        content_hash, host);
  } catch (const DatabaseError&) {
    return std::nullopt;
  }
}

}  // namespace quorva
