// For a database file that SQLite takes for damaged. It says so, too, when the disk fails to give a page, so
// nobody may act on its word alone: open_or_rescue() in rescue.h looks twice.
#pragma once

#include <filesystem>
#include <string_view>

namespace quorva {

class Connection;
class DatabaseError;

bool says_damaged(const DatabaseError& error);

// Damage that is met while the program runs is noted beside the file, and the next start looks through all of
// it. Any DatabaseError does so by itself.
void note_damage(const char* database) noexcept;
size_t times_damage_was_met();  // Since the program began, in any database.
bool is_damage_noted(const std::filesystem::path& database);
void forget_damage(const std::filesystem::path& database);

// Throws DatabaseError when any page of the file, or of one table and its indexes, is damaged. Takes seconds
// when that is large.
void look_through(const Connection& db, std::string_view table = "");

// Reads the file and its log (-wal) from the first byte to the last. Throws Error when the disk fails.
void read_through(const std::filesystem::path& database);

// Renames the file together with its log, which may hold the newest rows; beside a new file SQLite would
// delete it. Nobody may have the database open. Answers its new place. Throws Error.
std::filesystem::path set_database_aside(const std::filesystem::path& database,
                                         const char* ending = ".unreadable-");

}  // namespace quorva
