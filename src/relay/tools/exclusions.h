// The entities that the person has excluded from AI, and the filters that take them out of a result. Only
// the entity is hidden: its files can still be found through others. A failure of the database is thrown.
#pragma once

#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "knowledge/graph/entity_relations.h"
#include "knowledge/graph/graph_views.h"
#include "knowledge/graph/records.h"

namespace quorva::relay {

// An unknown entity is not excluded, and cannot be.
bool is_excluded(const Connection& db, std::string_view entity_id);
void set_excluded(const Connection& db, std::string_view entity_id, bool excluded);

// Those that are excluded at the moment when this is made. The filters keep the order.
class Exclusions {
 public:
  explicit Exclusions(const Connection& db);

  bool are_none() const { return ids_.empty(); }
  bool is_excluded_entity(const std::string& id) const { return ids_.contains(id); }
  bool is_excluded_entity_name(std::string_view name) const;  // In any letter case.

  std::vector<EntityRecord> filter(std::vector<EntityRecord> entities) const;
  std::vector<TopEntity> filter(std::vector<TopEntity> entities) const;
  std::vector<EntityRelation> filter(std::vector<EntityRelation> relations) const;
  // While anything is excluded, a file needs an entity that may be seen: one that was found by its words
  // alone may have been found by an excluded name.
  std::vector<GraphFileHit> filter(std::vector<GraphFileHit> hits) const;
  GraphData filter(GraphData graph) const;

 private:
  std::unordered_set<std::string> ids_;
  std::unordered_set<std::string> names_;  // In lower case.
};

}  // namespace quorva::relay
