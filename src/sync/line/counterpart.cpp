#include "sync/line/counterpart.h"

#include "db/settings.h"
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

}  // namespace

void follow_account(const Connection& db, const std::string& account) {
  db.transaction([&] {
    const bool is_elsewhere = has_changed(db, "sync_service", which_service());
    const bool is_another = !account.empty() && has_changed(db, "sync_account", account);
    if (is_elsewhere || is_another) start_rules_anew(db);
  });
}

}  // namespace quorva::sync
