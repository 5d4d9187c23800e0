#include "search/index/local_search.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <set>
#include <span>

#include "base/log.h"
#include "base/patterns.h"
#include "base/text.h"
#include "knowledge/graph/file_views.h"
#include "os/file_facts.h"
#include "search/index/entity_search.h"
#include "search/index/query_words.h"

namespace quorva::search {
namespace {

constexpr uint64_t kRowsPerHit = 5;
constexpr double kFusionDamping = 60;

// A person's confidence in it, and the like, are no words by which anybody looks for an entity.
constexpr const char* kDescription =
    "CASE WHEN json_valid(e.properties) THEN json_extract(e.properties, '$.description') END";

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

struct EntityHits {
  std::vector<GraphFileHit> files;
  bool is_all = false;  // There are no more rows.
};

EntityHits by_entity_words(const Connection& db, const std::vector<SearchWord>& wanted, int64_t rows) {
  std::vector<Mention> mentions;
  int64_t seen = 0;
  try {
    db.each(
        fmt::format(R"sql(
          SELECT e.name, e.kind, e.properties, COALESCE(m.source_file_path, e.source_file_path) AS file, rank, {}
          FROM entities_fts JOIN entities e ON e.rowid = entities_fts.rowid
          LEFT JOIN entity_mentions m ON m.entity_id = e.id
          WHERE entities_fts MATCH ? AND e.tombstone = 0 AND file IS NOT NULL ORDER BY rank LIMIT ?)sql",
                    kDescription),
        [&](const Row& row) {
          ++seen;
          if (has_words(row.text(0) + ' ' + row.maybe_text(5).value_or(""), wanted))
            mentions.push_back(read_mention(row));
        },
        entity_expression(wanted), rows);
  } catch (const DatabaseError& error) {
    // Only the code is logged: the engine's text may repeat what was typed.
    log_warn("[search] FTS5 query failed (falling back to LIKE): code {}", error.code);
  }
  return {group_by_file(std::move(mentions)), seen < rows};
}

constexpr std::pair<std::string_view, std::string_view> kCurrencies[] = {
    {"EUR", "€"}, {"USD", "$"}, {"GBP", "£"}, {"JPY", "¥"}};

// The whole query, then its longer words and signs of currencies.
std::vector<std::string> like_terms(const std::string& query, const std::vector<SearchWord>& words) {
  std::vector<std::string> terms{query};
  for (const SearchWord& word : words) {
    if (word.typed.size() > 2 && word.typed != query) terms.push_back(word.typed);
  }
  for (const auto& [code, sign] : kCurrencies) {
    if (query.find(sign) != query.npos && query != sign) terms.emplace_back(sign);
  }
  return terms;
}

EntityHits by_partial_entity_names(Database& database, const std::vector<std::string>& terms, int64_t rows) {
  std::vector<Mention> mentions;
  for (const std::string& term : terms) {
    std::ranges::move(Connection(database).all_readable(fmt::format(R"sql(
          SELECT e.name, e.kind, e.properties, COALESCE(m.source_file_path, e.source_file_path) AS file, 0.0
          FROM entities e LEFT JOIN entity_mentions m ON m.entity_id = e.id
          WHERE e.tombstone = 0 AND (e.name LIKE ?1 OR (e.properties LIKE ?1 AND {} LIKE ?1))
            AND file IS NOT NULL LIMIT ?2)sql",
                                                                    kDescription),
                                                        read_mention, '%' + term + '%', rows),
                      std::back_inserter(mentions));
    if (std::ssize(mentions) >= rows) break;
  }
  const bool is_all = std::ssize(mentions) < rows;
  return {group_by_file(std::move(mentions)), is_all};
}

// Asks `find` for more rows when so many of the files are gone that too few are left.
template <class Find>
std::vector<GraphFileHit> existing_files(uint64_t limit, int64_t rows, Find find) {
  for (;; rows *= 4) {
    EntityHits found = find(rows);
    const auto gone = std::erase_if(
        found.files, [](const GraphFileHit& hit) { return !file_facts_behind_links(hit.file_path); });
    if (found.is_all || gone == 0 || found.files.size() >= limit) return std::move(found.files);
  }
}

