/*
 * Checks the full-text search over names and texts, and its repair. The table file_search holds a
 * row with name and excerpt for each file, and file_names_fts and file_texts_fts index its words
 * through triggers. The tests harm these tables by SQL or by overwriting pages of the database
 * file, then call check_search_index, which must report the repair and find the words again. What
 * file_search has lost is taken from file_index, so its rows come back but not their excerpts.
 */
#include "db/index/search_index.h"

#include <fmt/format.h>
#include <gmock/gmock.h>

#include <fstream>

#include "base/task.h"
#include "db/engine/upgrade.h"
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
  // Of both indexes: "tax return" for two words that follow each other.
  bool finds(const std::string& words) {
    // The quotes make the words a phrase and keep characters such as the dot in "a.txt" from being
    // read as query syntax. The words themselves must not hold a double quote.
    return Connection(db).exists(
        "SELECT 1 FROM file_names_fts WHERE file_names_fts MATCH ?1"
        " UNION ALL SELECT 1 FROM file_texts_fts WHERE file_texts_fts MATCH ?1",
        '"' + words + '"');
  }
  // "name: excerpt" of each row
  std::vector<std::string> rows() {
    return Connection(db).all("SELECT name || ': ' || excerpt FROM file_search",
                              [](const Row& row) { return row.text(0); });
  }
  void damage(std::string_view sql) { Connection(db).batch(sql); }

  Sandbox sandbox_;
  std::shared_ptr<Database> db = Database::open(sandbox_ / "quorva.db", {});
};

TEST_F(SearchIndex, FilesWhoseRowsWereLostCountAsUntried) {
  add("/t/a.txt", "first");
  // Both files have an attempt on record, but only a.txt has a row in file_index. With a loss
  // noted for that table, the attempt of b.txt has to go, or the file would pass for tried and
  // stay out of the index.
  damage(
      "INSERT INTO ingest_attempts (path, mtime, ocr_available, ocr_langs, extraction_version, created_at)"
      " VALUES ('/t/a.txt', 1, 0, '', 1, ''), ('/t/b.txt', 1, 0, '', 1, '');"
      "CREATE TABLE lost_rows (name TEXT, key TEXT, id INTEGER);"
      "INSERT INTO lost_rows VALUES ('file_index', NULL, 2)");
  backfill_file_search_rows(*db);
  EXPECT_FALSE(Connection(db).exists("SELECT 1 FROM ingest_attempts WHERE path = '/t/b.txt'"));
  EXPECT_TRUE(Connection(db).exists("SELECT 1 FROM ingest_attempts WHERE path = '/t/a.txt'"));
}

TEST_F(SearchIndex, KeepsTheNameWithANewExcerptAndTheExcerptWithANewName) {
  upsert_file_excerpt(db, "/t/a.txt", "first");
  upsert_file_excerpt(db, "/t/a.txt", "second");
  rename_indexed_path(db, "/t/a.txt", "/t/b.txt");
  // Indexing the file again must not empty the excerpt that the rename carried along.
  upsert_indexed_file(db, "/t/b.txt", "s", 1, 1, 1);
  EXPECT_THAT(rows(), UnorderedElementsAre("b.txt: second"));
  EXPECT_FALSE(finds("first"));
  EXPECT_FALSE(finds("a.txt"));
  EXPECT_TRUE(finds("second"));
}

