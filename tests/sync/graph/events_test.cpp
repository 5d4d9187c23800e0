// The graph's events in one device's database: those that come from others, and its own.
#include <fmt/format.h>

#include <algorithm>

#include "account/team_policy.h"
#include "knowledge/cards/entity_names.h"
#include "knowledge/graph/entity_edits.h"
#include "knowledge/graph/entity_views.h"
#include "knowledge/graph/hlc.h"
#include "knowledge/graph/joined_entities.h"
#include "knowledge/graph/said_words.h"
#include "knowledge/graph/write_card.h"
#include "sync/graph/own_events.h"
#include "sync/graph/pulled_events.h"
#include "tests/knowledge/graph/small_graph.h"

namespace quorva::sync {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::Field;
using testing::IsEmpty;
using testing::Pair;
using Object = json::Value::Object;
using Texts = std::vector<std::string>;

// 1,000,000 ms since 1970, hence the own stamps that begin with "1000000:". A stamp is
// milliseconds, a counter and the device, parted by colons.
constexpr WallTime kNow{1000s};
const TeamDevice kHere{"firm", "me"};

// The event's id is made from its stamp, so events with different stamps have different ids, by
// which some tests sort them.
SyncEvent named(const std::string& hlc, const std::string& id, const std::string& name) {
  return {"event " + hlc, hlc, "update", "entity", id, Object{{"kind", "person"}, {"name", name}}};
}

// Has no payload, so it says neither what kind of thing was deleted nor what it was called. Tests
// that need this add it.
SyncEvent deleted(const std::string& hlc, const std::string& id, const char* type = "entity") {
  return {"event " + hlc, hlc, "delete", type, id, std::nullopt};
}

SyncEvent related(const std::string& hlc, const char* id, const char* source, const char* target) {
  const Object ends{{"source_entity_id", source}, {"target_entity_id", target}, {"kind", "knows"}};
  return {"event " + hlc, hlc, "create", "relationship", id, ends};
}

// Runs each test as the device "me" of the team "firm", on the small graph's database and with a
// clock that stands at kNow until the test moves it.
class GraphEvents : public SmallGraph {
 protected:
  // One call stands for one reply from the server: its events are applied together, and they fail
  // together.
  ApplyCounts apply(const std::vector<SyncEvent>& events) {
    return apply_remote_sync_events(db, kHere, events);
  }

  // Goes through the steps of a person's edit without changing a name, as the payload is empty.
  // One stamp marks both what is said and the event that is recorded. With an empty team the edit
  // is private: the team is not introduced to the entity, and the event waits for nobody.
  std::string edit_here(const std::string& id, const std::string& team = kHere.team) {
    const EditStamp stamp = make_edit_stamp(db, "me");
    keep_what_was_read(db, id);
    if (!team.empty()) introduce_to_team(db, team, id);
    say(db, team, id, kProperties, stamp.hlc, "{}");
    if (!team.empty()) say(db, team, id, kLife, stamp.hlc, kLive);
    // Some tests edit an id that has no row, only to get a stamp and an event.
    if (Connection(db).exists("SELECT 1 FROM entities WHERE id = ?", id)) show_entity(db, id);
    settle_names(db);
    record_sync_event(db, stamp, team, {"update", "entity", id, "{}"});
    return stamp.hlc;
  }

  // Acts as if a model had read the file and found one place in it. The name goes into the JSON as
  // it is, so it must not hold quotes or backslashes. The kind is always "place", which lets a
  // test see whether a reading overrides a kind that a person has set.
  void read_file_naming(const char* file, const char* name) {
    const std::string reply = fmt::format(
        R"({{"files": [{{"file": "f", "entities": [{{"name": "{}", "kind": "place"}}]}}]}})", name);
    write_card_to_graph(db, file, parse_card_batch_reply(reply)[0], make_edit_stamp(db, "me"));
  }

  Texts texts(const char* sql) {
    return Connection(db).all(sql, [](const Row& row) { return row.text(0); });
  }
  Texts live() { return texts("SELECT id || '=' || name FROM entities WHERE tombstone = 0 ORDER BY 1"); }
  Texts mentions() {
    return texts(
        "SELECT m.source_file_path || ' ' || id FROM entity_mentions m JOIN entities ON id = entity_id"
        " WHERE tombstone = 0 ORDER BY 1");
  }
  Texts pending() { return each(pending_sync_events(db, kHere), &SyncEvent::hlc); }