// How somebody may name it: a date also by its day, an amount also by its currency, as a sign or a code.
// Where the file tells none, any may be meant.
std::string names_of(const EntityRecord& entity) {
  std::string names = entity.name;
  const auto stands_there = [&](const auto& currency) { return names.find(currency.second) != names.npos; };
  if (entity.kind == "financial" && !entity.properties.text_at("/currency") &&
      std::ranges::none_of(kCurrencies, stands_there)) {
    for (const auto& [code, sign] : kCurrencies) names.append(" ").append(code).append(" ").append(sign);
  }
  for (const char* key : {"/normalized_value", "/currency"}) {
    const std::string* text = entity.properties.text_at(key);
    if (!text) continue;
    names.append(" ").append(*text);
    for (const auto& [code, sign] : kCurrencies) {
      if (*text == code) names.append(" ").append(sign);
    }
  }
  return to_lower(names);
}

struct Ranked {
  std::vector<GraphFileHit> files;
  double weight = 1;
};

// Reciprocal rank fusion of several lists: only a file's places in them count, since their scores cannot be
// compared. A file that two paths lead to, as through a link to a folder, keeps the one that it was met
// under.
std::vector<GraphFileHit> fuse(const std::vector<Ranked>& lists) {
  std::vector<GraphFileHit> fused;
  std::map<std::pair<uint64_t, uint64_t>, size_t> places;
  for (const auto& [files, weight] : lists) {
    for (size_t place = 0; place < files.size(); ++place) {
      const auto facts = file_facts_behind_links(files[place].file_path);
      if (!facts) continue;
      const auto [known, is_new] = places.try_emplace({facts->volume, facts->number}, fused.size());
      if (is_new) fused.push_back(file_hit(files[place].file_path, 0));
      GraphFileHit& hit = fused[known->second];
      hit.score += weight / (static_cast<double>(place) + kFusionDamping + 1);
      if (hit.matched_entities.empty()) hit.matched_entities = files[place].matched_entities;
    }
  }
  return fused;
}

}  // namespace

std::vector<GraphFileHit> search_graph_and_files(Database& database, std::string_view query, uint64_t limit,
                                                 const std::vector<std::string>& models_words) {
  return with_mentions(database, query, limit, match_files(database, query, limit, models_words));
}

std::vector<GraphFileHit> with_mentions(Database& database, std::string_view query, uint64_t limit,
                                        const FileMatches& files) {
  std::vector<GraphFileHit> by_entity;
  if (!files.words.empty()) {
    by_entity = existing_files(limit, row_limit(limit, 10 * kRowsPerHit),
                               [&](int64_t rows) { return by_entity_words(database, files.words, rows); });
  }
  const bool are_partial = by_entity.empty() && !files.has_all_words && !files.words.empty();
  if (are_partial) {
    // A NUL would end a LIKE pattern, and what is left of that may match everything.
    const std::string typed = replace_each(to_valid_utf8(searched_part(query)), '\0', ' ');
    const std::vector<std::string> terms = like_terms(typed, files.words);
    by_entity = existing_files(limit, row_limit(limit, kRowsPerHit),
                               [&](int64_t rows) { return by_partial_entity_names(database, terms, rows); });
  }

  // A file that has all words in its name stays first, whoever else mentions a person of that name. That one
  // of the words stands in the name of something there says less than the words of the files.
  const auto rest = files.hits.begin() + static_cast<ptrdiff_t>(files.by_name);
  std::vector<GraphFileHit> hits = fuse({{{files.hits.begin(), rest}},
                                         {{rest, files.hits.end()}},
                                         {std::move(by_entity), are_partial ? 0.0 : 1.0}});
  const size_t named = std::min(files.by_name, hits.size());
  std::ranges::stable_sort(std::span(hits).subspan(named), std::greater(), &GraphFileHit::score);
  if (hits.size() > limit) hits.resize(limit);
  for (size_t place = 0; place < hits.size(); ++place)
    hits[place].score = 1 / (static_cast<double>(place) + kFusionDamping + 1);
  return hits;
}

void add_named_entities(const Connection& db, std::string_view query, std::vector<GraphFileHit>& hits) {
  const std::vector<SearchWord> words =
      telling_words(typed_words(query), [](const SearchWord&) { return true; });
  std::vector<std::string> terms;
  for (const std::string& term : like_terms(to_valid_utf8(searched_part(query)), words))
    terms.push_back(to_lower(term));
  for (GraphFileHit& hit : hits) {
    const std::vector<EntityBrief> matched = hit.matched_entities;
    for (EntityRecord& entity : file_entities(db, hit.file_path)) {
      const std::string names = names_of(entity);
      if (std::ranges::find(matched, entity.name, &EntityBrief::name) != matched.end()) continue;
      if (std::ranges::any_of(terms, [&](const std::string& term) { return names.find(term) != names.npos; }))
        hit.matched_entities.push_back(
            {std::move(entity.name), std::move(entity.kind), std::move(entity.properties)});
    }
  }
}

}  // namespace quorva::search
