#include "knowledge/graph/entity_text_row.h"

namespace quorva {

// A damaged index must not keep an entity from being stored, so its failures are let pass. The probe of the
// search tells about them.
void swap_entity_text_row(const Connection& db, std::string_view entity_id,
                          const std::function<void()>& change) {
  const auto put_in = [&] {
    db.try_run(
        "INSERT INTO entities_fts (rowid, name, properties)"
        " SELECT rowid, name, properties FROM entities WHERE id = ? AND tombstone = 0",
        entity_id);
  };
  db.transaction([&] {
    db.try_run(
        "INSERT INTO entities_fts (entities_fts, rowid, name, properties)"
        " SELECT 'delete', rowid, name, properties FROM entities WHERE id = ? AND tombstone = 0",
        entity_id);
    try {
      change();
    } catch (...) {
      put_in();  // The caller's own transaction may go on.
      throw;
    }
    put_in();
  });
}

}  // namespace quorva
