/*
 * Checks that what the database knows of a file follows it to a new path and goes when the file is
 * forgotten. The tests write entities, mentions, relationships and reading records as plain rows,
 * call the functions that rekey or forget, and compare what the tables then hold. Rows at similar
 * paths stand by as controls, because a match that is too wide would move or delete what belongs
 * to another file.
 */
#include "db/index/file_graph.h"

#include <gmock/gmock.h>

#include "db/index/file_index.h"
#include "db/index/reading_records.h"
#include "db/index/search_index.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

using testing::ElementsAre;

// Handed to the functions as the time of the change, so a row they touched can be told from one
// that still has the empty updated_at of add_entity.
constexpr std::string_view kNow = "2026-03-01T09:30:00+00:00";

class FileGraph : public testing::Test {
 protected:
  // The id serves as the name too.
  void add_entity(std::string_view id, std::string_view first_file, bool user_edited = false) {
    db.run(
        "INSERT INTO entities (id, kind, name, source_file_path, created_at, updated_at, user_edited)"
        " VALUES (?1, 'person', ?1, ?2, '', '', ?3)",
        id, first_file, user_edited);
  }
  void mention(std::string_view entity, std::string_view path) {
    db.run("INSERT INTO entity_mentions (entity_id, source_file_path, created_at) VALUES (?, ?, '')", entity,
           path);
  }
  void relate(std::string_view id, std::string_view path) {
    db.run(
        "INSERT INTO relationships (id, source_entity_id, target_entity_id, kind, source_file_path, "
        "created_at)"
        " VALUES (?, 'A', 'B', 'works_for', ?, '')",
        id, path);
  }
  std::vector<std::string> texts(std::string_view sql) {
    return db.all(sql, [](const Row& row) { return row.text(0); });
  }
  std::vector<std::string> mentions() {
    return texts("SELECT entity_id || ' in ' || source_file_path FROM entity_mentions ORDER BY 1");
  }
  std::vector<std::string> relationships() {
    return texts("SELECT id || ' in ' || source_file_path FROM relationships ORDER BY 1");
  }

  Sandbox sandbox_;
  // The order of these members matters: the database needs the folder and the connection needs the
  // database. They are destroyed in reverse, so the connection goes first and the folder last.
  const std::shared_ptr<Database> database = Database::open(sandbox_ / "quorva.db", {});
  Connection db{database};
};

TEST_F(FileGraph, FollowsAFile) {
  for (const char* entity : {"A", "B"}) add_entity(entity, "/t/old");
  mention("A", "/t/old");
  // A is mentioned at both paths, so moving the old mention would make a second one for the same
  // file. One has to remain.
  mention("A", "/t/new");
  mention("B", "/t/old");
  relate("moved", "/t/old");
  // What the graph held for the new path gives way to what arrives from the old one.
  relate("replaced", "/t/new");
  // Begins with the old path but is another file.
  relate("elsewhere", "/t/old2");

  rekey_file_in_graph(db, "/t/old", "/t/new", kNow);
  // A move onto itself must change nothing. Were the target emptied first here as well, the rows
  // that have just arrived would be lost.
  rekey_file_in_graph(db, "/t/new", "/t/new", kNow);
  EXPECT_THAT(mentions(), ElementsAre("A in /t/new", "B in /t/new"));
  EXPECT_THAT(relationships(), ElementsAre("elsewhere in /t/old2", "moved in /t/new"));
  EXPECT_THAT(texts("SELECT source_file_path || ' ' || updated_at FROM entities"),
              ElementsAre("/t/new 2026-03-01T09:30:00+00:00", "/t/new 2026-03-01T09:30:00+00:00"));
}

