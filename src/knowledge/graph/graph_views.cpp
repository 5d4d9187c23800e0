/*
 * Builds graphs of nodes and edges in two ways: graph_data picks the most mentioned entities and
 * prefers connected ones, while ego_graph walks outward from one entity. Both hand their nodes to
 * assemble_graph, which looks up the edges afresh, so no edge leads to an entity outside the
 * chosen set. Stored relationships take precedence over edges drawn from shared files.
 */
#include "knowledge/graph/graph_views.h"

#include <algorithm>
#include <map>
#include <set>
#include <utility>

#include "knowledge/graph/entity_relations.h"
#include "knowledge/graph/entity_views.h"

namespace quorva {

const json::Record GraphEdge::record{
    "GraphEdge",
    json::field("source", &GraphEdge::source),
    json::field("target", &GraphEdge::target),
    json::field("kind", &GraphEdge::kind),
    json::field("corroboration", &GraphEdge::corroboration),
};
const json::Record GraphData::record{
    "GraphData",
    json::field("nodes", &GraphData::nodes),
    json::field("edges", &GraphData::edges),
};

namespace {

constexpr int kMostLevels = 2;
constexpr size_t kMostNeighbourhoodNodes = 150;

using Ids = std::set<std::string>;
using IdPair = std::pair<std::string, std::string>;  // The smaller one first.
using SharedFiles = std::map<IdPair, int64_t>;

Ids ids_of(const std::vector<EntityRecord>& entities) {
  Ids ids;
  for (const EntityRecord& entity : entities) ids.insert(entity.id);
  return ids;
}

std::string first_text(const Row& row) {
  return row.text(0);
}

// Asks for each entity as the source, which finds every edge once and keeps its direction; targets
// outside the set are dropped. COUNT(DISTINCT) passes over NULL, so COALESCE makes all statements
// without a file count as one: files x, x and NULL give 2.
std::vector<GraphEdge> graph_edges_with_corroboration(const Connection& db, const Ids& ids) {
  std::vector<GraphEdge> edges;
  for (const std::string& source : ids) {
    const auto take = [&](const Row& row) {
      if (ids.contains(row.text(0))) edges.push_back({source, row.text(0), row.text(1), row.integer(2)});
    };
    db.each(R"sql(
              SELECT target_entity_id, kind, COUNT(DISTINCT COALESCE(source_file_path, '')) FROM relationships
              WHERE source_entity_id = ?1 AND target_entity_id != ?1 AND tombstone = 0
                AND kind NOT IN ('mentions', 'contains')
              GROUP BY 1, 2 ORDER BY 1, 2)sql",
            take, source);
  }
  return edges;
}

// Relies on the set giving its ids in ascending order: whatever a file has already collected is
// smaller than the present id, so each pair has its smaller id first. If one file names a, b and
// c, then b adds (a, b), and c adds (a, c) and (b, c). The pointers refer to strings inside the
// set, which must not change meanwhile.
SharedFiles graph_mentions(const Connection& db, const Ids& ids) {
  SharedFiles shared;
  std::map<std::string, std::vector<const std::string*>> named_in;
  for (const std::string& id : ids) {
    const auto take = [&](const Row& row) {
      std::vector<const std::string*>& smaller_ids = named_in[row.text(0)];
      for (const std::string* other : smaller_ids) ++shared[{*other, id}];
      smaller_ids.push_back(&id);
    };
    db.each(R"sql(
              SELECT m.source_file_path FROM entities e JOIN entity_mentions m ON m.entity_id = e.id
              WHERE e.id = ? AND e.kind IN ('person', 'organization', 'location'))sql",
            take, id);
  }
  return shared;
}

GraphData assemble_graph(const Connection& db, std::vector<EntityRecord> nodes) {
  const Ids ids = ids_of(nodes);
  std::vector<GraphEdge> edges = graph_edges_with_corroboration(db, ids);
  SharedFiles unlinked = graph_mentions(db, ids);
  // A stored edge in either direction removes the pair. minmax puts the two ids in the order that
  // graph_mentions uses for its keys; without it, an edge from b to a would miss (a, b).
  for (const GraphEdge& edge : edges) unlinked.erase(IdPair(std::minmax(edge.source, edge.target)));
  // A single shared file is enough for an edge here, while entity_relations asks for two.
  for (const auto& [pair, files] : unlinked) edges.push_back({pair.first, pair.second, kAppearsWith, files});
  return {std::move(nodes), std::move(edges)};
}

