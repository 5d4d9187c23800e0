#include "history/undo/file_revert.h"

#include <gmock/gmock.h>

#include "db/ledger/session_history.h"
#include "tests/history/undo_test_base.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class FileRevertTest : public UndoTestBase {
 protected:
  FileRevertResult revert(const fs::path& from, const fs::path& to,
                          std::optional<std::string> resolution = {}, bool require_unchanged = false) {
    return execute_file_revert(*db, folder / from, folder / to, resolution, require_unchanged);
  }
  std::string refusal(const fs::path& from, const fs::path& to, bool require_unchanged = false) {
    try {
      return "moved to " + *revert(from, to, {}, require_unchanged).restored_to;
    } catch (const Error& error) {
      return error.what();
    }
  }
};

TEST_F(FileRevertTest, WhatWentBackBesideAnotherFileStaysThereInAnUndo) {
  put("a", "old");
  const std::string session = sort({{"a", "x/a"}});
  put("a", "new");
  revert("x/a", "a");
  EXPECT_EQ(undo(session, "rename_on_restore").files_restored, 1);
  EXPECT_THAT(tree(), ElementsAre("a (restored): old", "a: new"));
}

TEST_F(FileRevertTest, AFileGoesBackAndHistoryShowsIt) {
  put("a", "a");
  const std::string session = sort({{"a", "x/a"}});
  EXPECT_EQ(revert("x/a", "old/a").restored_to, folder / "old/a");
  EXPECT_THAT(tree(), ElementsAre("old/a: a", "x/"));
  const SortSession shown = list_sort_history(db, {}).at(0).session;
  EXPECT_EQ(shown.session_type, "revert");
  EXPECT_EQ(shown.status, "completed");
  EXPECT_EQ(shown.file_count, 1);
  EXPECT_EQ(shown.folder_path, folder / "x/a");
  EXPECT_THAT(rows(shown.id), ElementsAre("x/a -> old/a"));
  EXPECT_EQ(undo(session).files_restored, 1);  // Found where the revert has put it.
  EXPECT_EQ(read("a"), "a");
}

TEST_F(FileRevertTest, ATakenPlaceIsLeftUnlessThePersonSaysOtherwise) {
  const struct {
    std::optional<std::string> resolution;
    std::vector<std::string> tree;
  } cases[] = {{{}, {"a (restored).txt: mine", "a.txt: new"}},
               {"rename_on_restore", {"a (restored).txt: mine", "a.txt: new"}},
               {"skip", {"a.txt: new", "x/a.txt: mine"}},
               {"overwrite", {"a.txt: mine"}}};
  for (const auto& [resolution, expected] : cases) {
    fs::remove_all(folder);
    put("x/a.txt", "mine");
    put("a.txt", "new");
    EXPECT_EQ(revert("x/a.txt", "a.txt", resolution).success, resolution != "skip");
    std::error_code is_not_empty;
    fs::remove(folder / "x", is_not_empty);
    EXPECT_EQ(tree(), expected) << resolution.value_or("none");
  }
}

TEST_F(FileRevertTest, AFileThatCannotMoveStaysAndLeavesNoEntry) {
  put("a", "a");
  put("b", "b");
  sort({{"a", "x/a"}, {"b", "x/b"}});
  const int64_t entries = count_finished_sessions(db);
  put("x/a", "longer");
  put("x/b", "B");
  put("file", "");
  EXPECT_THAT(refusal("x/a", "a", true), HasSubstr("it was 1 bytes then and is 6 bytes now"));
  EXPECT_THAT(refusal("x/b", "b", true), HasSubstr("its contents have changed since"));
  EXPECT_EQ(refusal("x/gone", "a"), "File does not exist at the current path");
  EXPECT_THAT(refusal("x/a", "file/deep/a"), HasSubstr("Failed to create directory"));
  {
    const auto sorting = begin_file_operation(*db, FileOperationKind::kSort);
    EXPECT_THAT(refusal("x/a", "a"), HasSubstr("Nothing was changed."));
  }
  Connection(db).batch(
      "CREATE TRIGGER refuse BEFORE INSERT ON sort_sessions BEGIN SELECT RAISE(ABORT, 'no room'); END");
  EXPECT_EQ(refusal("x/a", "a"), "Could not record this in History, so nothing was moved: no room");
  EXPECT_THAT(tree(), ElementsAre("file: ", "x/a: longer", "x/b: B"));
  EXPECT_EQ(count_finished_sessions(db), entries);
}

TEST_F(FileRevertTest, TheCheckBeforehandTellsWhatWouldHappen) {
  put("a", "a");
  sort({{"a", "x/a"}});
  const auto check = [&](const char* from, const char* to) {
    return preflight_file_revert(*db, folder / from, folder / to, true);
  };
  const FileRevertPreflight fine = check("x/a", "new/a");
  EXPECT_TRUE(fine.can_proceed);
  EXPECT_THAT(fine.warnings, ElementsAre("Directory " + (folder / "new").native() + " will be created"));

  put("a", "new");
  put("x/a", "longer");
  const FileRevertPreflight changed = check("x/a", "a");
  EXPECT_FALSE(changed.can_proceed);
  EXPECT_EQ(changed.conflict_detail->existing_file_size, 3u);
  EXPECT_EQ(json::to_json_string(changed.change_detail),
            R"({"contentChanged":false,"currentSize":6,"recordedSize":1})");
  EXPECT_THAT(check("gone", "x/b").warnings, ElementsAre("File does not exist at the current path"));
}

}  // namespace
}  // namespace quorva