TEST_F(FileGraph, AFileThatWasKnownAtTheNewPlaceIsForgotten) {
  for (const char* entity : {"A", "B"}) add_entity(entity, "/t/x");
  // The sizes 1 and 2 tell the two rows apart: "/t/new 1" below means that the moved file's row
  // survived.
  upsert_indexed_file(db, "/t/old", "", 1, 1, 1);
  upsert_indexed_file(db, "/t/new", "", 2, 2, 1);
  mention("A", "/t/old");
  mention("B", "/t/new");

  rekey_file_in_graph(db, "/t/old", "/t/new", kNow);
  rename_indexed_path(db, "/t/old", "/t/new");
  EXPECT_THAT(texts("SELECT file_path || ' ' || file_size FROM file_index"), ElementsAre("/t/new 1"));
  EXPECT_THAT(texts("SELECT path FROM file_search"), ElementsAre("/t/new"));
  EXPECT_THAT(mentions(), ElementsAre("A in /t/new"));
}

TEST_F(FileGraph, ReadingRecordsFollowAFile) {
  // The path in capitals shows that paths are compared with regard to case.
  for (const char* path : {"/t/old", "/t/new", "/t/OLD"}) {
    // Each row carries the path it was written for in a text column. After the move "/t/new: read
    // /t/old" proves that the row came from the old path and replaced the one that was there.
    db.run("INSERT INTO ocr_cache VALUES (?1, 1, 1, 'text of ' || ?1, '', '')", path);
    db.run("INSERT INTO ingest_attempts VALUES (?1, 1, 1, '', 4, 'read ' || ?1)", path);
    db.run("INSERT INTO ingest_failures VALUES (?1, 1, 1, 'timeout', 1, '', '', 'failed ' || ?1)", path);
    db.run("INSERT INTO pdf_crashes VALUES (?1, 1, 1, 1, 1, 'crashed ' || ?1)", path);
  }
  // One row moved in each of the four tables; the replaced rows are not counted. The second call
  // finds nothing at the old path.
  EXPECT_EQ(rekey_reading_records(db, "/t/old", "/t/new"), 4);
  EXPECT_EQ(rekey_reading_records(db, "/t/old", "/t/new"), 0);
  const char* all = R"sql(
    SELECT path || ': ' || text FROM ocr_cache UNION SELECT path || ': ' || created_at FROM ingest_attempts
    UNION SELECT path || ': ' || updated_at FROM ingest_failures
    UNION SELECT path || ': ' || updated_at FROM pdf_crashes)sql";
  EXPECT_THAT(texts(all),
              ElementsAre("/t/OLD: crashed /t/OLD", "/t/OLD: failed /t/OLD", "/t/OLD: read /t/OLD",
                          "/t/OLD: text of /t/OLD", "/t/new: crashed /t/old", "/t/new: failed /t/old",
                          "/t/new: read /t/old", "/t/new: text of /t/old"));
}

TEST_F(FileGraph, FollowsAFolder) {
  // Only the first two lie in the folder. "/t/Docs2" merely shares its beginning, the backslash is
  // part of a name here, and "/t/docs" differs in case.
  for (const char* path : {"/t/Docs/a", "/t/Docs/in/b", "/t/Docs2/c", "/t/Docs\\d", "/t/docs/e"}) {
    upsert_indexed_file(db, path, "", 1, 1, 1);
    mention("A", path);
  }
  // Known to the graph alone, yet it must move too. With the two indexed files it makes up the 3
  // that the call returns.
  mention("A", "/t/Docs/not indexed");

  // A slash at the end of either folder makes no difference: the result has no doubled slash, and
  // the next call sees that both names mean the same folder.
  EXPECT_EQ(rekey_folder_in_index(db, "/t/Docs/", "/t/Archive", kNow), 3);
  EXPECT_EQ(rekey_folder_in_index(db, "/t/Archive", "/t/Archive/", kNow), 0);
  // The root is not accepted as a folder to move, though every path here lies in it.
  EXPECT_EQ(rekey_folder_in_index(db, "/", "/t", kNow), 0);
  EXPECT_THAT(texts("SELECT file_path FROM file_index ORDER BY 1"),
              ElementsAre("/t/Archive/a", "/t/Archive/in/b", "/t/Docs2/c", "/t/Docs\\d", "/t/docs/e"));
  EXPECT_THAT(mentions(),
              ElementsAre("A in /t/Archive/a", "A in /t/Archive/in/b", "A in /t/Archive/not indexed",
                          "A in /t/Docs2/c", "A in /t/Docs\\d", "A in /t/docs/e"));
}

