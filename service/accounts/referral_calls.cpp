/*
 * Gives an account its sharing code when it first asks, and answers with the code, the sign-up
 * link made from it and the count so far. The count goes up through count_referral, which needs
 * the table that add_referral_calls creates.
 */
#include "base/bytes.h"
#include "service/accounts/calls.h"
#include "service/accounts/referrals.h"

namespace quorva::service {
namespace {

constexpr const char* kTables = R"(
  CREATE TABLE IF NOT EXISTS referrals (
    account TEXT PRIMARY KEY REFERENCES accounts (id) ON DELETE CASCADE,
    code TEXT NOT NULL UNIQUE,
    invited INTEGER NOT NULL DEFAULT 0
  );
)";

Reply show_referral(const Connection& db, const std::string& account, const std::string& address,
                    bool is_sign_up_open) {
  // Six random bytes make a code of 12 hex digits. An account that has a row keeps its code and
  // count, because its insert is ignored.
  db.run("INSERT OR IGNORE INTO referrals (account, code) VALUES (?, ?)", account, hex(random_bytes(6)));
  const auto referral = db.first(
      "SELECT code, invited FROM referrals WHERE account = ?",
      [&](const Row& row) {
        return json::Value(json::Value::Object{{"code", row.text(0)},
                                               {"shareUrl", address + "/auth/register?ref=" + row.text(0)},
                                               {"invited", row.integer(1)},
                                               {"signUpOpen", is_sign_up_open}});
      },
      account);
  return json_reply(referral.value());
}

}  // namespace

void count_referral(const Connection& db, const std::string& code) {
  db.run("UPDATE referrals SET invited = invited + 1 WHERE code = ?", code);
}

void add_referral_calls(Server& server, Office& office) {
  Connection(office.database).batch(kTables);
  server.get("/api/v2/referral/me", [&](const Request& request) {
    // Refuses a caller who is not signed in before anything is written.
    const std::string account = office.caller(request).id;
    return show_referral(office.database, account, server.address(), office.is_sign_up_open());
  });
}

}  // namespace quorva::service
