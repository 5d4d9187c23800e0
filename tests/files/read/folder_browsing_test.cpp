/*
 * Checks the listing of one folder with the people its files mention, and the listing of the
 * folders below it. browse_directory joins what lies on disk with rows that mention writes to a
 * database in the same sandbox. list_folder_tree and list_top_level_subdirs take no database. The
 * order of results is fixed, so expectations compare whole lists.
 */
#include "files/read/folder_browsing.h"

#include <gmock/gmock.h>

#include <string>

#include "base/error.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;

class FolderBrowsingTest : public testing::Test {
 protected:
  // name doubles as the entity's id, which ties the two rows together, so use each name once per
  // test.
  void mention(const fs::path& file, std::string_view name, bool deleted = false) {
    const Connection db(database_);
    db.run(
        "INSERT INTO entities (id, kind, name, source_file_path, created_at, updated_at, tombstone)"
        " VALUES (?1, 'person', ?1, '', '', '', ?2)",
        name, deleted);
    db.run("INSERT INTO entity_mentions (entity_id, source_file_path, created_at) VALUES (?, ?, '')", name,
           file);
  }

  Sandbox sandbox_;
  // Must stay declared after sandbox_, because its path is taken from there.
  std::shared_ptr<Database> database_ = Database::open(sandbox_ / "quorva.db", {});
};

TEST_F(FolderBrowsingTest, ShowsFoldersFirstAndWhomFilesMention) {
  const fs::path letter = sandbox_.write("in/b.TXT", "four");
  // 1,700,000,000 seconds after the epoch is the 2023-11-14T22:13:20 UTC expected below.
  fs::last_write_time(letter, fs::file_time_type::clock::from_sys(
                                  std::chrono::sys_seconds{std::chrono::seconds(1'700'000'000)}));
  sandbox_.write("in/A", "");
  sandbox_.write("in/.hidden", "");
  sandbox_.write("in/z/below.txt", "");
  fs::create_directory_symlink(sandbox_ / "in/z", sandbox_ / "in/c");
  fs::create_directory_symlink(sandbox_ / "in", sandbox_ / "link");
  mention(letter, "Ann");
  mention(letter, "Gone", true);
  mention(sandbox_ / "in/z/below.txt", "Bob");
  // "0" is the byte after "/", so this path sorts just behind those that begin with "in/" and must
  // not be taken for one of them.
  mention(sandbox_ / "in0.txt", "Cid");

  const auto entries = browse_directory(*database_, sandbox_ / "link", false);
  std::vector<std::string> names;
  for (const DirectoryEntry& entry : entries) names.push_back(entry.name + (entry.is_directory ? "/" : ""));
  // "c" links to a folder but is listed among the files. The start folder is a link too, yet the
  // entries carry real paths, which are the ones the mentions are stored under.
  ASSERT_THAT(names, ElementsAre("z/", "A", "b.TXT", "c"));
  EXPECT_EQ(json::to_json_string(entries[2]),
            R"({"name":"b.TXT","path":")" + letter.native() +
                R"(","isDirectory":false,"size":4,"modified":"2023-11-14T22:13:20+00:00","extension":"TXT",)"
                R"("entities":[{"name":"Ann","kind":"person"}]})");
  EXPECT_EQ(entries[0].size, 0);
  EXPECT_TRUE(entries[0].entities.empty());
  EXPECT_EQ(browse_directory(*database_, sandbox_ / "in", true).size(), 5);
  EXPECT_THROW(browse_directory(*database_, letter, true), Error);
}

TEST_F(FolderBrowsingTest, TellsTheFoldersBelow) {
  for (const char* folder : {"in/a/b/c", "in/d", "in/.git/e", "in/_DUPLICATES/f", "in/Quorva Uploaded/g",
                             "in/.quorva_undo", "in/B"}) {
    fs::create_directories(sandbox_ / folder);
  }
  sandbox_.write("in/file", "");
  fs::create_directory_symlink(sandbox_ / "in", sandbox_ / "in/round");

  EXPECT_THAT(list_folder_tree(sandbox_ / "in", 8, 300), ElementsAre("B", "a", "a/b", "a/b/c", "d"));
  EXPECT_THAT(list_folder_tree(sandbox_ / "in", 1, 300), ElementsAre("B", "a", "d"));
  EXPECT_EQ(list_folder_tree(sandbox_ / "in", 8, 2).size(), 2);
  EXPECT_THAT(list_top_level_subdirs(sandbox_ / "in", false), ElementsAre("B", "a", "d"));
  // Asking for hidden folders brings back .git but not .quorva_undo.
  EXPECT_THAT(list_top_level_subdirs(sandbox_ / "in", true), ElementsAre(".git", "B", "a", "d"));
  EXPECT_THROW(list_folder_tree(sandbox_ / "none", 8, 300), Error);
  EXPECT_THROW(list_top_level_subdirs(sandbox_ / "in/file", true), Error);
}

}  // namespace
}  // namespace quorva
