#include "db/rules.h"

namespace quorva {

std::vector<ScopedRule> enabled_rules_with_folder(const Connection& db) {
  return db.all_readable(
      "SELECT name, scope_folder_path FROM rules"
      " WHERE enabled = 1 AND trim(coalesce(scope_folder_path, '')) <> ''",
      [](const Row& row) {
        return ScopedRule{row.text(0), row.text(1)};
      });
}

}  // namespace quorva
