/*
 * Each question here is a single existence query whose DatabaseError ends as false, while the one
 * update lets it through to the caller.
 */
#include "db/ledger/recent_moves.h"

namespace quorva {

bool is_path_in_ledger(const Connection& db, std::string_view path) {
  try {
    return db.exists("SELECT 1 FROM file_operations WHERE source_path = ?1 OR target_path = ?1 LIMIT 1",
                     path);
  } catch (const DatabaseError&) {
    return false;
  }
}

bool was_moved_from(const Connection& db, std::string_view path, std::string_view identity) {
  try {
    return db.exists("SELECT 1 FROM file_operations WHERE source_path = ? AND identity = ?", path, identity);
  } catch (const DatabaseError&) {
    return false;
  }
}

bool was_moved_to(const Connection& db, std::string_view path, std::string_view identity) {
  try {
    // Only a move that still stands counts: once it is undone, the file is not expected at its
    // target, though its source still answers above.
    return db.exists("SELECT 1 FROM file_operations WHERE target_path = ? AND identity = ? AND undone = 0",
                     path, identity);
  } catch (const DatabaseError&) {
    return false;
  }
}

bool is_file_in_ledger(const Connection& db, std::string_view identity) {
  try {
    return db.exists("SELECT 1 FROM file_operations WHERE identity = ?", identity);
  } catch (const DatabaseError&) {
    return false;
  }
}

void follow_saved_file(const Connection& db, std::string_view old_identity, std::string_view identity) {
  db.run("UPDATE file_operations SET identity = ?2 WHERE identity = ?1", old_identity, identity);
}

bool may_go_on_with(const Connection& db, std::string_view session_id, std::string_view stored_time) {
  try {
    // Any later session of another kind than 'sort' rules it out, so 'duplicates' and 'rename' do
    // so as well as 'undo'. The comparison is strict and between texts: the time must be written
    // as created_at is, and a session of that very time does not count.
    return db.exists(
        R"sql(
          SELECT 1 FROM sort_sessions WHERE id = ? AND status = 'completed' AND NOT EXISTS (
            SELECT 1 FROM sort_sessions WHERE created_at > ? AND session_type <> 'sort'))sql",
        session_id, stored_time);
  } catch (const DatabaseError&) {
    return false;
  }
}

}  // namespace quorva
