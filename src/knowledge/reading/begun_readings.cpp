#include "knowledge/reading/begun_readings.h"

namespace quorva {
namespace {

constexpr std::string_view kMark = "reading_begun:";  // In `metadata`.

std::string mark_of(const std::string& folder) {
  return std::string(kMark) + folder;
}

}  // namespace

void remember_begun_reading(const Connection& db, const std::string& folder) {
  db.try_run("INSERT OR REPLACE INTO metadata (key, value) VALUES (?, '1')", mark_of(folder + "/"));
}

void forget_begun_reading(const Connection& db, const std::string& folder) {
  db.try_run("DELETE FROM metadata WHERE key = ?", mark_of(folder + "/"));
}

std::vector<std::string> begun_readings(const Connection& db) {
  try {
    return db.all(
        "SELECT key FROM metadata WHERE key > ? AND key < ?",
        [](const Row& row) {
          const std::string key = row.text(0);
          return key.substr(kMark.size(), key.size() - kMark.size() - 1);  // Without the "/" at its end.
        },
        mark_of("/"), mark_of("0"));
  } catch (const DatabaseError&) {
    return {};
  }
}

bool was_reading_begun(const Connection& db, const std::string& folder) {
  try {
    return db.exists("SELECT 1 FROM file_index WHERE file_path >= ? AND file_path < ?", folder + "/",
                     folder + "0") ||
           db.exists("SELECT 1 FROM metadata WHERE key >= ? AND key < ?", mark_of(folder + "/"),
                     mark_of(folder + "0"));
  } catch (const DatabaseError&) {
    return false;
  }
}

}  // namespace quorva
