#include "search/index/local_search.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <cmath>
#include <map>

#include "base/log.h"
#include "base/patterns.h"
#include "base/text.h"
#include "knowledge/graph/fts_query.h"
#include "search/index/file_matches.h"
#include "search/index/query_words.h"

namespace quorva::search {
namespace {

constexpr uint64_t kRowsPerHit = 5;
constexpr double kScoreOfPartialName = 1.0;

struct Mention {
  EntityBrief entity;
  std::string path;
  double score = 0;
};

Mention read_mention(const Row& row) {
  return {read_entity_brief(row), row.text(3), std::abs(row.real(4))};
}

// Each file once, with the sum of its mentions' scores.
std::vector<GraphFileHit> group_by_file(std::vector<Mention> mentions) {
  std::vector<GraphFileHit> hits;
  std::map<std::string, size_t> places;
  for (Mention& mention : mentions) {
    const auto [place, is_new] = places.try_emplace(mention.path, hits.size());
    if (is_new) hits.push_back(file_hit(mention.path, 0));
    GraphFileHit& hit = hits[place->second];
    hit.score += mention.score;
    const bool is_listed = std::ranges::any_of(hit.matched_entities, [&](const EntityBrief& listed) {
      return listed.name == mention.entity.name && listed.kind == mention.entity.kind;
    });
    if (!is_listed) hit.matched_entities.push_back(std::move(mention.entity));
  }
  return hits;
}

std::vector<GraphFileHit> by_entity_words(const Connection& db, const std::string& expression, int64_t rows) {
  try {
    return group_by_file(db.all(
        R"sql(
          SELECT e.name, e.kind, e.properties, COALESCE(m.source_file_path, e.source_file_path) AS file, rank
          FROM entities_fts JOIN entities e ON e.rowid = entities_fts.rowid
          LEFT JOIN entity_mentions m ON m.entity_id = e.id
          WHERE entities_fts MATCH ? AND e.tombstone = 0 AND file IS NOT NULL ORDER BY rank LIMIT ?)sql",
        read_mention, expression, rows));
  } catch (const DatabaseError& error) {
    // Mostly a "-" or "," in the query. Only the code is logged: the engine's text repeats what was typed.
    log_warn("[search] FTS5 query failed (falling back to LIKE): code {}", error.code);
    return {};
  }
}

// The whole query, then its longer pieces; an amount also without its "$".
std::vector<std::string> like_terms(const std::string& query) {
  static const FixedPattern kPiece(R"(\S+)");
  std::vector<std::string> terms{query};
  const auto add = [&](std::string_view term) {
    if (!term.empty() && std::ranges::find(terms, term) == terms.end()) terms.emplace_back(term);
  };
  for (const PatternMatch& match : kPiece->find_all(query)) {
    const std::string_view piece = match.groups[0];
    if (is_stop_word(to_lower(piece))) continue;
    if (piece.starts_with('$') || piece.find(',') != piece.npos || piece.size() > 2) add(piece);
    if (piece.starts_with('$')) add(piece.substr(1));
  }
  return terms;
}

std::vector<GraphFileHit> by_partial_entity_names(Database& database, const std::string& query,
                                                  int64_t rows) {
  std::vector<Mention> mentions;
  for (const std::string& term : like_terms(query)) {
    std::ranges::move(Connection(database).all_readable(
                          R"sql(
          SELECT e.name, e.kind, e.properties, COALESCE(m.source_file_path, e.source_file_path) AS file, 0.0
          FROM entities e LEFT JOIN entity_mentions m ON m.entity_id = e.id
          WHERE e.tombstone = 0 AND (e.name LIKE ?1 OR e.properties LIKE ?1) AND file IS NOT NULL LIMIT ?2)sql",
                          read_mention, '%' + term + '%', rows),
                      std::back_inserter(mentions));
    if (std::ssize(mentions) >= rows) break;
  }
  std::vector<GraphFileHit> hits = group_by_file(std::move(mentions));
  for (GraphFileHit& hit : hits) hit.score = kScoreOfPartialName;
  return hits;
}

std::vector<GraphFileHit> by_file_words(Database& database, std::string_view query, int64_t rows) {
  const std::vector<std::string> tokens = unique_query_tokens(query);
  if (tokens.empty()) return {};
  const std::vector<std::string> telling = drop_stopwords(tokens);
  return best_file_matches(database, fmt::to_string(fmt::join(telling.empty() ? tokens : telling, " OR ")),
                           rows);
}

}  // namespace

std::vector<GraphFileHit> search_graph_and_files(Database& database, std::string_view query, uint64_t limit) {
  // A NUL would end a LIKE pattern, and what is left of that may match everything.
  const std::string typed = replace_each(to_valid_utf8(searched_part(query)), '\0', ' ');
  const std::string expression = fts_query_text(typed);
  if (expression.empty()) return {};
  const int64_t rows = row_limit(limit, kRowsPerHit);

  std::vector<GraphFileHit> hits;
  std::map<std::string, size_t> places;
  const auto add_new = [&](std::vector<GraphFileHit> more, bool raises_score = false) {
    for (GraphFileHit& hit : more) {
      const auto [place, is_new] = places.try_emplace(hit.file_path, hits.size());
      if (is_new) {
        hits.push_back(std::move(hit));
      } else if (raises_score) {
        double& score = hits[place->second].score;
        score = std::max(score, hit.score);
      }
    }
  };
  add_new(by_entity_words(database, expression, rows));
  add_new(by_partial_entity_names(database, typed, rows));
  // A file that has the words must not come after the others that have them because it also names an entity.
  add_new(by_file_words(database, typed, rows), /*raises_score=*/true);

  drop_missing_files(hits);
  std::ranges::stable_sort(hits, std::greater(), &GraphFileHit::score);
  if (hits.size() > limit) hits.resize(limit);
  return hits;
}

}  // namespace quorva::search
