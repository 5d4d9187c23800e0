/*
 * Collects what links one entity to others from three queries and folds their rows into one entry
 * for each other entity, kind and direction. Stored relationships are read first, outgoing and
 * then incoming, because the co-mentions that follow are kept only for entities that neither of
 * those gave. The merged list is sorted at the end.
 */
#include "knowledge/graph/entity_relations.h"

#include <algorithm>
#include <set>
#include <tuple>

#include "base/text.h"

namespace quorva {

const json::Record EntityRelation::record{
    "EntityRelation",
    json::field("otherId", &EntityRelation::other_id),
    json::field("otherName", &EntityRelation::other_name),
    json::field("otherKind", &EntityRelation::other_kind),
    json::field("relationKind", &EntityRelation::relation_kind),
    json::field("direction", &EntityRelation::direction),
    json::field("corroboration", &EntityRelation::corroboration),
    json::field("sampleFiles", &EntityRelation::sample_files),
};

namespace {

constexpr size_t kMostSamples = 3;
constexpr int64_t kLeastSharedFiles = 2;

// Each statement gives the other's id, name and kind, the relation's kind and one file that says so: distinct
// rows, those of one relation together and in the order of their files.
constexpr const char* kOutgoing = R"sql(
  SELECT DISTINCT e.id, e.name, e.kind, r.kind, COALESCE(r.source_file_path, '')
  FROM relationships r JOIN entities e ON e.id = r.target_entity_id
  WHERE r.source_entity_id = ? AND r.tombstone = 0 AND e.tombstone = 0 AND r.kind NOT IN ('mentions', 'contains')
  ORDER BY 1, 4, 5)sql";
constexpr const char* kIncoming = R"sql(
  SELECT DISTINCT e.id, e.name, e.kind, r.kind, COALESCE(r.source_file_path, '')
  FROM relationships r JOIN entities e ON e.id = r.source_entity_id
  WHERE r.target_entity_id = ? AND r.tombstone = 0 AND e.tombstone = 0 AND r.kind NOT IN ('mentions', 'contains')
  ORDER BY 1, 4, 5)sql";
// The unary + before e.kind keeps SQLite from using an index on that column for the test, so the
// join can reach e by the id found in the mentions.
constexpr const char* kCoMentions = R"sql(
  SELECT e.id, e.name, e.kind, 'appears_with', theirs.source_file_path
  FROM entities self
  JOIN entity_mentions ours ON ours.entity_id = self.id
  JOIN entity_mentions theirs ON theirs.source_file_path = ours.source_file_path AND theirs.entity_id != self.id
  JOIN entities e ON e.id = theirs.entity_id
  WHERE self.id = ? AND self.tombstone = 0 AND self.kind IN ('person', 'organization', 'location')
    AND e.tombstone = 0 AND +e.kind IN ('person', 'organization', 'location')
  ORDER BY 1, 5)sql";

// Folds neighbouring rows only, so it depends on each statement's ORDER BY: the other's id first,
// then the kind. The rows (b, knows, ''), (b, knows, x) become one entry with corroboration 2 and
// the single sample x. Were the rows unordered, the same relation would show up several times with
// partial counts.
std::vector<EntityRelation> read_relations(const Connection& db, const char* sql, std::string_view id,
                                           RelationDirection direction) {
  std::vector<EntityRelation> relations;
  const auto take = [&](const Row& row) {
    if (relations.empty() || relations.back().other_id != row.text(0) ||
        relations.back().relation_kind != row.text(3)) {
      relations.push_back({row.text(0), row.text(1), row.text(2), row.text(3), direction, 0, {}});
    }
    EntityRelation& relation = relations.back();
    ++relation.corroboration;
    const std::string file = row.text(4);
    // A row without a file has already been counted above, but has nothing to show as a sample.
    // Counting goes on after the samples are full.
    if (!file.empty() && relation.sample_files.size() < kMostSamples) relation.sample_files.push_back(file);
  };
  db.each(sql, take, id);
  return relations;
}

auto relation_row_order(const EntityRelation& relation) {
  return std::tuple(to_lower(relation.other_name), relation.relation_kind, relation.direction);
}

}  // namespace

std::vector<EntityRelation> entity_relations(const Connection& db, std::string_view id) {
  std::vector<EntityRelation> relations = read_relations(db, kOutgoing, id, RelationDirection::kOut);
  std::ranges::move(read_relations(db, kIncoming, id, RelationDirection::kIn), std::back_inserter(relations));

  // Taken before any co-mention is added: a stored relationship of whatever kind, in either
  // direction, keeps the weaker "appears_with" for the same entity out of the list.
  std::set<std::string> related;
  for (const EntityRelation& relation : relations) related.insert(relation.other_id);
  for (EntityRelation& shared : read_relations(db, kCoMentions, id, RelationDirection::kBoth)) {
    if (shared.corroboration < kLeastSharedFiles || related.contains(shared.other_id)) continue;
    relations.push_back(std::move(shared));
  }
  // Entries with equal keys, such as two others of the same name, keep the order in which the
  // queries gave them, which is by id within one query.
  std::ranges::stable_sort(relations, {}, relation_row_order);
  return relations;
}

}  // namespace quorva
