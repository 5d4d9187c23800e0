// For a database file that SQLite takes for damaged. It says so, too, when the disk fails to give a page, so
// nobody may act on its word alone:
//
//   catch (const DatabaseError& error) {
//     if (!says_damaged(error)) throw;
//     read_through(file);  // Throws when it is the disk.
//     ...                  // Open it once more. Only if that fails, too:
//     set_database_aside(file);
#pragma once

#include <filesystem>

namespace quorva {

class DatabaseError;

bool says_damaged(const DatabaseError& error);

// Reads the file and its log (-wal) from the first byte to the last. Throws Error when the disk fails.
void read_through(const std::filesystem::path& database);

// Renames the file together with its log, which may hold the newest rows; beside a new file SQLite would
// delete it. Nobody may have the database open. Answers its new place. Throws Error.
std::filesystem::path set_database_aside(const std::filesystem::path& database);

}  // namespace quorva
