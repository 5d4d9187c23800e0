/*
 * Compares the present service and account with those noted in the settings, and resets what was
 * remembered of earlier rule syncs when they differ. A new service resets the rules and the
 * watermark, a new account the watermark alone.
 */
#include "sync/line/counterpart.h"

#include <fmt/format.h>

#include "db/settings.h"
#include "net/endpoints.h"

namespace quorva::sync {
namespace {

// Notes the present one, and answers whether another was noted before.
bool has_changed(const Connection& db, std::string_view key, const std::string& present) {
  const auto before = read_setting(db, key);
  if (before != present) write_setting(db, key, present);
  // The first time there is nothing to compare with, so noting a value is no change and resets
  // nothing.
  return before && before != present;
}

void forget_watermark(const Connection& db) {
  db.run("DELETE FROM settings WHERE key = ?", kWatermarkKey);
}

void start_rules_anew(const Connection& db) {
  forget_watermark(db);
  db.run("DELETE FROM taken_rule_deletions");
  db.run("UPDATE rules SET sync_status = 'pending', remote_updated_at = NULL WHERE trigger_type <> 'once'");
  db.run("UPDATE rules SET account = '' WHERE (SELECT count(DISTINCT nullif(account, '')) FROM rules) = 1");
}

}  // namespace

void claim_rules(const Connection& db, const std::string& account) {
  db.transaction([&] {
    // This must come before the claim below, which takes over the rules that have just lost their
    // owner.
    if (has_changed(db, "sync_service", which_service())) start_rules_anew(db);
    for (const char* table : {"rules", "rule_deletions", "taken_rule_deletions"})
      db.run(fmt::format("UPDATE {} SET account = ? WHERE account = ''", table), account);
  });
}

void follow_account(const Connection& db, const std::string& account) {
  db.transaction([&] {
    claim_rules(db, account);
    if (has_changed(db, "sync_account", account)) forget_watermark(db);
  });
}

}  // namespace quorva::sync
