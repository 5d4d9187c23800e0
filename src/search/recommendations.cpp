#include "search/recommendations.h"

#include <optional>

#include "base/text.h"

namespace quorva::search {
namespace {

std::optional<std::string> query_random_entity_name(const Connection& db, const char* kind) {
  try {
    return db.first(
        "SELECT name FROM entities WHERE kind = ? AND tombstone = 0 ORDER BY RANDOM() LIMIT 1",
        [](const Row& row) { return row.text(0); }, kind);
  } catch (const DatabaseError&) {
    return std::nullopt;  // One example fewer.
  }
}

}  // namespace

std::vector<std::string> random_entity_examples(const Connection& db, uint64_t limit) {
  std::vector<std::string> examples;
  if (const auto name = query_random_entity_name(db, "person"))
    examples.push_back("documents mentioning " + *name);
  if (const auto name = query_random_entity_name(db, "organization"))
    examples.push_back("files related to " + *name);
  if (const auto name = query_random_entity_name(db, "financial"))
    examples.push_back("documents with amount " + *name);
  if (const auto name = query_random_entity_name(db, "date")) examples.push_back("files from " + *name);
  if (const auto name = query_random_entity_name(db, "document"))
    examples.push_back("find all " + to_lower(*name) + "s");
  if (examples.size() > limit) examples.resize(limit);
  return examples;
}

}  // namespace quorva::search
