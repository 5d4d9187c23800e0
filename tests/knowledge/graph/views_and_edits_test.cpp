/*
 * Runs the graph's queries and the edits of single entities against a real database that each test
 * fills by hand. GraphViews turns results into short texts such as "Bob works_for Corvane x3", so
 * that order, kind and count are compared together. EntityEdits builds on it with two people and
 * one relationship, then reads back the full-text index and the sync_events rows that an edit
 * leaves.
 */
#include <fmt/format.h>
#include <fmt/ranges.h>

#include "account/team_policy.h"
#include "knowledge/graph/entity_edits.h"
#include "knowledge/graph/entity_relations.h"
#include "knowledge/graph/entity_views.h"
#include "knowledge/graph/file_views.h"
#include "knowledge/graph/graph_views.h"
#include "tests/knowledge/graph/small_graph.h"

namespace quorva {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::ThrowsMessage;

class GraphViews : public SmallGraph {
 protected:
  static std::vector<std::string> names(const std::vector<EntityRecord>& entities) {
    return each(entities, &EntityRecord::name);
  }
  static std::vector<std::string> edges(const GraphData& graph) {
    std::vector<std::string> texts;
    for (const GraphEdge& edge : graph.edges) {
      texts.push_back(fmt::format("{} {} {} x{}", edge.source, edge.kind, edge.target, edge.corroboration));
    }
    return texts;
  }
};

TEST_F(GraphViews, AnEdgeIsARelationshipOrElseSharedFiles) {
  entity("Ann", "person", {"/a", "/b", "/c"});
  entity("Bob", "person", {"/a", "/b", "/c"});
  entity("Corvane", "organization", {"/a"});
  entity("Taxes", "topic", {"/a", "/b", "/c", "/d"});
  // Two rows with a file and one without make a single edge with corroboration 3. Bob and Corvane
  // also share /a, but the relationship takes the place of an appears_with edge.
  for (const char* file : {"/a", "/b"}) relate("Bob", "works_for", "Corvane", file);
  relate("Bob", "works_for", "Corvane");
  // Neither a "mentions" row nor a relationship of an entity with itself becomes an edge. Taxes
  // shares three files with Ann and Bob and still gets no appears_with edge.
  relate("Ann", "mentions", "Taxes");
  relate("Ann", "cites", "Ann");

  EXPECT_THAT(edges(graph_data(db, 60)), ElementsAre("Bob works_for Corvane x3", "Ann appears_with Bob x3",
                                                     "Ann appears_with Corvane x1"));
  // Corvane has one file and Taxes four, yet Corvane is kept when only two nodes fit.
  EXPECT_THAT(names(graph_data(db, 2).nodes),
              ElementsAre("Bob", "Corvane"));  // Related ones before mentioned ones.
  // The largest possible limit must yield all 4 entities and not wrap round to something smaller.
  EXPECT_EQ(graph_data(db, UINT64_MAX).nodes.size(), 4u);
  EXPECT_THAT(names(ego_graph(db, "Taxes", 2).nodes), ElementsAre("Taxes"));
}

TEST_F(GraphViews, ANeighbourhoodEndsAfterTwoStepsOr150Nodes) {
  for (const char* name : {"a", "b", "c", "d", "hub"}) entity(name, "topic", {});
  // The chain is a to b, c to b, c to d, so reaching c from a means following an edge against its
  // direction. Depth 0 still takes one step and gives a and b; depth 5 is held to two steps and
  // stops before d.
  relate("a", "cites", "b");
  relate("c", "cites", "b");
  relate("c", "cites", "d");
  EXPECT_THAT(names(ego_graph(db, "a", 0).nodes), ElementsAre("a", "b"));
  EXPECT_THAT(names(ego_graph(db, "a", 5).nodes), ElementsAre("a", "b", "c"));
  EXPECT_THAT([&] { ego_graph(db, "nobody", 1); }, ThrowsMessage<Error>("Entity not found"));

  // One transaction spares SQLite a commit for each of the 400 helper calls.
  Connection(db).transaction([&] {
    for (int n = 100; n < 300; ++n) {
      entity(std::to_string(n), "topic", {});
      relate("hub", "cites", std::to_string(n));
    }
  });
  // The hub takes one of the 150 places, which leaves 149 for its neighbours: 100 to 248, with one
  // edge each.
  const GraphData around_hub = ego_graph(db, "hub", 2);
  EXPECT_EQ(around_hub.nodes.back().name, "248");
  EXPECT_EQ(around_hub.edges.size(), 149u);
}

TEST_F(GraphViews, RelationsNameTheirFilesAndSharingOneFileIsNone) {
  entity("Ann", "person", {"/1", "/2", "/3", "/4"});
  entity("bob", "person", {"/4", "/3", "/2", "/1"});
  entity("Corvane", "organization", {"/1", "/2"});
  entity("Dan", "person", {"/1"});
  relate("Ann", "works_for", "Corvane", "/2");
  relate("Ann", "works_for", "Corvane");
  relate("Corvane", "invoices", "Ann", "/1");

  std::vector<std::string> rows;
  // Rows are ordered by name without regard to case, or "bob" would come after "Corvane", and then
  // by kind.
  for (const EntityRelation& row : entity_relations(db, "Ann")) {
    rows.push_back(fmt::format("{} {} {} x{} {}", row.other_name, row.relation_kind,
                               json::to_json_string(row.direction), row.corroboration,
                               fmt::join(row.sample_files, "")));
  }
  // bob shares four files, of which three are given as samples, sorted although his were stored in
  // reverse. The works_for row without a file counts towards x2 but adds no sample. Dan shares
  // only /1 and is left out, and Corvane's two shared files add no row beside its relationships.
  EXPECT_THAT(rows, ElementsAre(R"(bob appears_with "both" x4 /1/2/3)", R"(Corvane invoices "in" x1 /1)",
                                R"(Corvane works_for "out" x2 /2)"));
}

TEST_F(GraphViews, AFolderHoldsOnlyWhatLiesBelowIt) {
  entity("In", "person", {"/t/Cl_ent/a", "/t/Cl_ent/deep/b", "/t/other"});
  // Each path would slip through a careless comparison: a plain prefix admits Cl_ent2 and
  // Cl_ent.txt, and in SQL LIKE the underscore matches the "i" of Client and letter case is
  // ignored.
  entity("Out", "person", {"/t/Cl_ent2/a", "/t/Client/a", "/t/cl_ent/a", "/t/Cl_ent.txt"});
  // A slash at the end of the folder must make no difference.
  for (const char* folder : {"/t/Cl_ent", "/t/Cl_ent/"}) {
    EXPECT_EQ(json::to_json_string(space_stats(db, folder)),
              R"({"fileCount":2,"entityCount":1,"withoutCard":0})");
    EXPECT_THAT(names(space_entities(db, folder)), ElementsAre("In"));
    // In has three mentions, of which only the two below the folder count.
    EXPECT_EQ(space_top_entities(db, folder, 8).at(0).file_count, 2);
    EXPECT_THAT(each(space_recent_activity(db, folder, 8), &ActivityItem::detail),
                ElementsAre("1 entities extracted"));
  }
  // There is one item for each entity's source_file_path, which the fixture takes from the first
  // file in its list; further mentions add none.
  EXPECT_THAT(each(recent_activity(db, 8), &ActivityItem::file_path),
              ElementsAre("/t/Cl_ent2/a", "/t/Cl_ent/a"));
}

TEST_F(GraphViews, TheFileThatSharesMostIsRelatedHoweverManyComeBeforeIt) {
  std::vector<std::string> files{"/this", "/z"};
  // These 20 files share only Corvane with /this and sort before /z. If the limit of 1 were
  // applied before the scores were compared, /z with its two shared entities would be lost.
  for (int n = 0; n < 20; ++n) files.push_back(fmt::format("/invoice {}", n));
  entity("Corvane", "organization", files);
  entity("Ann", "person", {"/this", "/z"});

  const std::vector<GraphFileHit> related = related_files(db, "/this", 1);
  ASSERT_THAT(each(related, &GraphFileHit::file_path), ElementsAre("/z"));
  EXPECT_EQ(related[0].score, 2);
  EXPECT_EQ(related[0].matched_entities.size(), 2u);
}

class EntityEdits : public GraphViews {
 protected:
  EntityEdits() {
    // The base class has already made the sandbox when this body runs.
    setenv("HOME", sandbox.path().c_str(), 1);  // For the device's id.
    entity("Ann", "person", {"/a"});
    entity("Bob", "person", {"/a"});
    relate("Bob", "cites", "Ann");
  }
  // FTS5's integrity-check fails on an inconsistent index, so an edit that damages it fails its
  // own test. The base class still holds db at this point.
  ~EntityEdits() override {
    EXPECT_TRUE(Connection(db).try_run("INSERT INTO entities_fts (entities_fts) VALUES ('integrity-check')"));
  }
  // Fills in only the id and the new name; the fields left empty keep the entity's present values.
  EntityRecord rename(const char* id, const char* name) { return update_entity(*db, {id, {}, name, {}, {}}); }
  std::vector<std::string> found(const char* word) {
    return Connection(db).all(
        "SELECT e.name FROM entities_fts JOIN entities e ON e.rowid = entities_fts.rowid WHERE entities_fts "
        "MATCH ?",
        [](const Row& row) { return row.text(0); }, word);
  }
  // Oldest first, so back() is the event of the latest edit.
  std::vector<std::string> events() {
    return Connection(db).all(
        "SELECT operation || ' ' || COALESCE(payload, '') FROM sync_events ORDER BY rowid",
        [](const Row& row) { return row.text(0); });
  }
};

TEST_F(EntityEdits, ARenamedEntityIsFoundByItsNewNameOnly) {
  EXPECT_EQ(rename("Ann", "Änne Lee").mention_count, 1);
  EXPECT_THAT(found("lee"), ElementsAre("Änne Lee"));
  EXPECT_THAT(found("ann"), IsEmpty());
  // Taken names are recognised despite outer spaces and other case, also for letters beyond ASCII.
  // The refused edit leaves Bob in the index and adds no event, so the list below holds one.
  EXPECT_THAT([&] { rename("Bob", " ÄNNE LEE "); }, ThrowsMessage<Error>(HasSubstr("already exists")));
  EXPECT_THAT(found("bob"), ElementsAre("Bob"));
  EXPECT_THAT(
      events(),
      ElementsAre(
          R"(update {"changed":["name"],"former_name":"Ann","kind":"person","name":"Änne Lee","properties":{}})"));
}

TEST_F(EntityEdits, AColleaguesEntityIsFoundThoughNoFileHereNamesIt) {
  entity("Kay", "person", {});
  EXPECT_THAT(found("kay"), ElementsAre("Kay"));
}

TEST_F(EntityEdits, ADeletedEntityIsGoneEverywhereAndCannotBeEditedAgain) {
  delete_entity(*db, "Ann");
  EXPECT_THAT([&] { delete_entity(*db, "Ann"); }, ThrowsMessage<Error>("Entity not found"));
  EXPECT_THAT([&] { rename("Ann", "Anne"); }, ThrowsMessage<Error>("Entity not found"));
  EXPECT_THAT(found("ann"), IsEmpty());
  EXPECT_THAT(names(all_entities(db, 9)), ElementsAre("Bob"));
  // The relationship between Bob and Ann went with her, while /a still counts because Bob is
  // mentioned in it.
  EXPECT_EQ(json::to_json_string(kg_stats(db)), R"({"entityCount":1,"relationshipCount":0,"fileCount":1})");
  // The event carries a fingerprint in place of the name, so a deletion does not spread the name
  // itself.
  EXPECT_THAT(events(), ElementsAre(testing::StartsWith(R"(delete {"kind":"person","name_fingerprint":)")));
  EXPECT_THAT(events()[0], testing::Not(HasSubstr("Ann")));
}

TEST_F(EntityEdits, WhoSaysThatTwoAreOneJoinsThemWithAllThatIsKnownOfBoth) {
  // Set on the entity that is absorbed, to show that the exclusion passes to the one that remains.
  Connection(db).run("UPDATE entities SET relay_excluded = 1 WHERE id = 'Bob'");
  // Without join_namesake a name already in use is refused. Here the id Ann survives under the
  // name Bob, and since both were mentioned in /a the joined count is 1, not 2.
  const EntityRecord joined = update_entity(*db, {.id = "Ann", .name = "Bob", .join_namesake = true});
  EXPECT_EQ(joined.mention_count, 1);
  EXPECT_THAT(names(all_entities(db, 9)), ElementsAre("Bob"));
  EXPECT_TRUE(Connection(db).exists("SELECT 1 FROM entities WHERE id = 'Ann' AND relay_excluded"));
  EXPECT_THAT(events(), ElementsAre(HasSubstr(R"("former_name":"Ann")")));
}

TEST_F(EntityEdits, WhatAnEditLeavesAsItIsIsToldInTheTeamsOwnWords) {
  // Makes the edit as a member of the given team and returns the event it wrote.
  const auto edit_for = [&](const char* team, EntityEdit edit) {
    enter_team(team);
    update_entity(*db, edit);
    return events().back();
  };
  const json::Value secret{json::Value::Object{{"note", "secret"}}};
  // Made outside any team, so neither this name nor the note may appear in what a team is told.
  edit_for("", {.id = "Ann", .name = "Ann (my oncologist)", .properties = secret});
  // The name is passed again as it stands, so only the kind counts as changed, and the firm gets
  // "Ann", the name from before the private edit.
  EXPECT_EQ(edit_for("firm", {.id = "Ann", .kind = "place", .name = "Ann (my oncologist)"}),
            R"(update {"changed":["kind"],"kind":"place","name":"Ann","properties":{}})");
  edit_for("firm", {.id = "Ann", .name = "Ann Lee"});
  // Another team's name and properties must stay as hidden from the firm as private ones. Its next
  // event therefore says "Ann Lee", which the firm itself chose, and not "Ann Poe".
  edit_for("other firm", {.id = "Ann", .name = "Ann Poe", .properties = secret});
  EXPECT_EQ(
      edit_for("firm", {.id = "Ann", .kind = "person"}),
      R"(update {"changed":["kind"],"former_name":"Ann","kind":"person","name":"Ann Lee","properties":{}})");
  // The private kind "topic" stays private too: the firm's next event repeats "person", the kind
  // it set last.
  edit_for("", {.id = "Ann", .kind = "topic"});
  EXPECT_EQ(
      edit_for("firm", {.id = "Ann", .name = "Ann Ray"}),
      R"(update {"changed":["name"],"former_name":"Ann","kind":"person","name":"Ann Ray","properties":{}})");
  // The team is not held by the fixture, so it would carry over into later tests of the same
  // process.
  enter_team("");
}

TEST_F(EntityEdits, AnEditThatFailsAtItsEndChangesNothing) {
  // Without its table the event cannot be written, and the edit has to be undone as a whole: index
  // row, name and relationship are as before.
  Connection(db).batch("DROP TABLE sync_events");
  EXPECT_THROW(delete_entity(*db, "Ann"), DatabaseError);
  EXPECT_THROW(rename("Ann", "Anne"), DatabaseError);
  EXPECT_THAT(found("ann"), ElementsAre("Ann"));
  EXPECT_THAT(edges(graph_data(db, 9)), ElementsAre("Bob cites Ann x1"));
}

}  // namespace
}  // namespace quorva
