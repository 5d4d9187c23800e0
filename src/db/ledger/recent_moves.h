// What the watcher of a folder asks the ledger, to tell the program's own moves from a person's. A question
// that fails counts as "no".
#pragma once

#include <string_view>

#include "db/engine/database.h"

namespace quorva {

bool is_path_in_ledger(const Connection& db, std::string_view path);  // As a source or as a target.
// The very file with that identity (see history/ledger/identity.h), whether it was put back or not.
bool was_moved_from(const Connection& db, std::string_view path, std::string_view identity);
bool was_moved_to(const Connection& db, std::string_view path, std::string_view identity);
bool is_file_in_ledger(const Connection& db, std::string_view identity);
// A program has saved the file as a new one in its place. This alone changes its rows. Throws DatabaseError.
void follow_saved_file(const Connection& db, std::string_view old_identity, std::string_view identity);

// Whether a run may go on with that entry: it is closed, and nothing was undone, restored or reverted after
// that stored time.
bool may_go_on_with(const Connection& db, std::string_view session_id, std::string_view stored_time);

}  // namespace quorva