// UNION removes repeats among the three sources, and the outer query drops deleted entities and
// the entity itself. The order by id matters to walk_from: when the walk reaches its limit, it
// decides who is still taken in.
std::vector<std::string> neighbours(const Connection& db, const std::string& id) {
  return db.all(
      R"sql(
        SELECT id FROM entities WHERE tombstone = 0 AND id != ?1 AND id IN (
          SELECT target_entity_id FROM relationships
          WHERE source_entity_id = ?1 AND tombstone = 0 AND kind NOT IN ('mentions', 'contains')
          UNION SELECT source_entity_id FROM relationships
          WHERE target_entity_id = ?1 AND tombstone = 0 AND kind NOT IN ('mentions', 'contains')
          UNION SELECT other.id FROM entities self
          JOIN entity_mentions ours ON ours.entity_id = self.id
          JOIN entity_mentions theirs ON theirs.source_file_path = ours.source_file_path
          JOIN entities other ON other.id = theirs.entity_id
          WHERE self.id = ?1 AND self.kind IN ('person', 'organization', 'location')
            AND +other.kind IN ('person', 'organization', 'location'))
        ORDER BY id)sql",
      first_text, id);
}

// Breadth first.
std::vector<std::string> walk_from(const Connection& db, const std::string& start, int levels) {
  std::vector<std::string> order{start};
  Ids visited{start};
  size_t next = 0;
  for (int level = 0; level < levels; ++level) {
    // The end is fixed before the loop, as the list grows while it is read. With a start s and
    // neighbours a and b, the first level handles only s, the second a and b; whatever they add
    // would wait for a third.
    for (const size_t end_of_level = order.size(); next < end_of_level; ++next) {
      for (std::string& neighbour : neighbours(db, order[next])) {
        if (visited.insert(neighbour).second) order.push_back(std::move(neighbour));
        // The start counts towards the limit too, and the walk stops in the middle of a level once
        // it is reached.
        if (order.size() == kMostNeighbourhoodNodes) return order;
      }
    }
  }
  return order;
}

}  // namespace

GraphData graph_data(const Connection& db, uint64_t limit) {
  const int64_t five_times = row_limit(limit, 5);
  // Takes two and a half times as many candidates as asked for, rounded up, so that connected ones
  // further down can move up: when five_times is 15, that is 15 - 7 = 8.
  std::vector<EntityRecord> nodes = db.all(
      R"sql(
        SELECT e.id, e.name, e.kind, e.properties, NULL, COUNT(*) AS files
        FROM entities e JOIN entity_mentions m ON m.entity_id = e.id
        WHERE e.tombstone = 0 GROUP BY e.id ORDER BY files DESC, LOWER(e.name) LIMIT ?)sql",
      read_entity_record, five_times - five_times / 2);

  Ids connected;
  for (const GraphEdge& edge : graph_edges_with_corroboration(db, ids_of(nodes))) {
    connected.insert({edge.source, edge.target});
  }
  // Puts entities with a stored relationship to another candidate first; shared files don't count
  // for this. Being stable, it keeps the order by mentions within both groups, so the cut below
  // drops unconnected, rarely mentioned ones first.
  std::ranges::stable_partition(nodes, [&](const EntityRecord& node) { return connected.contains(node.id); });
  if (nodes.size() > limit) nodes.resize(limit);
  return assemble_graph(db, std::move(nodes));
}

GraphData ego_graph(const Connection& db, std::string_view entity_id, uint8_t depth) {
  // Throws for an unknown or deleted entity before the walk begins.
  const std::string start = get_entity(db, entity_id).id;
  std::vector<EntityRecord> nodes;
  // A depth of 0 is taken as 1, and anything above 2 as 2.
  for (const std::string& id : walk_from(db, start, std::clamp<int>(depth, 1, kMostLevels))) {
    nodes.push_back(get_entity(db, id));
    // get_entity fills in one of the entity's files; it is cleared so that the nodes match those
    // of graph_data, which selects NULL there.
    nodes.back().source_file_path.reset();
  }
  return assemble_graph(db, std::move(nodes));
}

}  // namespace quorva
