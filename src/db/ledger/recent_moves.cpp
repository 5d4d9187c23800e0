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

bool has_undo_since(const Connection& db, std::string_view stored_time) {
  try {
    return db.exists("SELECT 1 FROM sort_sessions WHERE created_at > ? AND session_type <> 'sort' LIMIT 1",
                     stored_time);
  } catch (const DatabaseError&) {
    return true;
  }
}

}  // namespace quorva
