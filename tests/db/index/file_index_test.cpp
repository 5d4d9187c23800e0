/*
 * Checks the table of indexed files: what is kept when a file is read again, renamed or removed,
 * how damaged rows are answered, and which space and mentions belong to a file. The Backfill tests
 * cover the later filling of missing facts. There fill_missing_facts picks files from the table,
 * asks one of two reader callbacks for each, and stores what it is told. A file that has been
 * asked is left alone until its recorded time changes, except where its contents were not on the
 * disk.
 */
#include "db/index/file_index.h"

#include <gmock/gmock.h>

#include <thread>

#include "base/task.h"
#include "db/index/file_mentions.h"
#include "db/index/search_index.h"
#include "db/settings.h"
#include "os/file_facts.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

class FileIndex : public testing::Test {
 protected:
  void add(const std::string& path, std::string_view space = "s", uint64_t mtime = 100, uint64_t size = 10) {
    upsert_indexed_file(db, path, space, mtime, size, 1);
  }
  template <class... Values>
  std::vector<std::string> texts(std::string_view sql, const Values&... values) {
    return Connection(db).all(
        sql, [](const Row& row) { return row.text(0); }, values...);
  }

  Sandbox sandbox_;
  std::shared_ptr<Database> db = Database::open(sandbox_ / "quorva.db", {});
};

TEST_F(FileIndex, KeepsWhatItKnowsWhenAFileIsReadAgain) {
  add("/t/a.jpg", "space");
  // Written by hand so that the second upsert, which knows nothing of a birth time, can be seen to
  // keep it.
  Connection(db).run("UPDATE file_index SET btime_epoch = 50");
  set_file_sensitivity(db, "/t/a.jpg", 3, true, false);
  set_file_metadata(db, "/t/a.jpg",
                    {.img_width = 640,
                     .img_height = 480,
                     .gps_lat = -12.5,
                     .camera_model = "R5",
                     .mime = "image/jpeg",
                     .content_created = ContentCreated{40, "exif"}});

  // An empty space means that none is given: the file is still listed under "space" at the end.
  // Time, size and version are replaced.
  upsert_indexed_file(db, "/t/a.jpg", "", 200, 20, 2);
  set_indexed_mtime(db, "/t/a.jpg", 201);
  // Zero flags are a value and replace the 3, unlike the empty argument after them.
  set_file_sensitivity(db, "/t/a.jpg", 0, {}, true);
  // Only the fields given are written. The make joins the model stored earlier, so the camera
  // reads "Acme R5", and the picture's size, place and date stay.
  set_file_metadata(db, "/t/a.jpg", {.camera_make = "Acme", .page_count = 1});

  const IndexedFileFacts facts = file_metadata_row(db, "/t/a.jpg").value();
  EXPECT_EQ(facts.mtime_epoch, 201);
  EXPECT_EQ(facts.file_size, 20);
  EXPECT_EQ(facts.btime_epoch, 50);
  EXPECT_EQ(facts.img_width, 640);
  EXPECT_EQ(facts.img_height, 480);
  EXPECT_EQ(facts.gps_lat, -12.5);
  // Was never given; a latitude alone does not bring a longitude with it.
  EXPECT_EQ(facts.gps_lon, std::nullopt);
  EXPECT_EQ(facts.camera, "Acme R5");
  EXPECT_EQ(facts.mime, "image/jpeg");
  EXPECT_EQ(facts.page_count, 1);
  EXPECT_EQ(facts.content_created_epoch, 40);
  EXPECT_EQ(facts.content_created_source, "exif");
  EXPECT_EQ(facts.has_text_layer, true);
  EXPECT_EQ(facts.sensitive_flags, 0);
  EXPECT_EQ(indexed_file_version(db, "/t/a.jpg")->extraction_version, 2);
  EXPECT_THAT(indexed_files_of_space(db, "space"), testing::SizeIs(1));
}

