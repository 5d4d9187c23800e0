/*
 * Reads and writes single texts by key in the settings table. A key without a row gives nullopt,
 * and a write replaces the value and the time of an earlier one.
 */
#include "db/settings.h"

namespace quorva {

std::optional<std::string> read_setting(const Connection& db, std::string_view key) {
  return db.first(
      "SELECT value FROM settings WHERE key = ?", [](const Row& row) { return row.text(0); }, key);
}

std::optional<std::string> read_setting_if_readable(const Connection& db, std::string_view key) {
  try {
    return read_setting(db, key);
  } catch (const DatabaseError&) {
    // Only failures of the database end here; other exceptions pass through.
    return std::nullopt;
  }
}

void write_setting(const Connection& db, std::string_view key, std::string_view value) {
  db.run(
      "INSERT INTO settings (key, value, updated_at) VALUES (?, ?, datetime('now'))"
      " ON CONFLICT (key) DO UPDATE SET value = excluded.value, updated_at = excluded.updated_at",
      key, value);
}

}  // namespace quorva
