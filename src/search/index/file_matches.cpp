#include "search/index/file_matches.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "base/text.h"
#include "os/file_facts.h"
#include "search/index/query_words.h"

namespace quorva::search {
namespace {

constexpr int64_t kMostRanked = 2000;
constexpr int64_t kAll = -1;

Error unavailable(const DatabaseError& error) {
  return Error(fmt::format("Local file index is unavailable: {}", error.what()));
}

// Paths are fetched last, for the winners only: their rows hold the excerpts, too.
std::vector<GraphFileHit> rank_matches(const Connection& db, const std::string& expression, int64_t ranked,
                                       int64_t limit) {
  return db.all(
      R"sql(
        SELECT path, score FROM (
          SELECT id, score FROM (
            SELECT rowid AS id, bm25(file_fts, 10.0, 4.0, 1.0) AS score FROM file_fts
            WHERE file_fts MATCH ? LIMIT ?)
          ORDER BY score, id LIMIT ?) best
        JOIN file_search USING (id) ORDER BY score, id)sql",
      [](const Row& row) { return file_hit(row.text(0), std::abs(row.real(1))); }, expression, ranked, limit);
}

bool has_too_many_matches(const Connection& db, const std::string& expression) {
  return db.exists("SELECT 1 FROM file_fts WHERE file_fts MATCH ? LIMIT 1 OFFSET ?", expression, kMostRanked);
}

std::vector<GraphFileHit> typeahead_matches(const Connection& db, const std::string& expression,
                                            int64_t limit) {
  if (!has_too_many_matches(db, expression)) return rank_matches(db, expression, kAll, limit);

  std::vector<GraphFileHit> hits =
      rank_matches(db, fmt::format("name : ({})", expression), kMostRanked, limit);
  if (std::ssize(hits) == limit) return hits;
  for (GraphFileHit& hit : rank_matches(db, expression, kMostRanked - std::ssize(hits), limit)) {
    const bool is_new = std::ranges::find(hits, hit.file_path, &GraphFileHit::file_path) == hits.end();
    if (is_new && std::ssize(hits) < limit) hits.push_back(std::move(hit));
  }
  return hits;
}

// "tax retu*" for "Tax retu". In lower case no word is an operator.
std::string prefix_expression(std::string_view query) {
  std::string expression;
  for (const std::string_view word : words(searched_part(query))) expression += to_lower(word) + ' ';
  if (!expression.empty()) expression.back() = '*';
  return expression;
}

}  // namespace

std::vector<GraphFileHit> best_file_matches(const Connection& db, const std::string& expression,
                                            int64_t limit) {
  try {
    return rank_matches(db, expression, kAll, limit);
  } catch (const DatabaseError& error) {
    throw unavailable(error);
  }
}

std::vector<GraphFileHit> typeahead_files(Database& database, std::string_view query, uint64_t limit) {
  const std::string expression = prefix_expression(query);
  if (expression.empty()) return {};
  try {
    std::vector<GraphFileHit> hits = typeahead_matches(database, expression, row_limit(limit));
    drop_missing_files(hits);
    return hits;
  } catch (const DatabaseError& error) {
    throw unavailable(error);
  }
}

void drop_missing_files(std::vector<GraphFileHit>& hits) {
  std::erase_if(hits, [](const GraphFileHit& hit) { return !file_facts_behind_links(hit.file_path); });
}

}  // namespace quorva::search