TEST_F(FileIndex, NamesAFileForTheSearchWhereverItGoes) {
  add("/t/a.txt");
  add("/t/taken.txt");
  rename_indexed_path(db, "/t/a.txt", "/t/x/b.txt");
  EXPECT_THAT(texts("SELECT file_path FROM file_index"), UnorderedElementsAre("/t/x/b.txt", "/t/taken.txt"));
  EXPECT_THAT(texts("SELECT name FROM file_search"), UnorderedElementsAre("b.txt", "taken.txt"));

  // The target is in the index already, so this rename leaves both rows under the paths they had.
  rename_indexed_path(db, "/t/x/b.txt", "/t/taken.txt");
  EXPECT_THAT(texts("SELECT path FROM file_search"), UnorderedElementsAre("/t/x/b.txt", "/t/taken.txt"));

  remove_indexed_file(db, "/t/x/b.txt");
  EXPECT_FALSE(indexed_file_version(db, "/t/x/b.txt"));
  EXPECT_THAT(texts("SELECT path FROM file_search"), ElementsAre("/t/taken.txt"));
}

TEST_F(FileIndex, TellsAnUnknownFileFromAFailure) {
  EXPECT_EQ(indexed_file_version(db, "/t/a"), std::nullopt);
  EXPECT_EQ(indexed_file_content_hash(db, "/t/a"), std::nullopt);
  EXPECT_FALSE(file_metadata_row(db, "/t/a"));

  add("/t/a", "s", 1);
  add("/t/b", "s", 2);
  // Without a hash the answer is the same as for an unknown file, although the file is indexed.
  EXPECT_EQ(indexed_file_content_hash(db, "/t/a"), std::nullopt);
  // A negative time and a text for a latitude, which SQLite lets into these columns. The version
  // lookup throws on the time, the metadata drops just the bad latitude, and the list of the space
  // leaves the row out, so only b remains.
  Connection(db).run("UPDATE file_index SET mtime_epoch = -5, gps_lat = 'north' WHERE file_path = '/t/a'");
  EXPECT_THROW(indexed_file_version(db, "/t/a"), DatabaseError);
  EXPECT_EQ(file_metadata_row(db, "/t/a")->gps_lat, std::nullopt);
  EXPECT_EQ(indexed_files_of_space(db, "s").size(), 1u);

  // With the table gone the hash lookup throws, so that a failure isn't taken for "no hash". The
  // metadata and the list answer as if nothing were known.
  Connection(db).batch("DROP TABLE file_index");
  EXPECT_THROW(indexed_file_content_hash(db, "/t/a"), DatabaseError);
  EXPECT_FALSE(file_metadata_row(db, "/t/a"));
  EXPECT_THAT(indexed_files_of_space(db, "s"), IsEmpty());
}

TEST_F(FileIndex, AFileIsFoundWhereItLiesAfterTheOneThatWasThere) {
  add("/t/new.txt");
  // A search row left at the target without a row in file_index. The rename must replace it, or
  // the path would be there twice.
  Connection(db).run("INSERT INTO file_search (path, name) VALUES ('/t/sorted/new.txt', 'new.txt')");
  rename_indexed_path(db, "/t/new.txt", "/t/sorted/new.txt");
  EXPECT_THAT(texts("SELECT path FROM file_search"), ElementsAre("/t/sorted/new.txt"));
}

TEST_F(FileIndex, KnowsWhichFilesBelongToASpace) {
  add("/t/Work/a.txt", "space-1");
  // A space matches by its id with blanks around it cut off, by the whole name of a folder on the
  // path in any case, or by the path of a folder above the file. "Wor" is no whole name, and
  // "/t/Work" does not contain "/t/Workshop". A blank space matches even a file that is not
  // indexed, and the last case shows that folder names are also found between backslashes.
  struct {
    const char* path;
    const char* space;
    bool belongs;
  } const cases[] = {
      {"/t/Work/a.txt", " space-1 ", true},
      {"/t/Work/a.txt", "Work", true},
      {"/t/Work/a.txt", "work", true},
      {"/t/Work/a.txt", "/t/Work", true},
      {"/t/Workshop/a.txt", "/t/Work", false},
      {"/t/Work/a.txt", "Wor", false},
      {"/t/unknown.txt", "space-1", false},
      {"/t/unknown.txt", " \t", true},
      {R"(D:\Work\Projects\plan.docx)", "Projects", true},
  };
  for (const auto& [path, space, belongs] : cases) {
    EXPECT_EQ(is_indexed_in_space(db, path, space), belongs) << path << " in " << space;
  }
}

