#include "db/engine/encryption.h"

#include <sqlite3.h>

#include "base/log.h"
#include "db/engine/failures.h"
#include "db/engine/handle.h"
#include "os/system_error.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;

// From here until `plain` is closed no other program can open the file, and all that was written lies in the
// file itself. A write-ahead log that was still there at the rename would be played into the encrypted file.
void take_alone(sqlite3* plain, const fs::path& path) {
  try {
    run_batch(plain,
              "PRAGMA locking_mode = EXCLUSIVE;"
              "PRAGMA journal_mode = DELETE;"
              "BEGIN EXCLUSIVE; COMMIT;");
  } catch (const DatabaseError& error) {
    if ((error.code & 0xff) != SQLITE_BUSY) throw;
    throw Error(kDatabaseInUse);
  }
  for (const char* side_file : {"-wal", "-shm", "-journal"}) {
    std::error_code failed;
    fs::remove(path.string() + side_file, failed);
    if (failed) throw Error(sentence_of(failed));
  }
}

void export_encrypted(sqlite3* plain, const fs::path& copy, const std::string& key) {
  create_private_file(copy);
  run_batch(plain, "ATTACH DATABASE " + sql_literal(copy.string()) + " AS encrypted KEY " + sql_literal(key) +
                       ";"
                       "PRAGMA encrypted.journal_mode = OFF;"  // A copy that isn't finished is thrown away.
                       "SELECT sqlcipher_export('encrypted');"
                       "DETACH DATABASE encrypted;");
  if (std::error_code failed = flush_to_disk(copy)) throw Error(sentence_of(failed));
}

void replace_with_encrypted(const fs::path& path, const fs::path& copy, const std::string& key) {
  const Engine plain = open_engine(path, SQLITE_OPEN_READWRITE);
  take_alone(plain.get(), path);
  try {
    export_encrypted(plain.get(), copy, key);
  } catch (const Error& error) {
    throw Error(kNotEncrypted, {{"cause", error.sentence()}});
  }
  std::error_code failed;
  fs::rename(copy, path, failed);
  if (failed) throw Error(kNotReplaced, {{"cause", sentence_of(failed)}});
  failed = flush_to_disk(path.parent_path());
  if (failed) log_warn("The folder of the encrypted database was not flushed: {}", failed.message());
}

}  // namespace

std::string database_head(const fs::path& path, size_t size) {
  std::string head(size, '\0');
  try {
    // Read through the engine: if we opened and closed the file ourselves, the system would drop the locks
    // that this process has on it.
    const Engine engine = open_engine(path, SQLITE_OPEN_READONLY);
    sqlite3_file* file = nullptr;
    sqlite3_file_control(engine.get(), "main", SQLITE_FCNTL_FILE_POINTER, &file);
    if (file && file->pMethods &&
        file->pMethods->xRead(file, head.data(), static_cast<int>(size), 0) == SQLITE_OK)
      return head;
  } catch (const DatabaseError&) {  // Without a file there is no head.
  }
  return "";
}

bool database_file_is_encrypted(const fs::path& path) {
  constexpr std::string_view kPlainHead{"SQLite format 3\0", 16};
  const std::string head = database_head(path, kPlainHead.size());
  return !head.empty() && head != kPlainHead;
}

void migrate_to_encrypted(const fs::path& path, const std::string& key) {
  replace_database_file(path, [&](const fs::path& file, const DatabaseKey&) {
    const fs::path copy = fs::path(file).replace_extension("db.encrypted");
    std::error_code ignored;
    fs::remove(copy, ignored);  // What a try that was cut off has left would make every later one fail.
    try {
      replace_with_encrypted(file, copy, key);
    } catch (...) {
      fs::remove(copy, ignored);
      throw;
    }
    return key;
  });
}

}  // namespace quorva