  // Holds after each test: the full-text index has an entry for exactly those entities that are
  // not deleted. So a test that empties the tables by hand must empty the index, too.
  void TearDown() override {
    EXPECT_EQ(texts("SELECT '' || id FROM entities_fts_docsize ORDER BY id"),
              texts("SELECT '' || rowid FROM entities WHERE tombstone = 0 ORDER BY rowid"));
    // IS NOT also finds rows without a normalized name, which a plain != would pass over.
    EXPECT_THAT(texts("SELECT id FROM entities WHERE normalized_name IS NOT lower(name)"), IsEmpty());
  }

  FixedClock clock{kNow};
};

// Time and counter are compared as numbers, then the device decides: 5:10:a beats 5:9:a, 1000:0:b
// beats 999:0:a, and 5:10:b beats 5:10:a. As text, the first two would come out the other way. A
// name with a later stamp than a deletion brings the entity back.
TEST_F(GraphEvents, TheGreatestStampStaysInWhateverOrderAndPiecesEventsCome) {
  const struct {
    std::vector<SyncEvent> events;
    Texts live;
  } cases[] = {
      {{named("5:9:a", "x", "Ann"), named("5:10:a", "x", "Bea"), named("5:10:b", "x", "Cy")}, {"x=Cy"}},
      {{named("999:0:a", "x", "Ann"), named("1000:0:b", "x", "Bea")}, {"x=Bea"}},
      {{named("1:0:a", "x", "Ann"), deleted("2:0:a", "x"), named("3:0:b", "x", "Bea"), deleted("4:0:c", "x")},
       {}},
      {{named("1:0:a", "x", "Ann"), deleted("2:0:a", "x"), named("3:0:b", "x", "Bea")}, {"x=Bea"}},
  };
  for (const auto& [given, expected] : cases) {
    std::vector<SyncEvent> events = given;
    // next_permutation() only goes through all orders if it starts from the sorted one.
    std::ranges::sort(events, {}, &SyncEvent::id);
    do {
      for (const bool is_in_one_reply : {true, false}) {
        Connection(db).batch(
            "DELETE FROM entities; DELETE FROM entity_words; DELETE FROM team_entities;"
            "INSERT INTO entities_fts (entities_fts) VALUES ('delete-all')");
        if (is_in_one_reply) apply(events);
        // Also runs after the events came in one reply, so there each of them comes twice, and the
        // repetition must change nothing.
        for (const SyncEvent& event : events) apply({event});
        EXPECT_EQ(live(), expected) << testing::PrintToString(each(events, &SyncEvent::hlc));
      }
    } while (std::ranges::next_permutation(events, {}, &SyncEvent::id).found);
  }
}

// The steps build on each other in one database. A newer name for a known entity counts as a
// conflict, not as applied, yet it is taken: x ends as "Anna". What is older, repeated or of an
// unknown sort is skipped, as is a relationship with an end that is not there. An update without a
// payload and the deletion of something already deleted count as nothing.
TEST_F(GraphEvents, EachEventIsCountedByWhatItDid) {
  SyncEvent file = named("1:1:a", "f", "F"), merge = named("1:2:a", "x", "X"),
            bare = named("1:3:a", "z", "Z");
  file.target_type = "file";
  merge.operation = "merge";
  bare.payload.reset();
  const struct {
    SyncEvent event;
    std::tuple<int, int, int> applied_conflicts_skipped;
  } steps[] = {
      {named("2:0:a", "x", "Ann"), {1, 0, 0}},
      {named("2:0:a", "x", "Ann"), {0, 0, 1}},
      {named("3:0:a", "x", "Anna"), {0, 1, 0}},
      {named("3:1:a", "y", "Bob"), {1, 0, 0}},
      {file, {0, 0, 1}},
      {merge, {0, 0, 1}},
      {bare, {0, 0, 0}},
      {related("4:0:a", "r", "x", "nobody"), {0, 0, 1}},
      {related("5:0:a", "r", "x", "y"), {1, 0, 0}},
      {deleted("4:0:b", "r", "relationship"), {0, 0, 1}},
      {deleted("6:0:b", "r", "relationship"), {1, 0, 0}},
      {deleted("7:0:a", "y"), {1, 0, 0}},
      {deleted("8:0:a", "y"), {0, 0, 0}},
  };
  for (const auto& [event, expected] : steps) {
    const ApplyCounts counts = apply({event});
    EXPECT_EQ(std::tuple(counts.applied, counts.conflicts, counts.skipped), expected) << event.hlc;
  }
  EXPECT_THAT(live(), ElementsAre("x=Anna"));
  EXPECT_EQ(kg_stats(db).relationship_count, 0);
}

// The device "fast" has one good stamp and one that is a day and 1 ms ahead. Only the good one
// moves its entry in the vector clock; otherwise the refused event would count as known and not be
// asked for again. Our own device gets no entry, though its event is applied.
TEST_F(GraphEvents, RefusedStampsAreNamedAndStopNoOtherDevice) {
  const std::string ahead = fmt::format("{}:0:fast", unix_millis(kNow + 24h + 1ms));
  const ApplyCounts counts =
      apply({named("1:0:fast", "w", "Will"), named("7:a", "u", "Una"), named(ahead, "x", "Ann"),
             named("2:0:b", "y", "Bob"), named("3:0:me", "z", "Zoe")});
  EXPECT_THAT(
      counts.refused,
      ElementsAre(
          Pair("event 7:a", Field(&Sentence::text, "Skipping event event 7:a: Invalid HLC format: 7:a")),
          Pair("event " + ahead, Field(&Sentence::text, testing::HasSubstr("86400001ms ahead")))));
  EXPECT_THAT(live(), ElementsAre("w=Will", "y=Bob", "z=Zoe"));
  EXPECT_THAT(load_vector_clock(db, kHere.team), ElementsAre(Pair("b", "2:0:b"), Pair("fast", "1:0:fast")));
  EXPECT_FALSE(apply({named(ahead, "x", "Ann")}).has_moved);

  // Now the stamp is exactly 24 hours ahead, which is just within the limit.
  clock.advance(1ms);
  EXPECT_EQ(apply({named(ahead, "x", "Ann")}).applied, 1);
}

TEST_F(GraphEvents, AFailedWriteTakesBackTheWholeReply) {
  // ABORT takes back only the statement that fails, so x would stay if the reply were not written
  // in one transaction.
  Connection(db).batch(
      "CREATE TRIGGER full BEFORE INSERT ON entities WHEN new.id = 'y' BEGIN SELECT RAISE(ABORT, 'full'); "
      "END");
  EXPECT_THROW(apply({named("1:0:a", "x", "Ann"), named("2:0:a", "y", "Bob")}), DatabaseError);
  EXPECT_THAT(live(), IsEmpty());
  EXPECT_THAT(load_vector_clock(db, kHere.team), IsEmpty());
}

// The name matches whatever its case, and the pulled id replaces the one made here: the file, the
// relationship and the mark that keeps it from the relay move from "Acme" to "x". Nobody had
// edited "Acme", so there is nothing to tell the team.
TEST_F(GraphEvents, APulledNameTakesOverWhatWasReadHere) {
  entity("Acme", "place", {"/a"});
  entity("Bob", "person", {"/a"});
  relate("Bob", "works_at", "Acme", "/a");
  Connection(db).run("UPDATE entities SET relay_excluded = 1 WHERE id = 'Acme'");
  apply({named("1:0:a", "x", "ACME")});

  EXPECT_THAT(live(), ElementsAre("Bob=Bob", "x=ACME"));
  EXPECT_THAT(mentions(), ElementsAre("/a Bob", "/a x"));
  EXPECT_THAT(texts("SELECT target_entity_id FROM relationships"), ElementsAre("x"));
  EXPECT_THAT(texts("SELECT id FROM entities WHERE relay_excluded AND NOT tombstone"), ElementsAre("x"));
  EXPECT_THAT(pending(), IsEmpty());
}

TEST_F(GraphEvents, TwoEditedEntitiesWithOneNameAreJoinedAsTheNewerSaysAndAllHearOfIt) {
  entity("m", "person", {"/m"});
  entity("n", "person", {"/n"});
  edit_here("m");
  // Marks both edits as pushed, so that what is pending later comes from the joining alone.
  mark_as_pushed(db, kHere, named(edit_here("n"), "", ""));
  const std::string ahead = fmt::format("{}:7:a", unix_millis(kNow + 1h));
  apply({named("1:0:a", "a", "M"), named(ahead, "z", "N")});

  // In both pairs the lesser id stays, a before m and n before z, whichever stamp is newer. So
  // devices that join the same pair by themselves keep the same one.
  EXPECT_THAT(live(), ElementsAre("a=M", "n=N"));
  EXPECT_THAT(mentions(), ElementsAre("/m a", "/n n"));
  const std::vector<SyncEvent> told = pending_sync_events(db, kHere);
  EXPECT_THAT(each(told, &SyncEvent::target_id), ElementsAre("m", "z"));
  // The deletions must be newer than the greatest stamp seen so far, an hour ahead, or z's own
  // event would outweigh its deletion.
  for (const SyncEvent& event : told)
    EXPECT_TRUE(event.is_deletion() && parse_hlc(event.hlc) > parse_hlc(ahead));
}

TEST_F(GraphEvents, TwoNewNamesForWhatWasReadAsOneAreJoinedAsTheNewerSays) {
  const auto renamed = [](const std::string& hlc, const std::string& id, const char* name,
                          const char* former) {
    // The former name is what the files call the entity. By it a device can tell that two ids with
    // different names mean the same thing.
    SyncEvent event = named(hlc, id, name);
    event.payload->get<Object>()->insert_or_assign("former_name", former);
    return event;
  };
  const std::string later = fmt::format("{}:7:a", unix_millis(kNow + 1h));
  for (const char* id : {"a", "m", "x"})
    apply({renamed(fmt::format("1:0:{}", id), id, id, fmt::format("read {}", id).c_str())});
  // b was read as what a was read as, so it is joined to a, which takes the name "Older" from the
  // newer stamp. In the same way n goes into m.
  apply({renamed("2:0:b", "b", "Older", "read a"), renamed(later, "n", "Newer", "read m")});
  EXPECT_THAT(live(), ElementsAre("a=Older", "m=Newer", "x=x"));

  const std::vector<SyncEvent> told = pending_sync_events(db, kHere);
  EXPECT_THAT(each(told, &SyncEvent::target_id), ElementsAre("b", "n"));
  // The deletion says where the entity went, so that other devices join the two instead of
  // dropping what belonged to n.
  EXPECT_EQ(told[1].payload, json::Value(Object{{"joined_to", "m"}}));
  read_file_naming("/a", "a");
  // Neither the case nor the later renaming matters: "Read M" still leads to m.
  read_file_naming("/m", "Read M");
  EXPECT_THAT(mentions(), ElementsAre("/a a", "/m m"));

  // What a person here has renamed for themselves stays theirs, and so do their files.
  entity("Read P", "person", {"/p"});
  enter_team("");
  // Code that looks for the home folder now finds the sandbox, not that of whoever runs the tests.
  // The setting holds for the whole process.
  setenv("HOME", sandbox.path().c_str(), 1);
  update_entity(*db, {.id = "Read P", .name = "Private"});
  apply({renamed("1:0:q", "q", "Public", "read p")});
  read_file_naming("/p2", "Read P");
  EXPECT_THAT(mentions(), ElementsAre("/a a", "/m m", "/p Read P", "/p2 Read P"));
  // q had stayed apart from the private "Read P", so its deletion takes nothing from it.
  apply({deleted("2:0:q", "q")});
  EXPECT_THAT(live(), ElementsAre("Read P=Private", "a=Older", "m=Newer", "x=x"));

  // Whoever has met two entities keeps them apart, whatever they were called before.
  apply({named("3:0:a", "y", "Y")});
  apply({renamed("4:0:a", "y", "Yve", "read x")});
  EXPECT_THAT(live(), ElementsAre("Read P=Private", "a=Older", "m=Newer", "x=x", "y=Yve"));
}

TEST_F(GraphEvents, AJoinedEntityIsAsTheNewestCorrectionOfEitherSaysInWhateverOrderTheyCome) {
  // A deletion that names another entity is a join: what is said about y before or after it counts
  // for x as well.
  const SyncEvent join{"event 4", "4:0:a", "delete", "entity", "y", Object{{"joined_to", "x"}}};
  // Has a payload but no "joined_to", so it is a true deletion and not a join.
  const auto gone = [](const char* hlc, const char* id) {
    SyncEvent event = deleted(hlc, id);
    event.payload = Object{{"kind", "person"}};
    return event;
  };
  // Stamps are compared across both ids. Bea at 2 beats Ann at 1 but loses to Ann at 3; Cy at 5
  // still reaches x through y, although the join was at 4. A true deletion of y at 5 likewise
  // takes the joined entity with it.
  const struct {
    std::vector<SyncEvent> events;
    Texts names;
  } cases[] = {
      {{named("1:0:a", "x", "Ann"), named("2:0:b", "y", "Bea"), join}, {"Bea"}},
      {{named("3:0:a", "x", "Ann"), named("2:0:b", "y", "Bea"), join}, {"Ann"}},
      {{named("1:0:a", "x", "Ann"), named("2:0:b", "y", "Bea"), join, named("5:0:b", "y", "Cy")}, {"Cy"}},
      {{named("1:0:a", "x", "Ann"), named("2:0:b", "y", "Bea"), join, gone("5:0:b", "y")}, {}},
      {{named("1:0:a", "x", "Ann"), gone("2:0:b", "y"), join, named("3:0:b", "x", "Cy")}, {"Cy"}},
  };
  for (const auto& [given, expected] : cases) {
    std::vector<SyncEvent> events = given;
    std::ranges::sort(events, {}, &SyncEvent::id);
    do {
      // Former names and own events go as well, since a join made in one order would otherwise
      // show in the next.
      Connection(db).batch(
          "DELETE FROM entities; DELETE FROM entity_former_names; DELETE FROM sync_events;"
          "DELETE FROM entity_words; DELETE FROM team_entities;"
          "INSERT INTO entities_fts (entities_fts) VALUES ('delete-all')");
      for (const SyncEvent& event : events) apply({event});
      EXPECT_EQ(texts("SELECT name FROM entities WHERE tombstone = 0"), expected)
          << testing::PrintToString(each(events, &SyncEvent::hlc));
    } while (std::ranges::next_permutation(events, {}, &SyncEvent::id).found);
  }
}

// The deleted ids are unknown here, so the entity is found by its kind and the fingerprint of its
// name. "NOISE " matches "Noise" despite its case and the blank. "Edited" stays because of the
// edit made here, and "Other kind" because the event speaks of a place while ours is a person.
TEST_F(GraphEvents, ADeletionTakesWhatWasReadHereUnlessAPersonHasEditedIt) {
  for (const char* name : {"Noise", "Edited", "Other kind"}) entity(name, "person", {"/a"});
  edit_here("Edited");
  for (const char* name : {"NOISE ", "Edited", "Other kind"}) {
    SyncEvent event = deleted("5:0:a", std::string("their ") + name);
    event.payload =
        Object{{"kind", name[0] == 'O' ? "place" : "person"}, {"name_fingerprint", name_fingerprint(name)}};
    apply({event});
  }
  EXPECT_THAT(live(), ElementsAre("Edited=Edited", "Other kind=Other kind"));
  // The deletion is remembered: reading the name in another file does not bring it back.
  read_file_naming("/b", "Noise");
  EXPECT_THAT(live(), ElementsAre("Edited=Edited", "Other kind=Other kind"));
}

// Both corrections are older than the deletions made here. "Told" was deleted for the team, whose
// earlier correction C still shows; "Own" was deleted for this person alone and stays hidden from
// them, whoever names it.
TEST_F(GraphEvents, ADeletionHidesNoCorrectionThatTheTeamHadMadeBeforeAndThatComesLater) {
  setenv("HOME", sandbox.path().c_str(), 1);
  for (const char* name : {"Told", "Own"}) entity(name, "person", {"/a"});
  delete_entity(*db, "Told", kHere.team);
  delete_entity(*db, "Own", "");
  apply({named("1:0:c", "C", "Told"), named("2:0:c", "D", "Own")});
  EXPECT_THAT(live(), ElementsAre("C=Told"));
}

TEST_F(GraphEvents, WhatComesBackLeavesItsNameToWhoeverHasGotIt) {
  apply({named("1:0:a", "x", "Ann"), named("2:0:a", "y", "Bea")});
  apply({deleted("3:0:a", "x"), named("4:0:b", "y", "Ann")});
  // x was "Ann" when it was deleted, and y has that name now. x must come back as "Cid" at once:
  // with its old name it would be taken for y and joined.
  apply({named("5:0:a", "x", "Cid")});
  EXPECT_THAT(live(), ElementsAre("x=Cid", "y=Ann"));
}

TEST_F(GraphEvents, AMergeMadeElsewhereKeepsWhatOurFilesSay) {
  entity("Acme", "place", {"/a"});
  entity("Bob", "person", {"/b"});
  Connection(db).run("UPDATE entities SET relay_excluded = 1");
  // The new ids come before the deletions of the old ones, so the files have already moved to them
  // when "Acme" and "Bob" go. The later name "Robert" changes nothing about that.
  apply({named("1:0:a", "1", "Acme"), deleted("2:0:a", "Acme"), named("3:0:a", "2", "Bob"),
         deleted("4:0:a", "Bob"), named("5:0:a", "2", "Robert")});
  EXPECT_THAT(mentions(), ElementsAre("/a 1", "/b 2"));
  EXPECT_THAT(texts("SELECT id FROM entities WHERE relay_excluded AND NOT tombstone"), ElementsAre("1", "2"));
}

TEST_F(GraphEvents, TwoEntitiesThatSwapTheirNamesAreNotMerged) {
  apply({named("1:0:a", "x", "Ann"), named("2:0:a", "y", "Bea")});
  // After the first event both are called "Bea". Names may only be compared when the whole reply
  // is in, or the two would be joined halfway.
  apply({named("3:0:a", "x", "Bea"), named("4:0:a", "y", "Ann")});
  EXPECT_THAT(live(), ElementsAre("x=Bea", "y=Ann"));
}

// y was "Akme", then "Acme", and was joined to x by its name. A file that still says "Akme" must
// follow this whole way to x, while "Noise" stays deleted. x also remains a person, though the
// reading calls it a place.
TEST_F(GraphEvents, TheNextReadingUndoesNoPulledCorrection) {
  apply({named("1:0:a", "y", "Akme"), named("1:1:a", "z", "Noise")});
  apply({named("2:0:a", "y", "Acme"), deleted("2:1:a", "z")});
  apply({named("3:0:b", "x", "ACME")});
  read_file_naming("/a", "Akme");
  read_file_naming("/b", "Noise");

  EXPECT_THAT(live(), ElementsAre("x=ACME"));
  EXPECT_THAT(mentions(), ElementsAre("/a x"));
  EXPECT_EQ(get_entity(db, "x").kind, "person");
}

TEST_F(GraphEvents, OwnStampsOnlyGrowAndWaitInTheirOrder) {
  Texts stamps;
  for (int edit = 0; edit < 12; ++edit) stamps.push_back(edit_here("x"));
  clock.set_wall(kNow - 500s);
  // Opened anew after the clock went back 500 s, so the next stamp can only follow the last one if
  // that is found in the database.
  db = Database::open(sandbox / "quorva.db", {});
  stamps.push_back(edit_here("x"));
  // The counter is the greatest that fits into 32 bits, so the next own stamp cannot add to it and
  // goes on to the next millisecond, 2000001:0.
  apply({named("2000000:4294967295:z", "y", "Bob")});
  stamps.push_back(edit_here("x"));

  EXPECT_EQ(stamps[12], "1000000:12:me");
  EXPECT_EQ(stamps[13], "2000001:0:me");
  EXPECT_EQ(pending(), stamps);
  // Pushed up to counter 9, so 10 and later still wait. Compared as text, "1000000:10:me" would
  // come before "1000000:9:me" and be taken for pushed.
  mark_as_pushed(db, kHere, named(stamps[9], "", ""));
  EXPECT_THAT(pending(), ElementsAreArray(stamps.begin() + 10, stamps.end()));
}

// While the clock is a year ahead, its stamps look right and nothing is renewed. Once it is set
// back, the two edits from that year follow the greatest credible stamp, the pulled 1500000:3, as
// 1500000:4 and 1500000:5. The first edit keeps its stamp, and the entity's row gets the new one
// as well.
TEST_F(GraphEvents, StampsOfAClockThatWasFarAheadAreMadeAnew) {
  entity("x", "person", {});
  edit_here("x");
  apply({named("1500000:3:a", "y", "Bob")});
  clock.set_wall(kNow + 24h * 365);
  edit_here("x");
  edit_here("x");
  EXPECT_FALSE(renew_early_stamps(db, "me"));

  clock.set_wall(kNow);
  EXPECT_TRUE(renew_early_stamps(db, "me"));
  EXPECT_THAT(pending(), ElementsAre("1000000:0:me", "1500000:4:me", "1500000:5:me"));
  EXPECT_THAT(texts("SELECT hlc FROM entities WHERE id = 'x'"), ElementsAre("1500000:5:me"));
  EXPECT_EQ(edit_here("x"), "1500000:6:me");
}

TEST_F(GraphEvents, EachTeamGetsWhatWasMadeForItAndOnlyWhatItLacks) {
  const TeamDevice there{"other firm", "me"};
  const auto pending_there = [&] { return each(pending_sync_events(db, there), &SyncEvent::hlc); };
  // A private edit: it is pending for neither team.
  edit_here("x", "");
  const std::string first = edit_here("x"), theirs = edit_here("y", there.team), second = edit_here("x");
  EXPECT_THAT(pending(), ElementsAre(first, second));
  EXPECT_THAT(pending_there(), ElementsAre(theirs));
  EXPECT_THAT(pending_sync_events(db, {"", "me"}), IsEmpty());

  // Each team has its own mark of what was pushed. With a single one, the greater stamp pushed
  // here would hide the smaller one that the other firm still lacks.
  mark_as_pushed(db, kHere, named(second, "", ""));
  EXPECT_THAT(pending_there(), ElementsAre(theirs));  // Though its stamp is smaller.
  const WaitingEvents waiting = count_waiting_events(db, kHere);
  EXPECT_EQ(waiting.here, 0);
  EXPECT_THAT(waiting.for_other_teams, ElementsAre(Pair(there.team, 1)));

  mark_as_pushed(db, there, named(theirs, "", ""));
  // The team now has our events only up to the first, so the second waits again. The other firm's
  // mark stays as it is.
  go_back_to(db, kHere, {{"me", first}});
  EXPECT_THAT(pending(), ElementsAre(second));
  EXPECT_THAT(pending_there(), IsEmpty());
}

// The pushed stamp is kept, as others may have it. The three edits from the year ahead get the
// counters 1, 2 and 3 in the order they were made, whether for another firm, for nobody or for
// this one.
TEST_F(GraphEvents, StampsMadeAnewKeepTheirOrderAcrossTeams) {
  entity("x", "person", {});
  const std::string taken = edit_here("x");
  mark_as_pushed(db, kHere, named(taken, "", ""));
  clock.set_wall(kNow + 24h * 365);
  for (const char* team : {"other firm", "", "firm"}) edit_here("x", team);
  clock.set_wall(kNow);
  EXPECT_TRUE(renew_early_stamps(db, "me"));
  EXPECT_THAT(texts("SELECT hlc || coalesce(team, '') FROM sync_events ORDER BY rowid"),
              ElementsAre(taken + "firm", "1000000:1:meother firm", "1000000:2:me", "1000000:3:mefirm"));
}

// The entity is shown as A, the other firm's id, after this team has deleted its own X. When a
// person renames it for the team, the event must name X and the kind "client", which is what the
// team knew, and not the id and kind shown here.
TEST_F(GraphEvents, WhatTheTeamHasDeletedComesBackAsItWas) {
  entity("Read here", "person", {"/a"});
  apply_remote_sync_events(db, {"other firm", "me"}, {named("1:0:c", "A", "Read here")});
  SyncEvent client = named("2:0:b", "X", "Read here");
  client.payload->get<Object>()->insert_or_assign("kind", "client");
  apply({client, deleted("3:0:b", "X")});
  EXPECT_THAT(live(), ElementsAre("A=Read here"));

  setenv("HOME", sandbox.path().c_str(), 1);
  update_entity(*db, {.id = "A", .name = "Renamed", .team = kHere.team});
  EXPECT_THAT(texts("SELECT target_id || ' ' || json_extract(payload, '$.kind') FROM sync_events"),
              ElementsAre("X client"));
}

// Only this person calls "Uma Vel" "Ida Ost". Joining "Dr Ida" to her under that name is therefore
// told to the team as a mere renaming of "Dr Ida", without a word of the other.
TEST_F(GraphEvents, ATeamHearsANameAloneWhereOnlyThisPersonCallsAnotherOneSo) {
  setenv("HOME", sandbox.path().c_str(), 1);
  for (const char* name : {"Uma Vel", "Dr Ida", "Ann Lee", "A. Lee"}) entity(name, "person", {"/a"});
  update_entity(*db, {.id = "Uma Vel", .name = "Ida Ost", .team = ""});
  const std::string team = kHere.team;
  const TeamDevice here{team, own_node_id()};
  update_entity(*db, {.id = "Dr Ida", .name = "ida ost", .join_namesake = true, .team = team});
  const std::vector<SyncEvent> told = pending_sync_events(db, here);
  ASSERT_EQ(told.size(), 1);
  EXPECT_EQ(told[0].payload_text("name") + " < " + told[0].payload_text("former_name"), "ida ost < Dr Ida");

  update_entity(*db, {.id = "A. Lee", .name = "Ann Lee", .join_namesake = true, .team = team});
  // This join is between two names that are not private, so the team hears of it in more than one
  // event. The count of what waits goes by the person's acts, of which there are two.
  EXPECT_GT(pending_sync_events(db, here).size(), 2);
  EXPECT_EQ(count_waiting_events(db, here).here, 2) << "what the person did";

  // Neither does it hear so when they correct it again, or delete it.
  update_entity(*db, {.id = "Dr Ida", .name = "Ida", .team = team});
  delete_entity(*db, "Dr Ida", team);
  for (const SyncEvent& event : pending_sync_events(db, here)) EXPECT_NE(event.target_id, "Uma Vel");
}

TEST_F(GraphEvents, WhatAColleagueBringsBackHasTheFilesThatNameIt) {
  setenv("HOME", sandbox.path().c_str(), 1);
  read_file_naming("/a", "Kay Lee");
  const std::string id = texts("SELECT id FROM entities").front();
  delete_entity(*db, id, kHere.team);
  // The entity stays deleted, but the file is remembered and must show up once it comes back.
  read_file_naming("/b", "Kay Lee");
  EXPECT_THAT(live(), IsEmpty());
  // An hour ahead, to be newer than the deletion made at kNow and still within the day that is
  // allowed.
  SyncEvent renamed = named(fmt::format("{}:0:b", unix_millis(kNow + 1h)), "0", "Kay Harbor");
  renamed.payload->get<Object>()->insert_or_assign("former_name", "Kay Lee");
  apply({renamed});
  // Joining with the colleague's "0" may have changed the id, so the present one is asked for.
  const std::string here = entity_here(db, id);
  EXPECT_THAT(live(), ElementsAre(here + "=Kay Harbor"));
  EXPECT_THAT(mentions(), ElementsAre("/a " + here, "/b " + here));
}

// a was edited privately and b for another firm. Both are joined with what this firm sends and
// keep their ids, but no deletion or join is pending, as it would reveal ids that this team has
// not met.
TEST_F(GraphEvents, OfWhatTheTeamDoesNotKnowItHearsNothing) {
  for (const char* id : {"a", "b"}) entity(id, "person", {});
  edit_here("a", "");
  edit_here("b", "other firm");
  apply({named("1:0:x", "y", "A"), named("2:0:x", "z", "B")});
  EXPECT_THAT(live(), ElementsAre("a=A", "b=B"));
  EXPECT_THAT(pending(), IsEmpty());
}

}  // namespace
}  // namespace quorva::sync
