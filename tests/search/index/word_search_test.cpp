#include <fmt/format.h>

#include "search/index/file_matches.h"
#include "search/index/index_keeper.h"
#include "search/index/local_search.h"
#include "tests/search/indexed_files.h"

namespace quorva::search {
namespace {

using WordSearch = IndexedFiles;

TEST_F(WordSearch, TypeaheadWantsAllWordsAndPutsNamesFirst) {
  file("notes.txt", "my tax return is late");
  file("Tax return.txt", "figures");
  file("taxi.txt", "no return");
  std::filesystem::remove(file("tax return, gone.txt"));
  EXPECT_THAT(names(typeahead_files(*db, "TAX retu", 8)), ElementsAre("Tax return.txt", "notes.txt"));
  EXPECT_THAT(typeahead_files(*db, "tax", 0), IsEmpty());
}

TEST_F(WordSearch, AmongVeryManyMatchesTheNameIsStillFound) {
  Connection(db).transaction([&] {
    for (int n = 0; n < 2100; ++n) file(fmt::format("{}.txt", n), "lease");
  });
  file("The lease.txt");
  const auto found = names(typeahead_files(*db, "le", 3));
  EXPECT_THAT(found, ElementsAre("The lease.txt", "0.txt", "1.txt"));
}

TEST_F(WordSearch, FindsByEntityByPartOfItsNameAndByWords) {
  entity("Corvane Group", "organization", {file("a.txt")});
  entity("$1,200", "financial", {file("b.txt")});
  entity("report-2024", "document", {file("c.txt")});
  file("d.txt", "all invoices to pay");
  const std::pair<const char*, std::vector<std::string>> cases[] = {
      {"corvane", {"a.txt"}},
      {"orvan", {"a.txt"}},
      {"paid $1,200", {"b.txt"}},
      {"report-2024", {"c.txt"}},
      {"invoices from Corvane", {"a.txt", "d.txt"}},
      {"to", {"d.txt"}},
      {"to nobody", {}},
      {"nobody $", {"b.txt"}},
      {"\"()", {}},
  };
  for (const auto& [query, expected] : cases) {
    EXPECT_THAT(names(search_graph_and_files(*db, query, UINT64_MAX)),
                testing::UnorderedElementsAreArray(expected))
        << query;
  }
}

TEST_F(WordSearch, AFileWithAllTheWordsComesFirstAlsoWhenItNamesAnEntity) {
  entity("Harbour Hosting GmbH", "organization", {file("Invoice Hosting.txt", "invoice of Harbour Hosting")});
  file("Minutes of last year.txt", "last year");
  for (int n = 0; n < 20; ++n) file(fmt::format("{}.txt", n), "nothing of it");
  EXPECT_THAT(names(search_graph_and_files(*db, "invoice from Harbour Hosting last year", 8)),
              ElementsAre("Invoice Hosting.txt", "Minutes of last year.txt"));
}

TEST_F(WordSearch, NothingThatIsTypedMakesItFail) {
  entity("Ann", "person", {file("a.txt", "text")});
  std::string many_words;
  for (int n = 0; n < 50'000; ++n) many_words += fmt::format("w{} ", n);
  const std::string queries[] = {"AND",      "a OR",
                                 "NOT",      "NEAR(a",
                                 "\"",       "name:",
                                 "-x",       "'; --",
                                 "*",        "\xff\xfe",
                                 "İ",        "²",
                                 "😀",        std::string("a\0b", 3),
                                 many_words, std::string(100'000, 'x')};
  for (const std::string& query : queries) {
    EXPECT_NO_THROW(typeahead_files(*db, query, 8)) << query.substr(0, 20);
    EXPECT_NO_THROW(search_graph_and_files(*db, query, 8)) << query.substr(0, 20);
  }
}

TEST_F(WordSearch, AnOlderIndexGetsItsPrefixesAndKeepsItsWords) {
  Connection(db).batch(
      "DROP TABLE file_fts; CREATE VIRTUAL TABLE file_fts USING fts5(name, excerpt, path, "
      "content='file_search', content_rowid='id')");
  file("a.txt", "lease");
  add_prefix_index(db);
  EXPECT_TRUE(
      Connection(db).exists("SELECT 1 FROM sqlite_master WHERE name = 'file_fts' AND sql LIKE '%prefix%'"));
  EXPECT_THAT(names(typeahead_files(*db, "l", 8)), ElementsAre("a.txt"));
}

class IndexHealth : public IndexedFiles {
 protected:
  IndexHealth() {
    gate.open_after([] {});
    file("lease.txt", "signed");
  }
  std::vector<std::string> find() {
    return names(keeper.run([](Database& database) { return typeahead_files(database, "signed", 8); }));
  }
  SearchIndexGate gate;
  IndexKeeper keeper{*db, gate};
};

TEST_F(IndexHealth, DamageThatCountsDoNotShowIsLookedForAfterAFailedSearch) {
  Connection(db).batch("UPDATE file_fts_data SET block = CAST(replace(block, 'signed', 'aigned') AS BLOB)");
  EXPECT_EQ(keeper.health().status, SearchIndexHealth::kHealthy);
  EXPECT_THROW(keeper.run([](Database&) -> int { throw Error("malformed"); }), Error);
  EXPECT_EQ(keeper.health().status, SearchIndexHealth::kRepaired);
  EXPECT_EQ(keeper.health().status, SearchIndexHealth::kHealthy);
}

TEST_F(IndexHealth, ALostIndexIsToldAndRepairedWithItsWords) {
  Connection(db).batch("DROP TABLE file_fts");
  EXPECT_THAT([&] { find(); },
              testing::ThrowsMessage<Error>(testing::StartsWith("Local file index is unavailable: ")));
  EXPECT_EQ(keeper.health().status, SearchIndexHealth::kUnrepairable);
  EXPECT_EQ(json::to_json_string(keeper.repair()),
            R"({"contentRows":1,"indexedRows":1,"restoredPaths":1,"status":"repaired"})");
  EXPECT_THAT(find(), ElementsAre("lease.txt"));
}

}  // namespace
}  // namespace quorva::search
