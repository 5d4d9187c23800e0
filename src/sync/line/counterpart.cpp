#include "sync/line/counterpart.h"

#include "db/settings.h"
#include "knowledge/graph/sync_status.h"
#include "net/endpoints.h"

namespace quorva::sync {
namespace {

// Notes the present one, and answers whether another was noted before.
bool has_changed(const Connection& db, std::string_view key, const std::string& present) {
  const auto before = read_setting(db, key);
  if (before != present) write_setting(db, key, present);
  return before && before != present;
}

void start_rules_anew(const Connection& db) {
  db.run("DELETE FROM settings WHERE key = ?", kWatermarkKey);
  db.run("DELETE FROM taken_rule_deletions");
  db.run("UPDATE rules SET sync_status = 'pending', remote_updated_at = NULL");
}

void follow_service(const Connection& db) {
  if (!has_changed(db, "sync_service", which_service())) return;
  start_rules_anew(db);
  store_vector_clock(db, {});
  db.run("DELETE FROM settings WHERE key = ?", kTeamSinceKey);
}

}  // namespace

void follow_account(const Connection& db, const std::string& account) {
  db.transaction([&] {
    follow_service(db);
    if (!account.empty() && has_changed(db, "sync_account", account)) start_rules_anew(db);
  });
}

void follow_team(const Connection& db, const std::string& team_id, const std::string& device_id) {
  db.transaction([&] {
    follow_service(db);
    const bool is_new = has_changed(db, "sync_team", team_id);
    VectorClock clock = load_vector_clock(db);
    if (is_new || !read_setting(db, kTeamSinceKey)) write_setting(db, kTeamSinceKey, clock[device_id]);
    if (!is_new) return;
    std::erase_if(clock, [&](const auto& entry) { return entry.first != device_id; });
    store_vector_clock(db, clock);
  });
}

}  // namespace quorva::sync
