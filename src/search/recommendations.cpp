/*
 * Fills one sentence pattern for each kind of entity with a name drawn from the database, until
 * the limit is reached.
 */
#include "search/recommendations.h"

#include <fmt/format.h>

#include "base/text.h"

namespace quorva::search {

std::vector<std::string> random_entity_examples(const Connection& db, uint64_t limit) {
  // Tried in this order, so a low limit favours the first kinds. With a limit of 2 and no person
  // known, organization and financial get their turn.
  constexpr std::pair<const char*, const char*> kExamples[] = {{"person", "documents mentioning {}"},
                                                               {"organization", "files related to {}"},
                                                               {"financial", "documents with amount {}"},
                                                               {"date", "files from {}"},
                                                               {"document", "find all {}s"}};
  std::vector<std::string> examples;
  for (const auto& [kind, example] : kExamples) {
    if (examples.size() == limit) break;
    // Caught inside the loop, so a failed query costs its own kind and the next is still tried.
    try {
      const auto name = db.first(
          "SELECT name FROM entities WHERE kind = ? AND tombstone = 0 ORDER BY RANDOM() LIMIT 1",
          [](const Row& row) { return row.text(0); }, kind);
      // A document's name is a common noun within the sentence: "Invoice" gives "find all
      // invoices".
      if (name)
        examples.push_back(fmt::format(fmt::runtime(example),
                                       std::string_view(kind) == "document" ? to_lower(*name) : *name));
    } catch (const DatabaseError&) {
      // One example fewer.
    }
  }
  return examples;
}

}  // namespace quorva::search
