/*
 * Tells damage from other database errors, remembers it across starts, checks a file and moves it
 * out of the way. The memory is an empty file beside the database, whose mere presence counts
 * until forget_damage() removes it. Two checks complement each other: look_through() asks SQLite
 * about the structure, while read_through() only finds out whether the disk still gives every
 * byte.
 */
#include "db/engine/damage.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <sqlite3.h>
#include <unistd.h>

#include <atomic>
#include <cstdio>
#include <string>
#include <vector>

#include "db/engine/database.h"
#include "os/file_descriptor.h"
#include "os/file_store.h"
#include "os/system_error.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

std::atomic<size_t> times_met = 0;

fs::path log_of(const fs::path& database) {
  return database.string() + "-wal";
}

fs::path note_of(const fs::path& database) {
  return database.string() + ".damaged";
}

// False when it isn't there.
bool rename_if_there(const fs::path& from, const fs::path& to) {
  if (rename(from.c_str(), to.c_str()) == 0) return true;
  if (errno != ENOENT) throw system_error();
  return false;
}

}  // namespace

bool says_damaged(const DatabaseError& error) {
  // Extended codes keep the primary one in their low 8 bits: SQLITE_CORRUPT_INDEX is 779, and 779
  // & 0xff is 11, SQLITE_CORRUPT.
  const int kind = error.code & 0xff;  // The primary result code.
  return kind == SQLITE_NOTADB || kind == SQLITE_CORRUPT;
}

void note_damage(const char* database) noexcept {
  ++times_met;
  // A database in memory has no file name. It is counted but leaves no note.
  if (!database || !*database) return;
  // Not by os/file_store: it may wait for the disk, and whoever fails holds the database.
  FileDescriptor(open((std::string(database) + ".damaged").c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0600));
}

size_t times_damage_was_met() {
  return times_met;
}

bool is_damage_noted(const fs::path& database) {
  return fs::exists(note_of(database));
}

void forget_damage(const fs::path& database) {
  remove_file(note_of(database));
}

void look_through(const Connection& db, std::string_view table) {
  const auto finding = db.first(fmt::format("PRAGMA quick_check ({})", table.empty() ? "1" : table),
                                [](const Row& row) { return row.text(0); });
  // A sound database answers with the single row "ok"; an answer without rows counts as damage,
  // too.
  if (finding != "ok") throw DatabaseError(SQLITE_CORRUPT, finding.value_or("nothing was found"));
}

void read_through(const fs::path& database) {
  std::vector<char> part(1024 * 1024);
  for (const fs::path& file : {database, log_of(database)}) {
    const FileDescriptor in(open(file.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
    if (!in && errno == ENOENT) continue;
    if (!in) throw system_error();
    ssize_t got;
    while ((got = read(in.get(), part.data(), part.size())) != 0) {
      if (got < 0 && errno != EINTR) throw system_error();
    }
  }
}

fs::path set_database_aside(const fs::path& database, const char* ending) {
  fs::path aside;
  // The log's name must be free as well, or the rename below would replace a log left from an
  // earlier time.
  for (int number = 1; aside.empty() || fs::exists(aside) || fs::exists(log_of(aside)); ++number) {
    aside = fmt::format("{}{}{}", database.string(), ending, number);
  }
  rename_if_there(log_of(database),
                  log_of(aside));  // First: after a kill in between, it lies beside no new file.
  rename_if_there(database, aside);
  // This is only SQLite's index of the log, which it builds anew from the log when needed.
  fs::remove(database.string() + "-shm");
  // Until the folder is flushed, a power cut could undo the renames.
  if (const auto error = flush_folder(folder_of(database))) throw system_error(error.value());
  return aside;
}

}  // namespace quorva
