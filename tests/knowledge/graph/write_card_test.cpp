/*
 * Stores cards as a model would reply them and inspects the resulting tables by SQL. A test hands
 * JSON rows to write(), which wraps them into a reply for one file, parses it and writes the card
 * under the given path. After each test TearDown compares the full-text index with the entities
 * that have no tombstone, so a test that changes those by SQL must keep the index in step itself.
 */
#include "knowledge/graph/write_card.h"

#include <fmt/format.h>
#include <gmock/gmock.h>

#include "knowledge/graph/duplicate_entities.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

class WriteCard : public testing::Test {
 protected:
  // The reply calls its file "f" throughout; the path argument decides whose card it becomes.
  // Doubled braces are literal ones to fmt.
  void write(const char* path, std::string_view entities, std::string_view relationships = "") {
    const std::string reply =
        fmt::format(R"({{"files": [{{"file": "f", "entities": [{}], "relationships": [{}]}}]}})", entities,
                    relationships);
    write_card_to_graph(database_, path, parse_card_batch_reply(reply)[0],
                        make_edit_stamp(database_, "device"));
  }

  std::vector<std::string> texts(const char* sql) {
    return db().all(sql, [](const Row& row) { return row.text(0); });
  }
  std::vector<std::string> mentions() {
    return texts(
        "SELECT m.source_file_path || ' ' || name FROM entity_mentions m JOIN entities ON id = entity_id "
        "WHERE tombstone = 0 ORDER BY 1");
  }
  std::vector<std::string> live() {
    return texts("SELECT name FROM entities WHERE tombstone = 0 ORDER BY 1");
  }
  // The full-text index has exactly the live ones.
  void TearDown() override {
    // FTS5 keeps one docsize row for each indexed row, which shows what is indexed without a
    // search. Joining '' to the number turns it into text for row.text.
    EXPECT_EQ(texts("SELECT '' || id FROM entities_fts_docsize ORDER BY id"),
              texts("SELECT '' || rowid FROM entities WHERE tombstone = 0 ORDER BY rowid"));
  }

  Connection db() { return Connection(database_); }

  Sandbox sandbox_;
  std::shared_ptr<Database> database_ = Database::open(sandbox_ / "quorva.db", {});
};

TEST_F(WriteCard, FilesShareEntitiesAndANewCardReplacesTheOld) {
  write("/a",
        R"(["Ann", "person", null, "high", null, null, null, {"role": " ", "list": []}], ["Bob", "person"])",
        R"(["Ann", "Bob", "related_to"])");
  // " ANN" joins the Ann of /a and her first spelling stays. Confidence remains "high" against the
  // later "low", the role is added, and the blank role and empty list of the first card leave no
  // trace.
  write("/b", R"([" ANN", "person", null, "low", null, null, null, {"role": "buyer"}])");
  EXPECT_THAT(texts("SELECT properties FROM entities_fts WHERE entities_fts MATCH 'buyer'"),
              ElementsAre(R"({"confidence":"high","role":"buyer"})"));

  // Bob was mentioned only in /a and goes with its old card, as does the relationship; Ann is held
  // by /b.
  write("/a", R"(["Cid", "person"])");
  EXPECT_THAT(mentions(), ElementsAre("/a Cid", "/b Ann"));
  EXPECT_THAT(live(), ElementsAre("Ann", "Cid"));
  EXPECT_THAT(texts("SELECT id FROM relationships"), IsEmpty());
}

TEST_F(WriteCard, WhatAPersonEditedStaysAndWhatTheyDeletedStaysAway) {
  write("/a", R"(["Ann", "person"], ["Bob", "person"])");
  // SQL bypasses the upkeep of the index, so Bob's row is taken out by hand. The FTS5 'delete'
  // command needs the very values that were indexed.
  db().batch(
      "UPDATE entities SET user_edited = 1, kind = 'friend';"
      "INSERT INTO entities_fts (entities_fts, rowid, name, properties) SELECT 'delete', rowid, name, "
      "properties"
      " FROM entities WHERE name = 'Bob';"
      "UPDATE entities SET tombstone = 1 WHERE name = 'Bob'");
  // "bob" matches the deleted Bob, and the card must neither revive him nor create a second one.
  write("/a", R"(["Ann", "person"], ["bob", "person"])", R"(["Ann", "bob", "related_to"])");
  EXPECT_THAT(mentions(), ElementsAre("/a Ann"));
  // An empty card takes Ann's last mention away, but an edited entity outlives its mentions and
  // keeps the kind the person gave it.
  write("/a", "");
  EXPECT_THAT(texts("SELECT name || ' ' || kind FROM entities WHERE tombstone = 0"),
              ElementsAre("Ann friend"));
  // Let go first, so that the file is really opened anew.
  database_.reset();
  database_ = Database::open(sandbox_ / "quorva.db", {});
  EXPECT_THAT(mentions(), IsEmpty()) << "the next start brings nobody back";
}