TEST_F(FileIndex, KnowsWhatAFileMentions) {
  // Entity 3 has a tombstone and is the only one that /t/b mentions, so that file counts as
  // mentioning nobody. Entities 5 and 6 are dates without a usable normalized value: one is empty,
  // the other's properties are not JSON.
  Connection(db).batch(R"sql(
    INSERT INTO entities (id, kind, name, normalized_name, properties, tombstone, created_at, updated_at) VALUES
      ('1', 'organization', 'Lindqvist Bakery', 'lindqvist bakery', '{}', 0, '', ''),
      ('2', 'organization', 'ÖBB', 'öbb', '{}', 0, '', ''),
      ('3', 'person', 'Gone', 'gone', '{}', 1, '', ''),
      ('4', 'date', 'next May', 'next may', '{"normalized_value":"2026-05"}', 0, '', ''),
      ('5', 'date', '2024', '2024', '{"normalized_value":""}', 0, '', ''),
      ('6', 'date', '2023', '2023', 'damaged', 0, '', '');
    INSERT INTO entity_mentions (entity_id, source_file_path, created_at) VALUES
      ('1', 'c:/t/a', ''), ('2', 'c:/t/a', ''), ('3', 'c:/t/a', ''), ('4', 'c:/t/a', ''), ('5', 'c:/t/a', ''),
      ('6', 'c:/t/a', ''), ('3', '/t/b', '');
  )sql");
  // Stored as c:/t/a: drive letter and slashes are brought to one form before the lookup.
  const char* file = R"(C:\t\a)";
  EXPECT_THAT(texts_of_mentions(db, file),
              UnorderedElementsAre("Lindqvist Bakery\nlindqvist bakery", "ÖBB\nöbb", "next May\nnext may",
                                   "2024\n2024", "2023\n2023"));
  EXPECT_THAT(texts_of_mentions(db, "/t/b"), IsEmpty());
  // Entity 4 gives its normalized value; 5 and 6 fall back on their names.
  EXPECT_THAT(date_values_of_file(db, file), UnorderedElementsAre("2026-05", "2024", "2023"));
  EXPECT_TRUE(file_has_live_mentions(db, file));
  EXPECT_FALSE(file_has_live_mentions(db, "/t/b"));
}

class Backfill : public FileIndex {
 protected:
  // Other threads go on with the database while a file is read. Were the lock held, this would never end.
  void use_database() {
    std::thread([&] { write_setting(db, "used", "meanwhile"); }).join();
  }
};

TEST_F(Backfill, FilesTellOnceWhatTheyKnowOfThemselves) {
  const std::string local = sandbox_.write("local.pdf", "text");
  const std::string cloud = sandbox_.write("cloud.pdf", "");
  // Growing an empty file gives it a size while, on common file systems, no blocks are allocated.
  // It thus looks like a file whose contents are still in the cloud.
  std::filesystem::resize_file(cloud, 5000);
  for (const std::string& path : {local, cloud, std::string("/gone")}) add(path);

  std::vector<std::string> read_in_full, told_by_name;
  // whole_file may open the file and is used for the local one. without_opening is for a file that
  // isn't on the disk, as opening it could start a download.
  const FactReaders readers = {
      .whole_file =
          [&](const std::string& path) {
            use_database();
            read_in_full.push_back(path);
            return IndexMetadata{.doc_author = "Ada"};
          },
      .without_opening =
          [&](const std::string& path) {
            told_by_name.push_back(path);
            return IndexMetadata{.content_created = ContentCreated{7, "filename"}};
          },
  };
  // Counts the local file and the one in the cloud; /gone does not exist and is not counted.
  EXPECT_EQ(fill_missing_facts(*db, "", 10, readers, quorva::Run()), 2);
  // The one in the cloud may have come down meanwhile.
  EXPECT_EQ(fill_missing_facts(*db, "", 10, readers, quorva::Run()), 1);
  EXPECT_THAT(read_in_full, ElementsAre(local));
  EXPECT_THAT(told_by_name, ElementsAre(cloud, cloud));
  EXPECT_EQ(file_metadata_row(db, local)->doc_author, "Ada");
  EXPECT_EQ(file_metadata_row(db, local)->btime_epoch, birth_epoch(local));
  EXPECT_EQ(file_metadata_row(db, cloud)->content_created_source, "filename");
}

