/*
 * Checks that an interrupted sort can be taken up again from a file below the home folder. The key
 * made by sort_checkpoint_key names that file, SortCheckpointWriter replaces its content with each
 * save, and load_sort_checkpoint returns the state if it fits the key, the number of files and the
 * present time. Failing to save must not stop the sort. The tests redirect HOME to a sandbox and
 * hold the clock still, so the saved text can be compared exactly.
 */
#include "sort/planners/checkpoint.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <set>

#include "base/clock.h"
#include "sort/plan/reasons.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

using namespace std::chrono_literals;
using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;
using Texts = std::vector<std::string>;

class CheckpointTest : public testing::Test {
 protected:
  // Member initialisers run before this body, so the sandbox already exists when HOME is pointed
  // at it.
  CheckpointTest() { setenv("HOME", home.path().c_str(), 1); }

  std::filesystem::path file() const { return home.path() / ".quorva/sort_checkpoints" / (key + ".json"); }
  std::string text() const { return home.read(".quorva/sort_checkpoints/" + key + ".json"); }
  void write(const std::string& text) const { home.write(".quorva/sort_checkpoints/" + key + ".json", text); }

  Sandbox home;
  FixedClock clock{WallTime{1'800'000'000s}};
  const std::string key = sort_checkpoint_key("by year", false, {}, Texts{"/in/a", "/in/b"});
  // The quotes in the folder name show that text is escaped on saving and restored on loading.
  PreviewRunState state{.rows = {{"a", "A \"1\"", "b", {}, true, "/in/a"}},
                        .left_in_place = {},
                        .files_done = 1,
                        .batches_done = 1,
                        .message = {}};
};

TEST_F(CheckpointTest, EveryPartOfASortNamesIt) {
  const Texts files{"a", "b"}, turned{"b", "a"}, folder{"F"}, none;
  // Each key differs from the first in one respect: the wish, the flag, the folders, the order of
  // the files, or where one name ends and the next begins. "a" and "b" must not give the same key
  // as "ab".
  const std::set<std::string> keys{
      sort_checkpoint_key("x", false, none, files),  sort_checkpoint_key("y", false, none, files),
      sort_checkpoint_key("x", true, none, files),   sort_checkpoint_key("x", false, folder, files),
      sort_checkpoint_key("x", false, none, turned), sort_checkpoint_key("x", false, none, Texts{"ab"})};
  EXPECT_EQ(keys.size(), 6u);
  // Files of older versions must still be found.
  EXPECT_EQ(sort_checkpoint_key("x", true, folder, files),
            "7bf3a4b46416d1b59f974bb035717a6706ed69919bd890dd93876c2f452afb99");
}

TEST_F(CheckpointTest, APlanComesBackAsItWasSavedLast) {
  SortCheckpointWriter writer(key, 5);
  writer.save(state);
  // The state lists no new folders of its own; those in the file are drawn from the target folders
  // of the rows.
  EXPECT_THAT(
      text(),
      AllOf(StartsWith(R"({"version":1,"key":")" + key +
                       R"(","total_files":5,"files_done":1,"batches_done":1,"plan":[{"file":"a",)"
                       R"("targetFolder":"A \"1\"","rename":"b","reason":null,"fallback_routed":true,)"
                       R"("sourcePath":"/in/a"}],"new_folders":["A \"1\""],"app_version":")"),
            EndsWith(R"(","created_at_unix":1800000000})")));
  // The same writer goes on saving as the plan grows. Loading must give the last state in full,
  // with nothing left of the earlier ones.
  state.rows.push_back({"c", "C", {}, Sentence("why"), {}, {}});
  state.files_done = 3;
  writer.save(state);
  state = {state.rows, {{"d", Sentence("stays"), "/in/d"}}, 5, 3, 1, {}};
  writer.save(state);
  EXPECT_EQ(load_sort_checkpoint(key, 5), state);

  delete_sort_checkpoint(key);
  EXPECT_FALSE(exists(file()));
  EXPECT_FALSE(load_sort_checkpoint(key, 5));
}

// Its form is that of older versions.
TEST_F(CheckpointTest, ReasonsAreSavedAsTheirTextAlone) {
  state.rows[0].reason = kNoFolderFits;
  // The name is filled into the phrase before saving, so the file holds "Belongs to b" and not the
  // parts it was made of.
  state.left_in_place = {{"c", Sentence(kBelongsTo, {{"file", "b"}}), "/in/c"}};
  SortCheckpointWriter(key, 5).save(state);
  EXPECT_THAT(text(), AllOf(HasSubstr(kNoFolderFits.fixed.text()), HasSubstr("Belongs to b"),
                            Not(HasSubstr("Phrase"))));
}

TEST_F(CheckpointTest, OnlyWhatFitsTheSortIsUsedAndTheRestGoes) {
  // Rows may be written as arrays, and the unknown key "later" must not spoil the file.
  const std::string good = R"({"version":1,"key":")" + key +
                           R"(","total_files":5,"files_done":1,"batches_done":1,"plan":[["a","A"]],)"
                           R"("new_folders":[],"app_version":"9","created_at_unix":1800000000,"later":0})";
  // Being used and being kept are separate questions. A file that is out of date, does not fit or
  // cannot be read is deleted, while one with no progress or no rows is ignored but left where it
  // is. The age limit is one day: 1800000000 less 1799913600 is 86400 seconds, which is still
  // accepted, and one second more is not. A time in the future is accepted too.
  const struct {
    const char* what;
    std::string from, to;  // What is changed in it.
    bool is_used, stays;
  } rows[] = {
      {"good", "", "", true, true},
      {"a day old", "1800000000", "1799913600", true, true},
      {"a second more", "1800000000", "1799913599", false, false},
      {"from the future", "1800000000", "1900000000", true, true},
      {"without its time", R"("created_at_unix":1800000000,)", "", false, false},
      {"of another version", R"("version":1)", R"("version":2)", false, false},
      {"of another sort", key, "0", false, false},
      {"of fewer files", R"("total_files":5)", R"("total_files":4)", false, false},
      {"with too many done", R"("files_done":1)", R"("files_done":6)", false, false},
      {"with nothing done", R"("files_done":1)", R"("files_done":0)", false, true},
      {"without rows", R"(["a","A"])", "", false, true},
      {"with a bad row", R"(["a","A"])", R"(["a"])", false, false},
      {"cut off", R"(,"later":0})", "", false, false},
  };
  for (const auto& row : rows) {
    // The file is written anew each round because loading may have deleted it. An empty from is
    // found at position 0 with length 0, so the "good" row leaves the text unchanged.
    write(std::string(good).replace(good.find(row.from), row.from.size(), row.to));
    EXPECT_EQ(load_sort_checkpoint(key, 5).has_value(), row.is_used) << row.what;
    EXPECT_EQ(exists(file()), row.stays) << row.what;
  }
}

TEST_F(CheckpointTest, ASortGoesOnWhenItCannotBeSaved) {
  // A plain file takes the folder's place, so the checkpoint cannot be created below it. Saving
  // must return without throwing, and loading then finds nothing.
  home.write(".quorva/sort_checkpoints", "a file where the folder should be");
  SortCheckpointWriter(key, 5).save(state);
  EXPECT_FALSE(load_sort_checkpoint(key, 5));
}

}  // namespace
}  // namespace quorva
