/*
 * Opens databases in older or inconsistent forms and checks what opening makes of them. Most tests
 * start from a file in today's form, change it back with SQL, close it and open it again, since it
 * is the opening that upgrades and repairs. The result is then read with plain queries, often with
 * several columns joined into one text. Repairs that need knowledge from outside come in as
 * functions, and tests let these fail to see that the file still opens and the repair is tried
 * again. All openings within a test share one file in its sandbox, so their order matters.
 */
#include "db/engine/upgrade.h"

#include <gmock/gmock.h>

#include "tests/sandbox.h"

namespace quorva {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

std::string text(const Row& row) {
  return row.text(0);
}
int64_t number(const Row& row) {
  return row.integer(0);
}

class Upgrade : public testing::Test {
 protected:
  // Each call opens the same file anew and so runs the upgrade again. Without repairs, the steps
  // that need a function from the caller have none to ask.
  std::shared_ptr<Database> open(const OpenRepairs& repairs = {}) {
    return Database::open(sandbox_ / "quorva.db", {}, repairs);
  }
  // A file as an earlier version left it: `change` brings it there from today's.
  void leave_old_file(const std::string& change) { Connection(open()).batch(change); }

  static std::vector<std::string> texts(const Connection& db, const std::string& sql) {
    return db.all(sql, text);
  }

