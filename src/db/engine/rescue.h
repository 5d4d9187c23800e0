// The way out of a damaged database file: a new one takes over all that can be read of it, and the old one is
// kept aside. It needs as much room on the disk as the old one. An encrypted file stays encrypted.
#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "db/engine/damaged_file.h"
#include "db/engine/database.h"

namespace quorva {

// Opens the file with its key, if it has one.
using OpenDatabase = std::function<std::shared_ptr<Database>(const std::optional<std::string>& key)>;

// `open` throws what says_damaged() when it comes upon damage. Then the file is rescued and opened again.
// What this still throws so is no database, or has another key. After any other failure, such as a full disk
// or one that can't be read, the file is as it was, and the next start may try again. So it is, too, when
// rows of the table `needed` are lost.
std::shared_ptr<Database> open_or_rescue(const std::filesystem::path& file, const OpenDatabase& open,
                                         const std::string& needed = "");

// The same for a database in use; everybody else waits. The virtual tables `left_out` are made anew. Throws
// Error.
void rescue_running(Database& database, const std::vector<std::string>& left_out);

// Copies what leads to all else: the schema, and the first page, into a file beside the database.
// open_or_rescue() does this; whoever adds tables later does it again.
void keep_for_rescue(Database& database);

// Removes those that a rescue has kept aside. They still hold what the person has deleted since.
void remove_damaged_databases(Database& database);

// What a table has lost in a rescue. It is answered once.
std::vector<LostRow> take_lost_rows(const Connection& db, std::string_view table);

}  // namespace quorva
