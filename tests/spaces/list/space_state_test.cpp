/*
 * Exercises the stored list of spaces against real files in a sandbox folder. A second SpaceState
 * on the same folder plays the part of a restart, so what it returns must have come from disk. The
 * tests break the disk in turn: by bad JSON, by a directory in place of spaces.json, and by old
 * entries that share a folder. In these cases the list must neither lose data nor show a change
 * that was not saved.
 */
#include "spaces/list/space_state.h"

#include <fmt/format.h>
#include <gmock/gmock.h>

#include "base/error.h"
#include "tests/sandbox.h"

namespace quorva::spaces {
namespace {
namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;
using testing::ThrowsMessage;

Space on(const fs::path& folder) {
  Space space;
  space.name = "Inbox";
  space.folder_path = folder;
  return space;
}

// Gives one JSON member, id and value, to be joined into the "spaces" object. It leaves out newer
// fields such as visibility, so a reader has to fill in defaults.
std::string stored(std::string_view id, std::string_view folder, int created) {
  return fmt::format(R"("{0}":{{"id":"{0}","name":"n","folderPath":"{1}","prompt":"","dateCreated":{2},)"
                     R"("includeFileContent":false,"enableFileRenaming":false}})",
                     id, folder, created);
}

TEST(SpaceState, ChangesAreThereAfterARestartAndAFolderHasOneSpace) {
  const Sandbox data;
  SpaceState list(data.path());
  EXPECT_FALSE(fs::exists(data / "space_paths.json"));
  Space inbox = list.add(on(data / "in"));
  // Differs from the first folder in case alone and still counts as another folder, whereas adding
  // "in" again returns the space that is there.
  const Space other = list.add(on(data / "In"));
  EXPECT_EQ(list.add(on(data / "in")), inbox);

  inbox.rule_ids = {"invoices"};
  inbox.extraction_hints = "";
  list.replace(inbox);
  inbox = list.set_paused(inbox.id, true);
  list.remove(other.id);

  EXPECT_THAT(SpaceState(data.path()).all(), ElementsAre(inbox));
  EXPECT_EQ(data.read("space_paths.json"), "[\n  \"" + inbox.folder_path + "\"\n]");
  EXPECT_THAT([&] { list.replace(other); }, ThrowsMessage<Error>("Space not found: " + other.id));
}

TEST(SpaceState, ProtectedAndTakenFoldersAreRefused) {
  const Sandbox data;
  // The link lies in an allowed place but leads to a protected one, so a check of the path as
  // written would miss it. The error still names the path that was given.
  fs::create_directory_symlink("/etc", data / "link");
  SpaceState list(data.path());
  const Space first = list.add(on(data / "a"));
  Space second = list.add(on(data / "b"));
  const std::vector<Space> before = list.all();

  for (const fs::path& folder : {fs::path("/etc"), data / "link"}) {
    const auto is_refused = ThrowsMessage<Error>(StartsWith("Cannot create a Space on " + folder.string()));
    second.folder_path = folder;
    EXPECT_THAT([&] { list.add(on(folder)); }, is_refused);
    EXPECT_THAT([&] { list.replace(second); }, is_refused);
  }
  second.folder_path = first.folder_path;
  EXPECT_THAT([&] { list.replace(second); }, ThrowsMessage<Error>("This folder is already in the list."));
  EXPECT_EQ(list.all(), before);
}

TEST(SpaceState, OfSpacesThatShareAFolderTheNewestStaysWithItsLog) {
  const Sandbox data;
  // Three spaces share /tmp/x, created at 100, 200 and 150. "b" wins with 200, though it is
  // neither first nor last, and "c" is stored as an array instead of an object.
  data.write(
      "spaces.json",
      fmt::format(R"({{"spaces":{{{},{},{}}},"logs":{{"a":[],"b":[{}]}}}})", stored("a", "/tmp/x", 100),
                  stored("b", "/tmp/x", 200),
                  R"("c":["c","n","/tmp/x","",[],150,null,false,false])",  // What is left off has defaults.
                  R"({"timestamp":1,"action":"sorted","details":"","files":[]})"));
  const std::vector<Space> spaces = SpaceState(data.path()).all();
  ASSERT_EQ(spaces.size(), 1);
  EXPECT_EQ(spaces[0].id, "b");
  EXPECT_EQ(spaces[0].visibility, "private");
  // Nothing was changed through the list, so loading alone has written the cleaned file: the log
  // of "b" is kept, and "a" is gone.
  EXPECT_THAT(data.read("spaces.json"), AllOf(HasSubstr("sorted"), Not(HasSubstr("\"a\""))));
}

TEST(SpaceState, AnUnreadableFileIsKeptAsideByTheFirstSave) {
  const Sandbox data;
  data.write("spaces.json", R"({"spaces":{)");
  SpaceState list(data.path());
  EXPECT_THAT(list.all(), IsEmpty());
  EXPECT_EQ(data.read("spaces.json"), R"({"spaces":{)");

  list.add(on(data / "a"));
  list.add(on(data / "b"));
  EXPECT_EQ(data.read("spaces.json.unreadable-1"), R"({"spaces":{)");
  // The first save left a readable file, so the second had nothing to set aside.
  EXPECT_FALSE(fs::exists(data / "spaces.json.unreadable-2"));
}

TEST(SpaceState, AfterAFailedReadTheListIsReadAgainBeforeAChange) {
  const Sandbox data;
  const Space inbox = SpaceState(data.path()).add(on(data / "in"));
  fs::rename(data / "spaces.json", data / "away");
  fs::create_directory(data / "spaces.json");  // It can be opened, but not read.
  SpaceState list(data.path());
  EXPECT_THAT(
      [&] { list.read_if_unread(); },
      ThrowsMessage<Error>("Quorva could not read your list of folders, so it was left as it is: Is a "
                           "directory"));
  fs::remove(data / "spaces.json");
  fs::rename(data / "away", data / "spaces.json");
  // True means that this call did the reading. The second call finds the list already read.
  EXPECT_TRUE(list.read_if_unread());
  EXPECT_FALSE(list.read_if_unread());
  const Space other = list.add(on(data / "other"));
  EXPECT_THAT(SpaceState(data.path()).all(), testing::UnorderedElementsAre(inbox, other));
}

TEST(SpaceState, AChangeThatCannotBeSavedHasNotHappened) {
  const Sandbox data;
  SpaceState list(data.path());
  const Space inbox = list.add(on(data / "in"));
  fs::remove(data / "spaces.json");
  // Turns spaces.json into a directory that is not empty, which can be neither written as a file
  // nor replaced by a rename.
  data.write("spaces.json/in the way", "");

  const auto fails = ThrowsMessage<Error>(StartsWith("Failed to write spaces file: "));
  EXPECT_THAT([&] { list.set_paused(inbox.id, true); }, fails);
  EXPECT_THAT([&] { list.remove(inbox.id); }, fails);
  EXPECT_THAT([&] { list.add(on(data / "other")); }, fails);
  // The list in memory has to match as well: still one space, and not paused.
  EXPECT_THAT(list.all(), ElementsAre(inbox));
}

}  // namespace
}  // namespace quorva::spaces
