/*
 * Runs the local index of Clio matters against a real database in a sandbox: storing, searching by
 * typed words, searching by the text of a file, and clearing. Each test starts with the three
 * matters that the fixture stores and may add to them or replace them. When it ends, the fixture
 * has SQLite check the full-text index, so a change that leaves old words behind fails even where
 * no search looks for them.
 */
#include "clio/index/matters.h"

#include <gmock/gmock.h>

#include "clio/index/categories.h"
#include "clio/index/owner.h"
#include "tests/sandbox.h"

namespace quorva::clio {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;
using testing::UnorderedElementsAreArray;
using Ids = std::vector<std::string>;

// All of them share the client id 1, whatever the client's name. The tests tell matters apart by
// their own ids.
Matter matter(int64_t id, std::string client, std::string description) {
  return {.id = id, .description = std::move(description), .client = ClientRef{1, std::move(client)}};
}

Ids ids_of(const std::vector<ClioMatterBrief>& matters) {
  Ids ids;
  for (const ClioMatterBrief& found : matters) ids.push_back(found.id);
  return ids;
}

class MattersTest : public testing::Test {
 protected:
  // The third matter has nothing but an id, for the test of what Clio leaves out.
  MattersTest() {
    upsert_clio_matters(db, {matter(1, "Smith LLC", "Smith v. Jones"),
                             matter(2, "Müller", "Lease or sale"),
                             {.id = 9'007'199'254'740'993}});
  }
  ~MattersTest() override {
    // Fails when an entry of the full-text index is not that of its row.
    EXPECT_NO_THROW(Connection(db).run(
        "INSERT INTO clio_matters_fts (clio_matters_fts, rank) VALUES ('integrity-check', 1)"));
  }

  Ids search(std::string_view typed) { return ids_of(search_clio_matters(db, typed, -1)); }

  // The sandbox comes first so that it outlives the database whose file it holds.
  Sandbox sandbox;
  std::shared_ptr<Database> db = Database::open(sandbox / "quorva.db", {});
};

// The last word may be the beginning of one, so "Smith v. Jon" finds matter 1, but "smi Jones"
// finds nothing. Words such as OR and NOT are looked up like others: "Lease OR" finds "Lease or
// sale". Case and accents make no difference, and input without any word finds nothing.
TEST_F(MattersTest, WhateverAPersonTypesIsWordsThatMustAllBeThere) {
  const std::pair<const char*, Ids> cases[] = {
      {"smi", {"1"}},     {"Smith v. Jon", {"1"}}, {"smi Jones", {}}, {"Smith x Jones", {}},
      {"MULLER", {"2"}},  {"Lease OR", {"2"}},     {"Smith OR", {}},  {"NOT", {}},
      {"\"Smith", {"1"}}, {" *:- ", {}},
  };
  for (const auto& [typed, ids] : cases) EXPECT_THAT(search(typed), UnorderedElementsAreArray(ids)) << typed;
  EXPECT_THAT(search_clio_matters(db, "Smith", 0), IsEmpty());
}

// The straight and the curly apostrophe count alike, both in Clio and in what is typed. A single
// letter may stand for a first name even when it isn't the last word, as in "s o'brien".
TEST_F(MattersTest, ANameIsFoundWithoutItsApostropheAndByAnInitial) {
  upsert_clio_matters(db, {matter(7, "Simon O'Brien", "Accident"), matter(8, "Nina D’Souza", "Divorce")});
  for (const char* typed : {"obrien", "OBrien Simon", "simon obr", "s o'brien", "S O’B"})
    EXPECT_THAT(search(typed), ElementsAre("7")) << typed;
  EXPECT_THAT(ids_of(clio_matters_fts_query(db, "NDSouza DSouza_payslip", {}, 30)), ElementsAre("8"));
  // The pair is an initial with its family name, handed over apart from the text.
  EXPECT_THAT(ids_of(clio_matters_fts_query(db, "OBrien", {{"s", "obrien"}}, 30)), ElementsAre("7"));
}

TEST_F(MattersTest, AnyOfAFilesFirst64DifferentWordsFindsAMatter) {
  const auto find = [&](const std::string& text) { return ids_of(clio_matters_fts_query(db, text, {}, 30)); };
  EXPECT_THAT(find("Re: JONES, lease AND"), UnorderedElementsAre("1", "2"));
  // Matter 1 has the word "v", yet single letters in the text of a file lead nowhere.
  EXPECT_THAT(find("v ü"), IsEmpty());
  std::string many;
  // This makes 63 different words, each there twice but for its case. Jones is then the 64th and
  // still counts, while Lease is the 65th and is dropped, so matter 2 isn't found. If repeats were
  // counted, neither would be.
  for (int i = 0; i < 63; ++i) many += "word" + std::to_string(i) + " WORD" + std::to_string(i) + " ";
  EXPECT_THAT(find(many + "Jones Lease"), ElementsAre("1"));
}

TEST_F(MattersTest, OldWordsGoWithTheirMatter) {
  // The same id twice in one call: the later one stands, and the words of the earlier have to
  // leave the index too.
  upsert_clio_matters(db, {matter(1, "Smith LLC", "Estate"), matter(1, "Smith LLC", "Boundary")});
  EXPECT_THAT(search("Jones"), IsEmpty());
  EXPECT_THAT(search("Estate"), IsEmpty());
  EXPECT_THAT(search("Boundary"), ElementsAre("1"));

  remove_other_matters(db, {"1"});
  upsert_clio_matters(db, {matter(3, "Baker", "Trust")});  // It gets the row number of one that went.
  EXPECT_THAT(search("Lease"), IsEmpty());
  EXPECT_EQ(count_clio_matters(db), 2);
}

TEST_F(MattersTest, APageIsStoredWholeOrNotAtAll) {
  // FAIL, unlike ABORT or ROLLBACK, undoes nothing by itself. Matter 1 has been changed by the
  // time matter 4 is refused, so finding Smith again shows that the storing code took the change
  // back.
  Connection(db).batch(
      "CREATE TRIGGER refuse BEFORE INSERT ON clio_matters WHEN new.id = '4' BEGIN SELECT RAISE(FAIL, 'no'); "
      "END");
  EXPECT_THAT(
      [&] {
        upsert_clio_matters(db, {matter(1, "Changed", ""), matter(4, "", "")});
      },
      testing::ThrowsMessage<Error>("upsert matter: no"));
  EXPECT_THAT(search("Smith"), ElementsAre("1"));
}

// The id is 2^53 + 1, which a double can't hold: on the way through one it would become
// 9007199254740992. The second lookup makes sure that this neighbour isn't taken for it.
TEST_F(MattersTest, AMatterKeepsItsExactIdAndWhatClioLeftOut) {
  const auto raw = Connection(db).first("SELECT raw_json FROM clio_matters WHERE id = '9007199254740993'",
                                        [](const Row& row) { return row.text(0); });
  EXPECT_EQ(raw, R"({"client":null,"description":null,"display_number":null,"id":9007199254740993,)"
                 R"("status":null,"updated_at":null})");
  EXPECT_EQ(get_clio_matter(db, "9007199254740993")->client_name, "");
  EXPECT_FALSE(get_clio_matter(db, "9007199254740992"));
}

TEST_F(MattersTest, AnotherAccountFindsNothingOfTheOneBefore) {
  ClioAuth auth;
  auth.region = "US";
  auth.clio_user_id = "1";
  take_index_for(db, auth);
  upsert_clio_matters(db, {matter(1, "Smith", "")});
  // Categories whose name is empty or null are not listed.
  upsert_clio_document_categories(db, {{1, "alpha"}, {2, "Zeta"}, {3, ""}, {4, std::nullopt}});
  // The same account again, so what is stored must stay.
  take_index_for(db, auth);
  EXPECT_THAT(search("Smith"), ElementsAre("1"));
  EXPECT_EQ(json::to_json_string(list_clio_document_categories(db)),
            R"([{"id":"2","name":"Zeta"},{"id":"1","name":"alpha"}])");

  // The user id is still "1". Another region alone makes it another account.
  auth.region = "EU";
  take_index_for(db, auth);
  EXPECT_THAT(search("Smith"), IsEmpty());
  EXPECT_THAT(list_clio_document_categories(db), IsEmpty());
}

}  // namespace
}  // namespace quorva::clio
