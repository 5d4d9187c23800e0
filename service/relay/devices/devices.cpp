/*
 * Stores which devices may answer for an account, one row each. add_device returns the secret in
 * clear, the one time it can be had, since the table gets only its hash; account_of_device later
 * finds the row by id and hash together. Removing a row does not touch an open websocket: the
 * switchboard learns of it when it next asks account_of_device.
 */
#include "service/relay/devices/devices.h"

#include "base/bytes.h"
#include "base/clock.h"
#include "service/accounts/secret_codes.h"

namespace quorva::service {
namespace {

// The trigger runs on any update that sets the password, even to the same value, so no caller has
// to remember it. The accounts table must exist first.
constexpr const char* kTables = R"(
  CREATE TABLE IF NOT EXISTS relay_devices (
    id TEXT PRIMARY KEY,
    account TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    name TEXT NOT NULL,
    secret_hash TEXT NOT NULL,
    created_at TEXT NOT NULL
  );
  CREATE INDEX IF NOT EXISTS relay_devices_of_account ON relay_devices (account);
  CREATE TRIGGER IF NOT EXISTS relay_devices_end_with_password AFTER UPDATE OF password ON accounts BEGIN
    DELETE FROM relay_devices WHERE account = new.id;
  END;
)";

}  // namespace

void create_device_tables(const Connection& db) {
  db.batch(kTables);
}

relay::DeviceProof add_device(const Connection& db, const std::string& account, const std::string& name) {
  const relay::DeviceProof proof{random_uuid(), new_secret_code()};
  db.run("INSERT INTO relay_devices (id, account, name, secret_hash, created_at) VALUES (?, ?, ?, ?, ?)",
         proof.relay_device_id, account, name, hash_of_code(proof.device_secret), stored_now());
  return proof;
}

void remove_device(const Connection& db, const std::string& device_id) {
  db.run("DELETE FROM relay_devices WHERE id = ?", device_id);
}

std::optional<std::string> account_of_device(const Connection& db, const relay::DeviceProof& proof) {
  return db.first(
      "SELECT account FROM relay_devices WHERE id = ? AND secret_hash = ?",
      [](const Row& row) { return row.text(0); }, proof.relay_device_id, hash_of_code(proof.device_secret));
}

bool has_device(const Connection& db, const std::string& account) {
  return db.exists("SELECT 1 FROM relay_devices WHERE account = ?", account);
}

}  // namespace quorva::service
