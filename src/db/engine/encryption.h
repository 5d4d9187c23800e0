// Turning the plain database file into an encrypted one (SQLCipher) while the program runs.
#pragma once

#include <filesystem>
#include <string>

namespace quorva {

// The first bytes as they lie on the disk. Empty for a missing or unreadable file and for a shorter one.
std::string database_head(const std::filesystem::path& path, size_t size);

bool database_file_is_encrypted(const std::filesystem::path& path);

// Whoever uses the database of this process waits meanwhile and goes on with the encrypted one. Whatever goes
// wrong, the plain file stays in use as it was; then, and when another program has the file open, it throws
// Error with a text for the user.
void migrate_to_encrypted(const std::filesystem::path& path, const std::string& key);

}  // namespace quorva
