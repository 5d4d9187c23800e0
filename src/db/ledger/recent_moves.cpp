#include "db/ledger/recent_moves.h"

namespace quorva {

bool recently_moved_by_app(const Connection& db, std::string_view target_path, WallTime since) {
  try {
    return db.exists("SELECT 1 FROM file_operations WHERE target_path = ?1 AND created_at >= ?2 LIMIT 1",
                     target_path, time_text(since));
  } catch (const DatabaseError&) {
    return false;
  }
}

bool is_path_in_ledger(const Connection& db, std::string_view path) {
  try {
    return db.exists("SELECT 1 FROM file_operations WHERE source_path = ?1 OR target_path = ?1 LIMIT 1",
                     path);
  } catch (const DatabaseError&) {
    return false;
  }
}

}  // namespace quorva