TEST_F(WriteCard, AFailureLeavesTheOldKnowledgeWhole) {
  write("/a", R"(["Ann", "person"])");
  // The refusal comes at the relationship, when Bob and Cid may already be stored and Ann's
  // mention removed. All of that has to be rolled back.
  db().batch(
      "CREATE TRIGGER refuse BEFORE INSERT ON relationships BEGIN SELECT RAISE(ABORT, 'disk is full'); END");
  EXPECT_THROW(write("/a", R"(["Bob", "person"], ["Cid", "person"])", R"(["Bob", "Cid", "cites"])"),
               DatabaseError);
  EXPECT_THAT(mentions(), ElementsAre("/a Ann"));
  EXPECT_THAT(live(), ElementsAre("Ann"));
}

TEST_F(WriteCard, EntitiesOfOneNameAreMergedIntoTheEditedOne) {
  write("/a", R"(["ÉVA", "person"], ["Bob", "person"])", R"(["Bob", "ÉVA", "works_for"])");
  // With this stale value the card of /b cannot find ÉVA and creates a second entity, which gives
  // the merge something to do.
  db().run("UPDATE entities SET normalized_name = 'as an old version wrote it' WHERE name = 'ÉVA'");
  write("/b", R"(["Éva ", "person"])");
  db().run("UPDATE entities SET user_edited = 1 WHERE name = 'Éva '");

  EXPECT_EQ(json::to_json_string(merge_duplicate_entities(database_)),
            R"({"entities_checked":2,"duplicates_merged":1,"groups_found":1})");
  // The edited entity survives although it is the newer one, and takes over the mention in /a and
  // Bob's relationship.
  EXPECT_THAT(mentions(), ElementsAre("/a Bob", "/a Éva ", "/b Éva "));
  EXPECT_THAT(texts("SELECT name FROM relationships JOIN entities e ON e.id = target_entity_id"),
              ElementsAre("Éva "));
  EXPECT_EQ(merge_duplicate_entities(database_).groups_found, 0u);
}

TEST_F(WriteCard, NamesThatDifferOnlyInTheirApostrophesOrHyphensAreOne) {
  // Written with a curly apostrophe and a non-breaking hyphen; the card of /b uses the plain signs
  // and must meet the same entity.
  write("/a", R"(["O’Reilly Jean‑Luc", "person"])");
  write("/b", R"(["O'Reilly Jean-Luc", "person"])");
  EXPECT_THAT(mentions(), ElementsAre("/a O’Reilly Jean‑Luc", "/b O’Reilly Jean‑Luc"));

  // As an older version has stored them.
  db().run("UPDATE entities SET normalized_name = lower(name)");
  // A former name in the old form as well. The subquery is unambiguous because there is still one
  // entity.
  db().run("INSERT INTO entity_former_names VALUES ('d’arcy', (SELECT id FROM entities))");
  // The plain spelling no longer matches the stored one, so a second entity appears.
  write("/b", R"(["O'Reilly Jean-Luc", "person"])");
  EXPECT_THAT(live(), SizeIs(2));
  EXPECT_EQ(merge_duplicate_entities(database_).duplicates_merged, 1u);
  // After the merge the stored forms match again, both for the name and, with D'Arcy, for the
  // former name.
  write("/c", R"(["O'REILLY JEAN-LUC", "person"])");
  write("/d", R"(["D'Arcy", "person"])");
  EXPECT_THAT(live(), ElementsAre("O’Reilly Jean‑Luc"));
}

}  // namespace
}  // namespace quorva
