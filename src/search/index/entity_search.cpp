/*
 * Turns a query into one FTS5 expression and reads the entities that match. Each part between " OR
 * " becomes an AND of its words, and the parts are joined again by OR, which binds weaker.
 */
#include "search/index/entity_search.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>

#include "base/text.h"

namespace quorva::search {

std::string entity_expression(const std::vector<SearchWord>& words) {
  std::vector<std::string> expressions;
  for (const SearchWord& word : words) {
    // A quote inside would end the FTS5 string early.
    std::vector<std::string> ways{fmt::format("\"{}\"", replace_each(word.typed, '"', ' '))};
    // 7 May 2023 adds "2023 05 07"; a date without year or day adds nothing.
    for (const auto& [year, month, day] : word.dates) {
      // As a model writes it into the properties.
      if (year && day) ways.push_back(fmt::format("\"{} {:02} {:02}\"", year, month, day));
    }
    expressions.push_back(fmt::format("({})", fmt::join(ways, " OR ")));
  }
  return fmt::format("{}", fmt::join(expressions, " AND "));
}

std::vector<EntityRecord> search_entities(Database& database, std::string_view query, uint64_t limit) {
  constexpr std::string_view kOr = " OR ";
  const std::string typed = replace_each(to_valid_utf8(searched_part(query)), '\0', ' ');
  std::vector<std::string> ways;
  for (std::string_view rest = typed; !rest.empty();) {
    const std::string_view way = rest.substr(0, rest.find(kOr));
    // The last part has no " OR " behind it, so the cut is held to what is left: "Ann OR Bob"
    // drops 7, then 3.
    rest.remove_prefix(std::min(rest.size(), way.size() + kOr.size()));
    const auto words = telling_words(typed_words(way), [](const SearchWord&) { return true; });
    if (!words.empty()) ways.push_back(entity_expression(words));
  }
  if (ways.empty()) return {};
  // SQLite looks up a bare entity_mentions in temp before main, so mentions that only main has
  // don't count as seen.
  return Connection(database).all(
      R"sql(
        SELECT e.id, e.name, e.kind, e.properties, e.source_file_path, NULL
        FROM entities_fts JOIN entities e ON e.rowid = entities_fts.rowid
        WHERE entities_fts MATCH ? AND e.tombstone = 0
          AND (EXISTS (SELECT 1 FROM entity_mentions WHERE entity_id = e.id)
               OR NOT EXISTS (SELECT 1 FROM main.entity_mentions WHERE entity_id = e.id))
        ORDER BY rank LIMIT ?)sql",
      read_entity_record, fmt::format("{}", fmt::join(ways, " OR ")), row_limit(limit));
}

}  // namespace quorva::search