  Sandbox sandbox_;
};

TEST_F(Upgrade, ANewFileHasEverythingAndOpeningItAgainChangesNothing) {
  auto state = [&](const Connection& db) {
    // SQLite raises schema_version with each change of the schema, so equal results also rule out
    // that something was dropped and made again. Its own objects and the tables behind the
    // full-text search are not counted.
    return texts(db,
                 "SELECT type || ' ' || count(*) FROM sqlite_master WHERE name NOT LIKE 'sqlite_%'"
                 " AND name NOT LIKE '%_fts_%' GROUP BY type UNION ALL SELECT schema_version FROM"
                 " (SELECT 'version ' || schema_version AS schema_version FROM pragma_schema_version)");
  };
  const auto first = state(open());
  // The counts follow the current schema and have to be changed along with it; the version may be
  // any number.
  EXPECT_THAT(first, ElementsAre("index 53", "table 46", "trigger 3", testing::_));
  EXPECT_EQ(state(open()), first);

  // Held in a variable so that the database stays open: closing the last connection would remove
  // the log whose size is checked here.
  const auto again = open();  // Also on a full disk, so not a byte may be written.
  EXPECT_EQ(std::filesystem::file_size(sandbox_ / "quorva.db-wal"), 0);
}

TEST_F(Upgrade, AnOldFileGainsItsColumnsAndKeepsItsRows) {
  // Tables are dropped and made again with fewer columns, each with one row to keep, while
  // file_operations is missing altogether. The last index is one that the upgrade has to remove.
  leave_old_file(R"sql(
    DROP TABLE file_operations;
    DROP TABLE sort_sessions;
    CREATE TABLE sort_sessions (id TEXT PRIMARY KEY, folder_path TEXT NOT NULL, prompt TEXT,
      file_count INTEGER NOT NULL DEFAULT 0, folders_created INTEGER NOT NULL DEFAULT 0,
      status TEXT NOT NULL DEFAULT 'completed', created_at TEXT NOT NULL, undone_at TEXT, duration_ms INTEGER);
    INSERT INTO sort_sessions (id, folder_path, created_at) VALUES ('s1', '/home/t/in', '2025');
    DROP TABLE file_index;
    CREATE TABLE file_index (file_path TEXT PRIMARY KEY, space_id TEXT NOT NULL, last_indexed_at TEXT NOT NULL,
      mtime_epoch INTEGER NOT NULL, file_size INTEGER NOT NULL DEFAULT 0);
    INSERT INTO file_index VALUES ('/home/t/in/a.pdf', 'space', '2025', 1, 2);
    DROP TABLE ocr_cache;
    CREATE TABLE ocr_cache (path TEXT PRIMARY KEY, mtime INTEGER NOT NULL, size INTEGER NOT NULL,
      text TEXT NOT NULL, created_at TEXT NOT NULL);
    INSERT INTO ocr_cache VALUES ('/a.png', 1, 2, 'words', '2025');
    DROP TABLE clio_upload_audit;
    CREATE TABLE clio_upload_audit (file_hash TEXT NOT NULL, original_path TEXT NOT NULL, matter_id INTEGER NOT NULL,
      clio_doc_id INTEGER, uploaded_at TEXT NOT NULL, PRIMARY KEY (file_hash, original_path));
    CREATE INDEX idx_clio_upload_audit_path ON clio_upload_audit (original_path);
    INSERT INTO clio_upload_audit VALUES ('hash', '/a.pdf', 57, 9001, '2025');
    CREATE INDEX idx_entities_src_path ON entities (source_file_path);
  )sql");

  Connection db(open());
  // Joining with NULL would give NULL, so these texts also show the defaults: session_type has
  // become sort.
  EXPECT_THAT(texts(db, "SELECT id || session_type || folder_path FROM sort_sessions"),
              ElementsAre("s1sort/home/t/in"));
  // A version of 0 and no meta_version, shown as a dash: the old row does not claim to have been
  // read by today's code.
  EXPECT_THAT(
      texts(db, "SELECT file_path || extraction_version || COALESCE(meta_version, '-') FROM file_index"),
      ElementsAre("/home/t/in/a.pdf0-"));
  // The joined text is just words, so langs is empty and not NULL.
  EXPECT_THAT(texts(db, "SELECT text || langs FROM ocr_cache"), ElementsAre("words"));
  EXPECT_THAT(texts(db, "SELECT original_path || clio_doc_id || account FROM clio_upload_audit"),
              ElementsAre("/a.pdf9001"));
  // Indexes that SQLite makes by itself have no sql and drop out. What remains shows that the
  // table kept its index and that no helper table with a similar name was left.
  EXPECT_THAT(
      texts(db, "SELECT name FROM sqlite_master WHERE tbl_name LIKE 'clio_upload_audit%' AND sql <> ''"),
      ElementsAre("clio_upload_audit", "idx_clio_upload_audit_path"));
  EXPECT_FALSE(db.exists("SELECT 1 FROM sqlite_master WHERE name = 'idx_entities_src_path'"));
  // The old table had five columns; the other 28 were added without losing its row.
  EXPECT_EQ(db.first("SELECT count(*) FROM pragma_table_info('file_index')", number), 33);
  EXPECT_EQ(db.first("SELECT count(*) FROM pragma_table_info('file_operations')", number), 15);
}

TEST_F(Upgrade, CorrectionsOfAnOldFileGoToTheTeamThatWasSyncedLastOrToNobody) {
  // Takes the values for the settings table as SQL. It can run twice on one file because it
  // deletes its rows first and drops the columns that the opening before has added.
  const auto change_since = [&](const char* settings) {
    leave_old_file(std::string(R"sql(
      DELETE FROM entities;
      DELETE FROM sync_events;
      ALTER TABLE sync_events DROP COLUMN team;
      ALTER TABLE entities DROP COLUMN read_name;
      INSERT INTO entities (id, kind, name, user_edited, created_by, created_at, updated_at)
        VALUES ('e', 'person', 'Hilda (my oncologist)', 1, 'me', '', '');
      INSERT INTO sync_events (id, node_id, hlc, operation, target_type, target_id, payload, created_at) VALUES
        ('private', 'me', '999:3:me', 'update', 'entity', 'e', '{"former_name":"Hilda","name":"H."}', ''),
        ('sent', 'me', '1000:9:me', 'update', 'entity', 'f', '{"name":"F"}', ''),
        ('new', 'me', '1000:10:me', 'update', 'entity', 'f', '{"name":"F"}', '');
      INSERT OR REPLACE INTO settings VALUES )sql") +
                   settings);
    // Here hlc is sorted as text, which puts 1000:10 before 1000:9 and both before 999:3. This
    // fixes the order of the results but is not the order in time.
    return texts(Connection(open()),
                 "SELECT id || '-' || coalesce(team, '') FROM sync_events ORDER BY hlc, id");
  };
  // With no team in the settings, none of the events gets one.
  EXPECT_THAT(change_since("('other', '', '')"), ElementsAre("new-", "sent-", "private-"));
  // The last sync was at 1000:9, so only 1000:10 comes after it and goes to the firm. This holds
  // only if the parts are compared as numbers; as text, 10 would come before 9.
  EXPECT_THAT(change_since(R"sql(('sync_team', 'firm', ''), ('sync_team_since', '1000:9:me', ''),
                             ('vector_clock', '{"me":"1000:9:me"}', ''))sql"),
              ElementsAre("new-firm", "sent-", "private-"));
  Connection db(open());
  // The name that was read comes from former_name in the event, not from the name the user has
  // edited.
  EXPECT_THAT(texts(db, "SELECT read_name FROM entities"), ElementsAre("Hilda"));
  EXPECT_THAT(texts(db, "SELECT account || field || '=' || text FROM entity_words WHERE field = 'name'"),
              ElementsAre("name=Hilda (my oncologist)"));
  // The clock has moved to a key that carries the team, and the two sync_team settings are gone.
  // The row named other is left from the first call.
  EXPECT_THAT(texts(db, "SELECT key || value FROM settings WHERE key <> 'other'"),
              ElementsAre(R"(vector_clock:firm{"me":"1000:9:me"})"));
}

TEST_F(Upgrade, BringsOnlyForeignPathsOfTheHistoryIntoOneForm) {
  // Pairs of an old path and what it should become. The last two must stay as they are: one
  // already has the right form, and in a Unix path a backslash is part of the name.
  const std::pair<const char*, const char*> cases[] = {
      {R"(\\?\UNC\server\share\a)", R"(\\server\share\a)"},
      {R"(\\?\C:\a/b)", R"(C:\a\b)"},
      {"D:/a/b", R"(D:\a\b)"},
      {R"(C:\done)", R"(C:\done)"},
      {R"(/home/t/odd \ name)", R"(/home/t/odd \ name)"},
  };
  {
    // The block closes the database, so that the opening after it meets these rows as old ones.
    Connection db(open());
    int id = 0;
    for (auto [old, expected] : cases) {
      const std::string session = std::to_string(id++);
      db.run("INSERT INTO sort_sessions (id, folder_path, created_at) VALUES (?, ?, '')", session, old);
      db.run(
          "INSERT INTO file_operations (id, session_id, file_name, source_path, target_path, created_at)"
          " VALUES (?1, ?1, '', ?2, ?2, '')",
          session, old);
    }
  }
  Connection db(open());
  // Counts again from 0, so that each case finds the session written for it above.
  int id = 0;
  for (auto [old, expected] : cases) {
    const auto found = db.first(
        "SELECT source_path, target_path, folder_path FROM file_operations o"
        " JOIN sort_sessions s ON s.id = session_id WHERE s.id = ?",
        [](const Row& row) {
          return std::vector{row.text(0), row.text(1), row.text(2)};
        },
        std::to_string(id++));
    EXPECT_THAT(*found, testing::Each(expected));
  }
}

// The unique indexes have to go first, or the repeated rows could not be inserted. The two names
// are equal only without outer spaces and in lower case, beyond ASCII too; the relationships new
// and old differ in an empty and a NULL path.
constexpr const char* kRepeatedEntities = R"sql(
  DROP INDEX idx_entities_normname_live;
  DROP INDEX idx_relationships_identity_live;
  INSERT INTO entities (id, kind, name, source_file_path, created_at, updated_at) VALUES
    ('e1', 'person', 'Anna Ödön', '/a.pdf', '2024', ''), ('e2', 'person', '  ANNA ÖDÖN ', NULL, '2025', '');
  INSERT INTO relationships (id, source_entity_id, target_entity_id, kind, source_file_path, created_at) VALUES
    ('new', 'e1', 'e2', 'knows', '', '2025'), ('old', 'e1', 'e2', 'knows', NULL, '2024'),
    ('other', 'e1', 'e2', 'employs', NULL, '2025');
)sql";

