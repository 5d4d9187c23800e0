#include "db/engine/damage.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <sqlite3.h>
#include <unistd.h>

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

fs::path log_of(const fs::path& database) {
  return database.string() + "-wal";
}

// False when it isn't there.
bool rename_if_there(const fs::path& from, const fs::path& to) {
  if (rename(from.c_str(), to.c_str()) == 0) return true;
  if (errno != ENOENT) throw system_error();
  return false;
}

}  // namespace

bool says_damaged(const DatabaseError& error) {
  const int kind = error.code & 0xff;  // The primary result code.
  return kind == SQLITE_NOTADB || kind == SQLITE_CORRUPT;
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

fs::path set_database_aside(const fs::path& database) {
  fs::path aside;
  for (int number = 1; aside.empty() || fs::exists(aside) || fs::exists(log_of(aside)); ++number) {
    aside = fmt::format("{}.unreadable-{}", database.string(), number);
  }
  rename_if_there(log_of(database),
                  log_of(aside));  // First: after a kill in between, it lies beside no new file.
  rename_if_there(database, aside);
  fs::remove(database.string() + "-shm");
  if (const auto error = flush_folder(folder_of(database))) throw system_error(error.value());
  return aside;
}

}  // namespace quorva
