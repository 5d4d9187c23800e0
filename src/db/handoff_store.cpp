#include "db/handoff_store.h"

#include "base/clock.h"
#include "base/log.h"

namespace quorva {
namespace {

using std::chrono::seconds;

struct Dated {
  std::string text;
  std::string time;
};

Dated read_dated(const Row& row) {
  return {row.text(0), row.text(1)};
}

// A time a little ahead comes from a clock that was set back.
std::optional<std::string> if_fresh(std::optional<Dated> entry, seconds max_age) {
  const auto time = entry ? parse_time(entry->time) : std::nullopt;
  if (!time) return std::nullopt;
  const auto age = std::chrono::duration_cast<seconds>(wall_now() - *time);
  if (age < seconds(-5) || age > max_age) return std::nullopt;
  return std::move(entry->text);
}

}  // namespace

void stage_handoff_file(const Connection& db, std::string_view path) {
  const auto staged =
      db.try_run("INSERT OR REPLACE INTO handoff_stage (id, path, staged_at) VALUES (1, ?, ?)", path,
                 time_text(wall_now()));
  if (!staged) log_warn("[handoff] a file could not be staged");
}

std::optional<std::string> take_staged_handoff_file(const Connection& db, seconds max_age) {
  try {
    return if_fresh(db.first("DELETE FROM handoff_stage RETURNING path, staged_at", read_dated), max_age);
  } catch (const DatabaseError&) {
    return std::nullopt;
  }
}

std::optional<std::string> get_facet_cache(const Connection& db, std::string_view context_hash,
                                           seconds max_age) {
  try {
    return if_fresh(db.first("SELECT facets_json, cached_at FROM handoff_facet_cache WHERE ctx_hash = ?",
                             read_dated, context_hash),
                    max_age);
  } catch (const DatabaseError&) {
    return std::nullopt;
  }
}

void put_facet_cache(const Connection& db, std::string_view context_hash, std::string_view facets_json) {
  const WallTime now = wall_now();
  db.try_run("INSERT OR REPLACE INTO handoff_facet_cache (ctx_hash, facets_json, cached_at) VALUES (?, ?, ?)",
             context_hash, facets_json, time_text(now));
  db.try_run("DELETE FROM handoff_facet_cache WHERE cached_at < ?", time_text(now - std::chrono::hours(1)));
}

}  // namespace quorva
