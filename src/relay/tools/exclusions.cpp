/*
 * Marks entities as hidden in the column relay_excluded, and takes marked ones out of results. An
 * Exclusions reads the ids and names once, and its filters then work on these two sets alone, so a
 * later set_excluded shows only in a new object.
 */
#include "relay/tools/exclusions.h"

#include <utility>

#include "base/text.h"

namespace quorva::relay {

bool is_excluded(const Connection& db, std::string_view entity_id) {
  return db.exists("SELECT 1 FROM entities WHERE id = ? AND relay_excluded = 1", entity_id);
}

void set_excluded(const Connection& db, std::string_view entity_id, bool excluded) {
  db.run("UPDATE entities SET relay_excluded = ? WHERE id = ?", excluded, entity_id);
}

Exclusions::Exclusions(const Connection& db) {
  db.each("SELECT id, name FROM entities WHERE relay_excluded = 1", [&](const Row& row) {
    ids_.insert(row.text(0));
    names_.insert(to_lower(row.text(1)));
  });
}

bool Exclusions::is_excluded_entity_name(std::string_view name) const {
  return names_.contains(to_lower(name));
}

std::vector<EntityRecord> Exclusions::filter(std::vector<EntityRecord> entities) const {
  std::erase_if(entities, [&](const EntityRecord& entity) { return is_excluded_entity(entity.id); });
  return entities;
}

std::vector<TopEntity> Exclusions::filter(std::vector<TopEntity> entities) const {
  std::erase_if(entities, [&](const TopEntity& entity) { return is_excluded_entity(entity.id); });
  return entities;
}

std::vector<EntityRelation> Exclusions::filter(std::vector<EntityRelation> relations) const {
  std::erase_if(relations,
                [&](const EntityRelation& relation) { return is_excluded_entity(relation.other_id); });
  return relations;
}

std::vector<GraphFileHit> Exclusions::filter(std::vector<GraphFileHit> hits) const {
  // Both sets are filled from the same rows, so no ids means no names either. Without this return,
  // the last step would drop files found by their words alone even when nothing is excluded.
  if (ids_.empty()) return hits;
  for (GraphFileHit& hit : hits) {
    // Compared by name, so an entity called ACME goes too when another one called Acme is
    // excluded.
    std::erase_if(hit.matched_entities,
                  [&](const EntityBrief& entity) { return is_excluded_entity_name(entity.name); });
  }
  std::erase_if(hits, [](const GraphFileHit& hit) { return hit.matched_entities.empty(); });
  return hits;
}

// The ends of an edge are always ids of nodes.
GraphData Exclusions::filter(GraphData graph) const {
  // One excluded end is enough, since the edge would give away the hidden id.
  std::erase_if(graph.edges, [&](const GraphEdge& edge) {
    return is_excluded_entity(edge.source) || is_excluded_entity(edge.target);
  });
  return {filter(std::move(graph.nodes)), std::move(graph.edges)};
}

}  // namespace quorva::relay
