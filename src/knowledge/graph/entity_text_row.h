// The entities' full-text index, entities_fts. No trigger keeps it, and FTS5 can only take out a row whose
// values it is told exactly. So whatever adds, renames, deletes or revives an entity does it in here:
//
//   swap_entity_text_row(db, id, [&] { db.run("UPDATE entities SET name = ? WHERE id = ?", name, id); });
#pragma once

#include <functional>
#include <string_view>

#include "db/engine/database.h"

namespace quorva {

// Takes the entity's row out, runs `change`, and puts the new row in. Only a live entity has a row, so it may
// be missing or deleted before or after. When `change` throws, the row is put back.
void swap_entity_text_row(const Connection& db, std::string_view entity_id,
                          const std::function<void()>& change);

}  // namespace quorva