TEST_F(SearchIndex, AllWordsOfALongTextAreFoundUntilItChanges) {
  const std::string path = "/t/book.txt";
  const auto store = [&](const std::string& text) {
    // Takes the whole text before upsert_file_text stores the excerpt "begins". Words far into the
    // text are found only through these two calls together.
    index_rest_of_text(*db, path, text);
    upsert_file_text(db, path, "begins", text);
  };
  std::string text;
  while (text.size() < 900'000) text += "page after page ";
  store("first " + text + "middle " + text + "last");
  EXPECT_TRUE(finds("first") && finds("middle") && finds("last"));
  // Shorter by "middle" and "last", which lay far into the old text. Their entries must go with it
  // and not stay beside the new ones.
  store("first " + text + "end");
  EXPECT_TRUE(finds("first") && finds("end"));
  EXPECT_FALSE(finds("middle") || finds("last"));
  store("short");
  EXPECT_FALSE(finds("page") || finds("end"));
  remove_indexed_file(db, path);
  // "book" comes from the file's name, so this covers both indexes.
  EXPECT_FALSE(finds("short") || finds("book"));
}

TEST_F(SearchIndex, KindAndSummaryAreFoundTogetherWithTheText) {
  add("/t/scan.pdf", "The crown costs 400");
  // Written past the functions that keep the index, so kind and summary are in file_index while
  // the search doesn't know them yet.
  Connection(db).run(
      "UPDATE file_index SET content_hash = 'x', doc_type = 'cover_letter', summary = 'By the dentist.'");
  const auto is_found = [&] {
    // All three words must be in one row: "letter" comes from the kind cover_letter, "dentist"
    // from the summary and "crown" from the excerpt.
    return Connection(db).exists(
        "SELECT 1 FROM file_texts_fts WHERE file_texts_fts MATCH 'letter AND dentist AND crown'");
  };
  EXPECT_FALSE(is_found());
  index_missing_words(*db, quorva::Run());  // It was read by an earlier version.
  EXPECT_TRUE(is_found());
  // Rebuilding the index must bring back kind and summary too, not only the excerpt.
  damage("DROP TABLE file_texts_fts_data");
  check_search_index(*db);
  EXPECT_TRUE(is_found());
  upsert_file_excerpt(db, "/t/scan.pdf", "");
  EXPECT_FALSE(finds("dentist"));
}

TEST_F(SearchIndex, IsRepairedInPlace) {
  EXPECT_EQ(check_search_index(*db), SearchIndexHealth::kHealthy);
  add("/t/a.txt", "hello");
  add("/t/b.txt", "world");
  EXPECT_EQ(check_search_index(*db), SearchIndexHealth::kHealthy);

  // An index emptied by FTS5's own command, one without its data, a missing table, and one lost
  // entry among the document sizes. The last leaves the words themselves in place, so a trial
  // search would not notice it.
  for (const char* harm : {"INSERT INTO file_names_fts (file_names_fts) VALUES ('delete-all')",
                           "DELETE FROM file_texts_fts_data", "DROP TABLE entities_fts",
                           "DELETE FROM file_names_fts_docsize WHERE id = 1"}) {
    damage(harm);
    EXPECT_EQ(check_search_index(*db), SearchIndexHealth::kRepaired) << harm;
    // "hello" is in the text index and "a" in the index of names, so both are tried.
    EXPECT_TRUE(finds("hello") && finds("a")) << harm;
    EXPECT_EQ(check_search_index(*db), SearchIndexHealth::kHealthy) << harm;
  }
}

TEST_F(SearchIndex, IsBuiltAnewFromTheFileIndex) {
  add("/t/a.txt", "hello");
  add("/t/sub/", "");
  // Has a row in file_search but none in file_index. It survives as long as file_search does, and
  // is missing after that table is dropped below.
  upsert_file_excerpt(db, "/t/not indexed.txt", "world");
  for (const char* harm :
       {"DROP TABLE file_names_fts", "DROP TABLE file_texts_fts_docsize", "DROP TABLE file_names_fts_data",
        "DROP TABLE file_texts_fts_config", "DELETE FROM file_search WHERE path = '/t/sub/'"}) {
    SCOPED_TRACE(harm);
    damage(harm);
    EXPECT_EQ(check_search_index(*db), SearchIndexHealth::kRepaired);
    EXPECT_THAT(rows(), UnorderedElementsAre("a.txt: hello", "sub: ", "not indexed.txt: world"));
    EXPECT_TRUE(finds("world"));
    // Without the triggers this write would reach file_search but not the indexes, and the next
    // check would not find them healthy.
    upsert_file_excerpt(db, "/t/a.txt", "hello");  // The triggers are there again.
    EXPECT_EQ(check_search_index(*db), SearchIndexHealth::kHealthy);
  }
  damage("DROP TABLE file_search");
  EXPECT_EQ(check_search_index(*db), SearchIndexHealth::kRepaired);
  EXPECT_THAT(rows(), UnorderedElementsAre("a.txt: ", "sub: "));
}

// As a failing disk leaves it. The engine reads each page of a table that it drops.
TEST_F(SearchIndex, IsRepairedWithDamagedPages) {
  Connection(db).transaction([&] {
    for (int n = 0; n < 3'000; ++n) add(fmt::format("/t/{} letter.txt", n), fmt::format("dear friend {}", n));
  });
  // The root page is where SQLite enters a table's tree; with it overwritten, nothing in the table
  // can be reached.
  const auto page_of = [&](const char* table) {
    return Connection(db).first(
        "SELECT rootpage FROM sqlite_schema WHERE name = ?", [](const Row& row) { return row.integer(0); },
        table);
  };
  const int64_t pages[] = {*page_of("file_names_fts_data"), *page_of("file_texts_fts_idx"),
                           *page_of("file_search")};
  // Brings the pages from the write-ahead log into the database file. Otherwise newer copies in
  // the log could hide the damage. The database is then closed, so that no cached page hides it
  // either.
  damage("PRAGMA wal_checkpoint (TRUNCATE)");
  db.reset();
  {
    std::fstream file(sandbox_ / "quorva.db", std::ios::in | std::ios::out | std::ios::binary);
    // Pages are numbered from 1, so page 5 begins at byte 4 * 4096 = 16384. This relies on pages
    // of 4096 bytes.
    for (const int64_t page : pages) file.seekp((page - 1) * 4096).write(std::string(4096, 'x').data(), 4096);
  }
  db = Database::open(sandbox_ / "quorva.db", {});
  EXPECT_EQ(check_search_index(*db), SearchIndexHealth::kRepaired);
  // The rows are complete although the root of file_search was overwritten: they come from
  // file_index.
  EXPECT_EQ(rows().size(), 3'000u);
  EXPECT_TRUE(finds("2999 letter"));
  EXPECT_EQ(check_search_index(*db), SearchIndexHealth::kHealthy);
}

TEST_F(SearchIndex, KeepsTheWordsThatCanStillBeRead) {
  Connection(db).transaction([&] {
    for (int n = 0; n < 1'000; ++n) {
      add(fmt::format("/t/{}.txt", n), fmt::format("dear friend{}", n));
      upsert_file_excerpt(db, fmt::format("/t/{}.jpg", n), "");  // Known by its name only.
    }
  });
  Connection(db).run("UPDATE file_index SET content_hash = 'known'");
  damage("PRAGMA wal_checkpoint (TRUNCATE)");
  db.reset();
  {
    std::fstream file(sandbox_ / "quorva.db", std::ios::in | std::ios::out | std::ios::binary);
    const std::string whole{std::istreambuf_iterator<char>(file), {}};
    // Finds the excerpt as raw bytes in the file, to hit the page of one row and not a whole
    // table.
    const size_t row = whole.find("dear friend500");
    ASSERT_NE(row, std::string::npos);
    // Rounds down to the start of the page: byte 10000 lies in the page that begins at 10000 /
    // 4096 * 4096 = 8192.
    file.seekp(static_cast<std::streamoff>(row / 4096 * 4096)).write(std::string(4096, 'x').data(), 4096);
  }
  db = Database::open(sandbox_ / "quorva.db", {});
  EXPECT_EQ(check_search_index(*db), SearchIndexHealth::kRepaired);
  // The excerpt of file 500 was on the lost page, yet its word is still found, because the index
  // kept it. A rebuild from the rows alone would have dropped it.
  EXPECT_TRUE(finds("friend0") && finds("friend500") && finds("friend999"));
  // The 1,000 texts and the 1,000 pictures known by name only.
  EXPECT_EQ(rows().size(), 2'000u);
  EXPECT_TRUE(Connection(db).exists(
      "SELECT 1 FROM file_search WHERE path = '/t/500.txt' AND lacks_words = 1"));  // To be read again.
}

TEST(SearchIndexGate, OpensAlsoWhenTheIndexCouldNotBeLookedAfter) {
  SearchIndexGate gate;
  EXPECT_THROW(gate.open_after([] { throw DatabaseError(1, "no"); }), DatabaseError);
  // Returns only if the gate was opened despite the exception; otherwise the test would hang here.
  // The exception itself still reaches the caller of open_after.
  gate.wait();
}

TEST_F(SearchIndex, StaysAsItWasWhenItCannotBeBuiltAnew) {
  add("/t/a.txt", "hello");
  // The repair needs new pages for this table, which the limit below denies it.
  damage("DROP TABLE entities_fts_data");
  damage(
      "PRAGMA max_page_count = 1");  // Of a full disk. The engine takes the number of pages that there are.
  EXPECT_THROW(check_search_index(*db), DatabaseError);
  // The failed repair left the other indexes usable. With room again, the same check succeeds.
  EXPECT_TRUE(finds("hello"));
  damage("PRAGMA max_page_count = 100000");
  EXPECT_EQ(check_search_index(*db), SearchIndexHealth::kRepaired);
}

}  // namespace
}  // namespace quorva
