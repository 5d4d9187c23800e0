/*
 * Copies Clio's document categories into one SQLite table and reads them back sorted by name. The
 * numbers that Clio gives as ids become text on the way in, so a set of ids to keep must hold the
 * same decimal text. Both writers run in a transaction: a failure partway changes nothing.
 */
#include "clio/index/categories.h"

#include "base/clock.h"
#include "clio/api/failures.h"
#include "db/or_throw.h"

namespace quorva::clio {

const json::Record DocumentCategory::record{
    "DocumentCategory",
    json::field("id", &DocumentCategory::id),
    json::field("name", &DocumentCategory::name).defaulted(),
};

const json::Record ClioCategory::record{
    "ClioCategory",
    json::field("id", &ClioCategory::id),
    json::field("name", &ClioCategory::name),
};

void upsert_clio_document_categories(const Connection& db, const std::vector<DocumentCategory>& categories) {
  const std::string now = time_text(wall_now());
  or_throw(kRecordsFailed, {{"step", "upsert category"}}, [&] {
    db.transaction([&] {
      for (const auto& [id, name] : categories) {
        // A category that comes without a name is passed over, not removed: a row stored earlier
        // under its id keeps its old name.
        if (name.value_or("").empty()) continue;
        db.run("INSERT OR REPLACE INTO clio_document_categories (id, name, updated_at) VALUES (?, ?, ?)",
               std::to_string(id), name, now);
      }
    });
  });
}

void remove_other_categories(const Connection& db, const std::unordered_set<std::string>& kept_ids) {
  or_throw(kRecordsFailed, {{"step", "remove category"}}, [&] {
    db.transaction([&] {
      // The list is complete before the first deletion. An empty set of ids removes every row.
      for (const ClioCategory& category : list_clio_document_categories(db)) {
        if (kept_ids.contains(category.id)) continue;
        db.run("DELETE FROM clio_document_categories WHERE id = ?", category.id);
      }
    });
  });
}

std::vector<ClioCategory> list_clio_document_categories(const Connection& db) {
  return or_throw(kRecordsFailed, {{"step", "read row"}}, [&] {
    return db.all("SELECT id, name FROM clio_document_categories ORDER BY name", [](const Row& row) {
      return ClioCategory{row.text(0), row.text(1)};
    });
  });
}

}  // namespace quorva::clio
