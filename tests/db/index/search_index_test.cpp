#include "db/index/search_index.h"

#include <gmock/gmock.h>

#include "db/index/file_index.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

using testing::UnorderedElementsAre;

class SearchIndex : public testing::Test {
 protected:
  void add(std::string_view path, std::string_view excerpt) {
    upsert_indexed_file(db, path, "s", 1, 1, 1);
    upsert_file_excerpt(db, path, excerpt);
  }
  bool finds(const std::string& term) { return filename_index_has_match(db, {term}); }
  // "name: excerpt" of each row
  std::vector<std::string> rows() {
    return Connection(db).all("SELECT name || ': ' || excerpt FROM file_search",
                              [](const Row& row) { return row.text(0); });
  }
  void damage(std::string_view sql) { Connection(db).batch(sql); }

  Sandbox sandbox_;
  std::shared_ptr<Database> db = Database::open(sandbox_ / "quorva.db", {});
};

TEST_F(SearchIndex, FindsWordsAsAPhraseAndNoOperators) {
  add("/t/Tax return 2023.pdf", "Dear Mr O'Brien, the total is 300 €");
  add("/t/été/Übersicht.txt", "");
  struct {
    std::string_view term;
    bool found;
  } const cases[] = {
      {"tax return", true},
      {"return tax", false},
      {"TAX", true},
      {"\"tax\" - (return)", true},
      {"o'brien", true},
      {"tax OR nothing", false},
      {"tax*", true},
      {"ta*", false},
      {"übersicht", true},
      {"name:tax", false},
      {"\"", false},
      {"", false},
      {"tax NOT dear", false},
      {"2023", true},
      {"e\u0301te\u0301", true},  // With its accents apart.
      {std::string_view("tax\0return", 10), true},
  };
  for (const auto& [term, found] : cases) EXPECT_EQ(finds(std::string(term)), found) << term;
  EXPECT_TRUE(filename_index_has_match(db, {"nothing", "--", "tax"}));
  EXPECT_FALSE(filename_index_has_match(db, {}));

  damage("DROP TABLE file_fts");
  EXPECT_THROW(finds("tax"), DatabaseError);
}

TEST_F(SearchIndex, KeepsTheNameWithANewExcerptAndTheExcerptWithANewName) {
  upsert_file_excerpt(db, "/t/a.txt", "first");
  upsert_file_excerpt(db, "/t/a.txt", "second");
  rename_indexed_path(db, "/t/a.txt", "/t/b.txt");
  upsert_indexed_file(db, "/t/b.txt", "s", 1, 1, 1);
  EXPECT_THAT(rows(), UnorderedElementsAre("b.txt: second"));
  EXPECT_FALSE(finds("first"));
  EXPECT_FALSE(finds("a.txt"));
  EXPECT_TRUE(finds("second"));
}

TEST_F(SearchIndex, IsRepairedInPlace) {
  EXPECT_EQ(check_search_index(*db), SearchIndexHealth::kHealthy);
  add("/t/a.txt", "hello");
  add("/t/b.txt", "world");
  EXPECT_EQ(check_search_index(*db), SearchIndexHealth::kHealthy);

  for (const char* harm : {"INSERT INTO file_fts (file_fts) VALUES ('delete-all')",
                           "DELETE FROM file_fts_data", "DELETE FROM file_fts_docsize WHERE id = 1"}) {
    damage(harm);
    EXPECT_EQ(check_search_index(*db), SearchIndexHealth::kRepaired) << harm;
    EXPECT_TRUE(finds("hello")) << harm;
    EXPECT_EQ(check_search_index(*db), SearchIndexHealth::kHealthy) << harm;
  }
}

TEST_F(SearchIndex, IsBuiltAnewFromTheFileIndex) {
  add("/t/a.txt", "hello");
  add("/t/sub/", "");
  upsert_file_excerpt(db, "/t/not indexed.txt", "world");
  for (const char* harm :
       {"SELECT 1", "DROP TABLE file_fts", "DROP TABLE file_fts_docsize", "DROP TABLE file_fts_data",
        "DROP TABLE file_fts_config", "DELETE FROM file_search WHERE path = '/t/sub/'"}) {
    SCOPED_TRACE(harm);
    damage(harm);
    EXPECT_EQ(reproject_file_search(db), 3);
    EXPECT_THAT(rows(), UnorderedElementsAre("a.txt: hello", "sub: ", "not indexed.txt: world"));
    EXPECT_TRUE(finds("world"));
    upsert_file_excerpt(db, "/t/a.txt", "hello");  // The triggers are there again.
    EXPECT_EQ(check_search_index(*db), SearchIndexHealth::kHealthy);
  }
  damage("DROP TABLE file_search");
  EXPECT_EQ(reproject_file_search(db), 2);
  EXPECT_THAT(rows(), UnorderedElementsAre("a.txt: ", "sub: "));
}

TEST(SearchIndexGate, OpensAlsoWhenTheIndexCouldNotBeLookedAfter) {
  SearchIndexGate gate;
  EXPECT_THROW(gate.open_after([] { throw DatabaseError(1, "no"); }), DatabaseError);
  gate.wait();
}

TEST_F(SearchIndex, StaysAsItWasWhenItCannotBeBuiltAnew) {
  add("/t/a.txt", "hello");
  damage(
      "CREATE TABLE blocker (id INTEGER PRIMARY KEY, path REFERENCES file_search (path));"
      "INSERT INTO blocker VALUES (1, '/t/a.txt')");  // So that file_search can't be dropped.
  EXPECT_THROW(reproject_file_search(db), DatabaseError);
  EXPECT_TRUE(finds("hello"));
  EXPECT_EQ(check_search_index(*db), SearchIndexHealth::kHealthy);
}

TEST_F(SearchIndex, ASampleLeavesOutOnlyRowsWithoutAPath) {
  add("/t/a.txt", "words");
  add("/t/b.txt", "more words");
  add("/t/c.txt", "");
  damage("UPDATE file_search SET excerpt = x'00' WHERE path = '/t/b.txt'");
  damage("UPDATE file_search SET path = x'00' WHERE path = '/t/c.txt'");
  std::vector<std::string> found;
  for (const FileExcerpt& file : sample_file_search_rows(db, 10))
    found.push_back(file.path + ": " + file.excerpt);
  EXPECT_THAT(found, UnorderedElementsAre("/t/a.txt: words", "/t/b.txt: "));
}

}  // namespace
}  // namespace quorva
