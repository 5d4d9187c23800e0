// The copy of the firm's document categories on this computer. All of these throw Error.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <unordered_set>
#include <vector>

#include "db/engine/database.h"
#include "json/record.h"

namespace quorva::clio {

// As Clio tells it.
struct DocumentCategory {
  int64_t id = 0;
  std::optional<std::string> name;
  static const json::Record record;
};

// As the pages and the model see it.
struct ClioCategory {
  std::string id;
  std::string name;
  static const json::Record record;
};

// All or none. Those without a name are left out.
void upsert_clio_document_categories(const Connection& db, const std::vector<DocumentCategory>& categories);
void remove_other_categories(const Connection& db, const std::unordered_set<std::string>& kept_ids);
std::vector<ClioCategory> list_clio_document_categories(const Connection& db);  // By name.

}  // namespace quorva::clio