TEST_F(Backfill, FilesThatAreGoneDoNotBlockTheOthers) {
  // Four times as many missing files as one call takes. If each call chose the same five again,
  // here.png would never have its turn.
  for (int i = 0; i < 20; ++i) add("/gone/" + std::to_string(i) + ".png");
  add(sandbox_.write("here.png", ""));
  const auto read = [](const std::string&) { return IndexMetadata(); };
  int64_t filled = 0;
  // Stops at the first call that fills something; 100 calls are a bound so that a failure ends the
  // test.
  for (int start = 0; start < 100 && filled == 0; ++start)
    filled = fill_missing_facts(*db, "", 5, {read, read}, quorva::Run());
  EXPECT_EQ(filled, 1);
}

TEST_F(Backfill, AFileThatWasNeverReadIsAskedAgainWhenItChanges) {
  const std::string photo = sandbox_.write("photo.jpg", "");
  const auto read = [](const std::string&) { return IndexMetadata(); };
  // The first time is new, the repeated 1 is not, and 2 is a change: the calls fill 1, 0 and 1
  // files.
  for (const uint64_t time : {1, 1, 2}) {
    // Has to be worked out before note_unread_file, which stores the new time.
    const bool is_new =
        !file_metadata_row(db, photo) || file_metadata_row(db, photo)->mtime_epoch != int64_t(time);
    note_unread_file(db, photo, time, 3);
    EXPECT_EQ(fill_missing_facts(*db, sandbox_.path().native(), 5, {read, read}, quorva::Run()),
              is_new ? 1 : 0);
    EXPECT_FALSE(file_metadata_row(db, photo)->was_read);
  }
  // Once a file has been read, noting a newer time does not turn it back into an unread one.
  upsert_indexed_file(db, photo, "", 2, 3, 4);
  note_unread_file(db, photo, 3, 3);
  EXPECT_TRUE(file_metadata_row(db, photo)->was_read);
}

TEST_F(Backfill, APhotoWhosePlaceWasRemovedIsNoLongerFoundByIt) {
  const std::string photo = sandbox_.write("photo.jpg", "");
  IndexMetadata told{.gps_lat = 43.46, .gps_lon = 11.88, .doc_title = "photo Arezzo"};
  const auto look = [&](uint64_t time) {
    note_unread_file(db, photo, time, 3);
    const auto read = [&](const std::string&) { return told; };
    fill_missing_facts(*db, "", 5, {read, read}, quorva::Run());
    // The name of an FTS5 table called like a function is short for MATCH. The place is found
    // through the title that the reader told.
    return Connection(db).exists("SELECT 1 FROM file_texts_fts ('arezzo')");
  };
  upsert_file_excerpt(db, photo, "");
  EXPECT_TRUE(look(1));
  told = {};
  // The reader no longer knows the place, but at an unchanged time it isn't asked, so the old
  // words stay.
  EXPECT_TRUE(look(1));
  // The changed time has the file asked again. The new facts then replace the old ones as a whole:
  // latitude and title go although the reader says nothing of them, where set_file_metadata would
  // have kept them.
  EXPECT_FALSE(look(2));
  EXPECT_EQ(file_metadata_row(db, photo)->gps_lat, std::nullopt);
}

}  // namespace
}  // namespace quorva
