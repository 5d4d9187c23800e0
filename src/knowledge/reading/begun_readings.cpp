#include "knowledge/reading/begun_readings.h"

#include <array>

#include "db/index/file_index.h"

namespace quorva {
namespace {

// In `metadata`, each with a folder behind it.
constexpr std::string_view kBegun = "reading_begun:";
constexpr std::string_view kWanted = "reading_wanted:";
constexpr std::string_view kHeard = "heard_until:";
constexpr std::array kAllMarks{kBegun, kWanted, kHeard};

std::string mark_of(std::string_view kind, const std::string& folder) {
  return std::string(kind) + folder;
}

void set_mark(const Connection& db, std::string_view kind, const std::string& folder) {
  db.try_run("INSERT OR IGNORE INTO metadata (key, value) VALUES (?, '1')", mark_of(kind, folder + "/"));
}

void remove_mark(const Connection& db, std::string_view kind, const std::string& folder) {
  db.try_run("DELETE FROM metadata WHERE key = ?", mark_of(kind, folder + "/"));
}

std::vector<std::string> marked_folders(const Connection& db, std::string_view kind,
                                        const std::string& above = "") {
  try {
    return db.all(
        "SELECT key FROM metadata WHERE key >= ? AND key < ?",
        [&](const Row& row) {
          const std::string key = row.text(0);
          return key.substr(kind.size(), key.size() - kind.size() - 1);  // Without the "/" at its end.
        },
        mark_of(kind, above + "/"), mark_of(kind, above + "0"));
  } catch (const DatabaseError&) {
    return {};
  }
}

}  // namespace

void remember_begun_reading(const Connection& db, const std::string& folder) {
  set_mark(db, kBegun, folder);
  remember_wanted_reading(db, folder);
}

void remember_wanted_reading(const Connection& db, const std::string& folder) {
  set_mark(db, kWanted, folder);
}

void forget_begun_reading(const Connection& db, const std::string& folder) {
  remove_mark(db, kBegun, folder);
}

void forget_wanted_readings(const Connection& db, const std::string& above,
                            const std::function<bool(const std::string& folder)>& stays) {
  for (const std::string_view kind : kAllMarks) {
    for (const std::string& folder : marked_folders(db, kind, above)) {
      if (!stays(folder)) remove_mark(db, kind, folder);
    }
  }
}

void move_reading_marks(const Connection& db, const std::string& from, const std::string& to) {
  for (const std::string_view kind : kAllMarks) {
    db.try_run(
        "UPDATE OR REPLACE metadata SET key = ?1 || substr(key, length(?2) + 1) WHERE key >= ?2 AND key < ?3",
        mark_of(kind, to + "/"), mark_of(kind, from + "/"), mark_of(kind, from + "0"));
  }
}

void note_heard_until(const Connection& db, const std::string& folder, WallTime time) {
  db.try_run("INSERT OR REPLACE INTO metadata (key, value) VALUES (?, ?)", mark_of(kHeard, folder + "/"),
             time_text(time));
}

std::optional<WallTime> heard_until(const Connection& db, const std::string& folder) {
  try {
    const auto time = db.first(
        "SELECT value FROM metadata WHERE key = ?", [](const Row& row) { return row.text(0); },
        mark_of(kHeard, folder + "/"));
    return parse_time(time.value_or(""));
  } catch (const DatabaseError&) {
    return std::nullopt;
  }
}

std::vector<std::string> begun_readings(const Connection& db) {
  return marked_folders(db, kBegun);
}

void begin_wanted_readings_again(const Connection& db) {
  for (const std::string& folder : marked_folders(db, kWanted)) set_mark(db, kBegun, folder);
}

bool has_wanted_mark(const Connection& db, const std::string& folder) {
  try {
    return db.exists("SELECT 1 FROM metadata WHERE key = ?", mark_of(kWanted, folder + "/"));
  } catch (const DatabaseError&) {
    return false;
  }
}

bool is_reading_wanted(const Connection& db, const std::string& folder) {
  const auto has_mark = [&](std::string_view kind) {
    return db.exists("SELECT 1 FROM metadata WHERE key >= ? AND key < ?", mark_of(kind, folder + "/"),
                     mark_of(kind, folder + "0"));
  };
  try {
    return has_mark(kWanted) || has_mark(kBegun) ||
           db.exists(
               "SELECT 1 FROM file_index WHERE file_path >= ? AND file_path < ? AND extraction_version != ?",
               folder + "/", folder + "0", kNeverRead);
  } catch (const DatabaseError&) {
    return false;
  }
}

}  // namespace quorva