TEST_F(Upgrade, MergesWhatIsThereTwiceAndThenForbidsIt) {
  leave_old_file(kRepeatedEntities);
  auto merge = [](const Connection& db) {
    // The normalized names are already filled in when the merge is called, so it can find pairs by
    // them.
    EXPECT_THAT(texts(db, "SELECT normalized_name FROM entities"), ElementsAre("anna ödön", "anna ödön"));
    db.run("UPDATE entities SET tombstone = 1 WHERE id = 'e2'");
  };
  Connection db(open({.merge_duplicate_entities = merge}));

  // Only e1 names a source file, so only one mention is made.
  EXPECT_THAT(texts(db, "SELECT entity_id || source_file_path FROM entity_mentions"),
              ElementsAre("e1/a.pdf"));
  // Of the two equal relationships the one created first stays; other has a different kind and is
  // no repeat.
  EXPECT_THAT(texts(db, "SELECT id FROM relationships ORDER BY id"), ElementsAre("old", "other"));
  // Bringing e2 back would give two live entities with one name, and below, employs turned into
  // knows would repeat old. Both errors show that the unique indexes stand again.
  EXPECT_THROW(db.run("UPDATE entities SET tombstone = 0"), DatabaseError);
  EXPECT_THROW(db.run("UPDATE relationships SET kind = 'knows'"), DatabaseError);
}

