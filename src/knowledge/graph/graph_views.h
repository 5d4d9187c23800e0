// Parts of the knowledge graph that are small enough to be drawn. An edge is a stored relationship or,
// between two entities that have none, "appears_with" for the files that name both. Only the edges of the
// chosen entities are read, never those of the whole graph.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "knowledge/graph/records.h"

namespace quorva {

struct GraphEdge {
  std::string source;
  std::string target;
  std::string kind;
  int64_t corroboration = 0;  // Files that say so.
  static const json::Record record;
};

struct GraphData {
  std::vector<EntityRecord> nodes;
  std::vector<GraphEdge> edges;
  static const json::Record record;
};

// The most mentioned entities; those that have a relationship with another of them go first.
GraphData graph_data(const Connection& db, uint64_t limit);

// The entity and what lies within one or two steps of it, nearest first, at most 150. Throws kEntityNotFound.
GraphData ego_graph(const Connection& db, std::string_view entity_id, uint8_t depth);

}  // namespace quorva