TEST_F(FileGraph, ForgetsAFileAndWhomOnlyItMentions) {
  add_entity("A", "/t/gone");
  add_entity("B", "/t/gone");
  // Loses its only mention as A does, but an entity that the user edited is kept.
  add_entity("edited", "/t/gone", true);
  for (const char* entity : {"A", "B", "edited"}) mention(entity, "/t/gone");
  mention("B", "/t/stays");
  relate("r1", "/t/gone");
  relate("r2", "/t/stays");

  forget_file_in_graph(db, "/t/gone", kNow);
  EXPECT_THAT(mentions(), ElementsAre("B in /t/stays"));
  EXPECT_THAT(relationships(), ElementsAre("r2 in /t/stays"));
  // A gets a tombstone and the time of the change; its row stays. B lives on through its mention
  // in the other file.
  EXPECT_THAT(texts("SELECT id || ' ' || updated_at FROM entities WHERE tombstone"),
              ElementsAre("A 2026-03-01T09:30:00+00:00"));
}

// What stayed would keep the file from being read when it is back.
TEST_F(FileGraph, OfAForgottenFileNothingStays) {
  for (const char* entity : {"A", "B"}) add_entity(entity, "/t/gone");
  for (const char* path : {"/t/gone", "/t/stays"}) {
    upsert_indexed_file(db, path, "", 1, 1, 1);
    mention("A", path);
    // The path is also the id, so the two relationships don't collide.
    relate(path, path);
    db.run("INSERT INTO ocr_cache VALUES (?1, 1, 1, 'text', '', '')", path);
    db.run("INSERT INTO ingest_attempts VALUES (?1, 1, 1, '', 4, '')", path);
    db.run("INSERT INTO ingest_failures VALUES (?1, 1, 1, 'timeout', 1, '', '', '')", path);
    db.run("INSERT INTO pdf_crashes VALUES (?1, 1, 1, 1, 1, '')", path);
  }
  forget_file_in_index(db, "/t/gone", kNow);
  // The tables are taken from the schema, not from a list, so a table added later with a path or
  // file_path column is checked without a change here.
  for (const std::string& table :
       texts("SELECT name FROM sqlite_master WHERE type = 'table' AND sql LIKE '%path%'")) {
    for (const std::string& column :
         texts("SELECT name FROM pragma_table_info('" + table + "') WHERE name IN ('path', 'file_path')")) {
      EXPECT_FALSE(db.exists("SELECT 1 FROM " + table + " WHERE " + column + " = '/t/gone'")) << table;
    }
  }
  // Mentions and relationships name their file in source_file_path, which the loop does not look
  // at.
  EXPECT_THAT(mentions(), ElementsAre("A in /t/stays"));
  EXPECT_THAT(relationships(), ElementsAre("/t/stays in /t/stays"));
}

// A failure of the index is let pass when an entity changes, so it may hold words that no entity has.
TEST_F(FileGraph, OfForgottenEntitiesNoWordStaysInTheIndex) {
  add_entity("Kosler", "/t/gone");
  add_entity("Marsich", "/t/gone");
  // Fills the full-text index from the entities. The UPDATE that follows leaves "Kosler" in the
  // index while its entity no longer has that name, so the word cannot be removed by looking it up
  // in the row.
  db.run("INSERT INTO entities_fts (entities_fts) VALUES ('rebuild')");
  db.run("UPDATE entities SET name = '' WHERE id = 'Kosler'");
  for (const char* entity : {"Kosler", "Marsich"}) forget_orphaned_entity(db, entity, kNow);
  clear_forgotten_words(*database);
  // Without their first letters, because the index may hold the words in lower case and instr()
  // minds the case. With both sides as blobs it compares bytes, which suits the binary blocks.
  for (const char* word : {"osler", "arsich"}) {
    EXPECT_FALSE(db.exists("SELECT 1 FROM entities_fts_data WHERE instr(block, CAST(? AS BLOB))", word))
        << word;
  }
}

}  // namespace
}  // namespace quorva