TEST_F(Upgrade, AMergeThatFailsIsUndoneAndTriedAgain) {
  leave_old_file(kRepeatedEntities);
  // Deletes before it throws, so the rows found afterwards prove that its work was rolled back and
  // not merely never begun.
  auto fail = [](const Connection& db) {
    db.run("DELETE FROM relationships");
    db.run("DELETE FROM entities");
    throw ProgramError("no");
  };
  EXPECT_THAT(texts(open({.merge_duplicate_entities = fail}), "SELECT id FROM entities"),
              ElementsAre("e1", "e2"));
  bool again = false;
  // The duplicates are still there, so the next opening has to call the merge once more.
  open({.merge_duplicate_entities = [&](const Connection&) { again = true; }});
  EXPECT_TRUE(again);
}

TEST_F(Upgrade, FilesThatWereWronglyGivenUpAreReadAgainOnce) {
  // Three rows in each table. OR REPLACE allows the same rows to be put in a second time below.
  const std::string given_up = R"sql(
    INSERT OR REPLACE INTO ocr_cache (path, mtime, size, text, created_at) VALUES
      ('/a.docx', 1, 1, '', ''), ('/b.docx', 1, 1, 'words', ''), ('/c.pdf', 1, 1, '', '');
    INSERT OR REPLACE INTO ingest_attempts (path, mtime, ocr_available, created_at) VALUES
      ('/a.HTM', 1, 1, ''), ('/b.conf', 1, 1, ''), ('/c.html', 1, 1, '');
  )sql";
  const char* rest = "SELECT path FROM ocr_cache UNION ALL SELECT path FROM ingest_attempts ORDER BY 1";
  leave_old_file(given_up);  // Opened by somebody who cannot tell which files can be recognized.
  EXPECT_EQ(texts(open(), rest).size(), 6u);

  // The opening succeeds although the function throws, and all six rows stay. The repair must not
  // count as done, because the next opening is expected to carry it out.
  auto fail = [](std::string_view) -> bool { throw ProgramError("no"); };
  EXPECT_EQ(texts(open({.is_ocr_candidate = fail}), rest).size(), 6u);

  const OpenRepairs repairs{.is_ocr_candidate = [](std::string_view path) { return path.ends_with(".pdf"); }};
  // /a.docx goes, having no text and being no candidate; /b.docx has words and /c.pdf is a
  // candidate, so both stay. Of the attempts, /a.HTM and /b.conf go and /c.html stays.
  EXPECT_THAT(texts(open(repairs), rest), ElementsAre("/b.docx", "/c.html", "/c.pdf"));
  leave_old_file(given_up);
  // The same rows again, but the repair has been done once in this file and leaves them alone.
  EXPECT_EQ(texts(open(repairs), rest).size(), 6u);
}

TEST_F(Upgrade, FilesThatWereForgottenWithTheirFolderAreReadAgain) {
  // A new file already carries the note that this repair is done. Without deleting it, the next
  // opening would skip the step.
  leave_old_file(R"sql(
    DELETE FROM metadata WHERE key = 'rearm_forgotten_files_v1';
    INSERT INTO file_index (file_path, space_id, last_indexed_at, mtime_epoch) VALUES ('/known.md', '', '', 0);
    INSERT INTO ingest_attempts (path, mtime, ocr_available, created_at) VALUES
      ('/known.md', 1, 1, ''), ('/forgotten.md', 1, 1, '');
  )sql");
  // An attempt is kept only for a path that is still in file_index; without its attempt the other
  // file counts as not yet tried.
  EXPECT_THAT(texts(open(), "SELECT path FROM ingest_attempts"), ElementsAre("/known.md"));
}

TEST_F(Upgrade, IndexedFilesWithoutASearchRowAreFoundAfterTheBackfill) {
  auto database = open();
  Connection(database).run(
      "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 2500)"
      " INSERT INTO file_index (file_path, space_id, last_indexed_at, mtime_epoch)"
      " SELECT '/in/letter ' || i || '.txt', '', '', 0 FROM n");
  // One file already has its search row, so the backfill has to leave it out and add 2,499.
  Connection(database).run(
      "INSERT INTO file_search (path, name, excerpt) VALUES ('/in/letter 7.txt', 'x', 'kept')");

  backfill_file_search_rows(*database);

  Connection db(database);
  // Exactly as many as indexed files: letter 7 did not get a second row.
  EXPECT_EQ(db.first("SELECT count(*) FROM file_search", number), 2500);
  // Asks the full-text index for a number in the name column, so the new rows must have reached
  // that index and share their ids with it.
  EXPECT_THAT(
      texts(db,
            "SELECT name FROM file_search WHERE id IN (SELECT rowid FROM file_names_fts ('name : 2500'))"),
      ElementsAre("letter 2500.txt"));
  db.run("DELETE FROM file_search");
  // Deleting the rows has to empty the index as well, with no rebuild in between.
  EXPECT_FALSE(db.exists("SELECT 1 FROM file_names_fts ('letter')"));
}

}  // namespace
}  // namespace quorva
