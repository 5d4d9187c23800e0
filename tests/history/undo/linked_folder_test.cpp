// A link (symlink) has the place of a folder out of which files were sorted.
#include <fmt/format.h>
#include <gmock/gmock.h>

#include <map>
#include <random>

#include "history/undo/file_revert.h"
#include "history/undo/restore_everything.h"
#include "history/undo/undo_preflight.h"
#include "tests/disk_trouble.h"
#include "tests/history/undo_test_base.h"
#include "tests/seeds.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::UnorderedElementsAreArray;

// Has one folder, Holiday, replaced by links to various places after its files were sorted into
// Texts. Each file has a text of its own, so reading a place tells which file has come there.
class LinkedFolderTest : public UndoTestBase {
 protected:
  // Gives each round the same tree. The outside folder is emptied too, as some rounds leave files
  // in it. The history isn't cleared here.
  void start() {
    fs::remove_all(folder);
    fs::remove_all(outside);
    fs::create_directory(outside);
    put("Holiday/plan", "swim");
    put("Holiday/tickets/train", "seat 42");
    put("Holiday 2/plan", "sleep");
    put("Trips/plan", "walk");
  }
  // Two files are called plan, so the second gets another name in Texts. Trips/plan isn't sorted,
  // and so shows whether an undo writes over a file that it has nothing to do with.
  std::string sort_all() {
    return sort({{"Holiday/plan", "Texts/plan"},
                 {"Holiday/tickets/train", "Texts/train"},
                 {"Holiday 2/plan", "Texts/plan 2"}});
  }
  // A relative target counts from the sorted folder, where the link lies. A test that still needs
  // the real Holiday has to move or copy it before, for it is deleted here.
  void link(const fs::path& to) {
    let_clock_come_after();
    fs::remove_all(folder / "Holiday");
    fs::create_symlink(to, folder / "Holiday");
  }
  // Asks the check, which can then be compared with the errors of the undo itself.
  std::vector<std::string> warnings(const std::string& session) {
    UndoContext context = undo_search_roots({}, {});
    return texts(preflight_undo_session(*db, session, context).warnings);
  }

  // Lies beside the sorted folder, so it can also be reached from there as "../outside".
  const fs::path outside = sandbox_ / "outside";
};

// When the link leads to Holiday itself, wherever that lies, all three files go home. Otherwise
// the two from Holiday stay in Texts, and only "Holiday 2/plan" goes back, whose way has no link
// in it.
TEST_F(LinkedFolderTest, FilesGoHomeThroughALinkOnlyToTheirOwnFolder) {
  const struct {
    const char* about;
    fs::path link;
    fs::path own;  // Where the folder itself lies by now.
  } cases[] = {
      {"itself, beside the link", "Vacation", folder / "Vacation"},
      {"itself, in another one", "Trips/Holiday", folder / "Trips/Holiday"},
      {"itself, outside", outside / "Holiday", outside / "Holiday"},
      {"another one that was sorted", "Holiday 2", {}},
      {"another one", "Trips", {}},
      {"the one around it", ".", {}},
      {"another one outside", outside, {}},
      {"a file", "Trips/plan", {}},
      {"nothing", "gone", {}},
      {"the link itself", "Holiday", {}},
  };
  for (const bool all_at_once : {false, true}) {
    for (const auto& [about, to, own] : cases) {
      SCOPED_TRACE(about);
      start();
      const std::string session = sort_all();
      // Before link(), which would delete the folder.
      if (!own.empty()) fs::rename(folder / "Holiday", own);
      link(to);
      const std::vector<std::string> warned = warnings(session);
      // Called twice for a link that leads elsewhere: with the link in place, and again when it
      // has been removed. So what was refused the first time must still be open to a later undo.
      const auto put_back = [&]() -> size_t {
        if (!all_at_once) return undo(session).files_restored;
        UndoContext context = undo_search_roots({}, {});
        return restore_everything_sweep(*db, {}, context).files_restored;
      };
      EXPECT_EQ(put_back(), own.empty() ? 1u : 3u);
      EXPECT_EQ(read("Holiday 2/plan"), "sleep");
      EXPECT_EQ(read("Trips/plan"), "walk");
      if (!own.empty()) {
        EXPECT_THAT(warned, IsEmpty());
        EXPECT_EQ(read(short_path(own / "plan")), "swim");
        EXPECT_EQ(read(short_path(own / "tickets/train")), "seat 42");
        continue;
      }
      // One warning for each file that stays, with the file and the folder in it.
      EXPECT_THAT(warned, ElementsAre(AllOf(HasSubstr("plan"), HasSubstr("/Holiday")),
                                      AllOf(HasSubstr("train"), HasSubstr("/Holiday"))));
      // Even the answer to overwrite doesn't send a file through such a link, and the errors are
      // the very texts the check had given.
      if (!all_at_once) {
        EXPECT_THAT(texts(undo(session, UndoAction::kOverwrite).errors), UnorderedElementsAreArray(warned));
      }
      EXPECT_EQ(read("Texts/plan"), "swim");
      // Bringing back one file by itself keeps the same rule: its check says no, and carrying it
      // out throws.
      EXPECT_THROW(execute_file_revert(*db, folder / "Texts/plan", folder / "Holiday/plan", {}, false),
                   Error);
      EXPECT_FALSE(
          preflight_file_revert(*db, folder / "Texts/plan", folder / "Holiday/plan", false).can_proceed);
      // Removes the link and leaves its target alone. Then Holiday can be made again, and the two
      // remaining files go home.
      fs::remove(folder / "Holiday");  // Without the link they can go.
      EXPECT_EQ(put_back(), 2u);
      EXPECT_EQ(read("Holiday/plan"), "swim");
    }
  }
}

// The person has copied the folder to another disk, and left a link in its place.
TEST_F(LinkedFolderTest, SortedFilesAreFoundBehindALinkToTheirCopies) {
  // The copies are new files to the system, inside the sorted folder or outside it. All the same
  // the check has no warning, and all three go home from behind the link.
  for (const fs::path& copy : {outside / "Texts", folder / "Letters"}) {
    SCOPED_TRACE(copy);
    start();
    const std::string session = sort_all();
    let_clock_come_after();
    fs::copy(folder / "Texts", copy, fs::copy_options::recursive);
    fs::remove_all(folder / "Texts");
    fs::create_symlink(copy, folder / "Texts");
    EXPECT_THAT(warnings(session), IsEmpty());
    EXPECT_EQ(undo(session).files_restored, 3);
    EXPECT_EQ(read("Holiday/plan"), "swim");
    EXPECT_EQ(read("Holiday/tickets/train"), "seat 42");
    EXPECT_EQ(read("Holiday 2/plan"), "sleep");
  }
}

// They have deleted it, and the link leads to another folder.
TEST_F(LinkedFolderTest, WhatLiesBehindALinkToAnotherFolderIsNoSortedFile) {
  // Letters has a plan as well, so the recorded path Texts/plan does exist through the link. It is
  // another file, and the undo has to leave it where it is.
  start();
  const std::string session = sort_all();
  fs::remove_all(folder / "Texts");
  put("Letters/plan", "another");
  fs::create_symlink(folder / "Letters", folder / "Texts");
  EXPECT_EQ(undo(session).files_restored, 0);
  EXPECT_EQ(read("Letters/plan"), "another");
}

// Such as a folder that was copied to another disk.
TEST_F(LinkedFolderTest, WhatWasSortedThroughALinkGoesBackThroughIt) {
  for (const bool was_sorted_before : {false, true}) {
    SCOPED_TRACE(was_sorted_before);
    start();
    const std::string before = was_sorted_before ? sort_all() : "";
    // Puts the files back into Holiday, so that there is something to copy on the next line.
    if (was_sorted_before) undo(before);
    // The outside folder exists already, so the contents of Holiday land directly in it, as
    // outside/plan.
    fs::copy(folder / "Holiday", outside, fs::copy_options::recursive);
    link(outside);
    let_grow_older(folder / "Holiday");
    // One file goes out through the link and one goes in, so the undo has to pass it both ways.
    const std::string out = sort({{"Holiday/plan", "Texts/plan"}, {"Trips/plan", "Holiday/walk"}});
    EXPECT_THAT(warnings(out), IsEmpty());
    EXPECT_EQ(undo(out).files_restored, 2);
    EXPECT_EQ(read("../outside/plan"), "swim");
    EXPECT_EQ(read("Trips/plan"), "walk");
  }
}

// It had put them into another folder of the person, which has a place of its own.
TEST_F(LinkedFolderTest, WhatWasSortedThroughALinkToAnotherFolderComesHome) {
  // Holiday now leads to Holiday 2, and a run puts a file there under the name Holiday/walk. That
  // run can be undone. Of the earlier run only "Holiday 2/plan" goes home, as the way to the other
  // two homes leads into a folder that isn't theirs.
  start();
  const std::string before = sort_all();
  link("Holiday 2");
  let_grow_older(folder / "Holiday");
  const std::string into = sort({{"Trips/plan", "Holiday/walk"}});
  EXPECT_EQ(undo(into).files_restored, 1);
  EXPECT_EQ(read("Trips/plan"), "walk");
  EXPECT_EQ(undo(before).files_restored, 1);
  EXPECT_EQ(read("Holiday 2/plan"), "sleep");
}

// Each round makes the link one disk step later in the undo, until the undo ends before that step
// comes. So the link is tried at each moment, also between a look at the place and the move into
// it.
TEST_F(LinkedFolderTest, ALinkThatAPersonMakesDuringTheUndoLeadsNoFileElsewhere) {
  for (int step = 1;; ++step) {
    SCOPED_TRACE(step);
    start();
    const std::string session = sort_all();
    fs::remove_all(folder / "Holiday");
    bool was_made = false;
    DiskTrouble trouble(step, [&] {
      // Fails when the undo has already made Holiday again. Then no link is in the way, and the
      // files must be home; was_made tells the two outcomes apart.
      std::error_code is_there;
      fs::create_symlink(outside, folder / "Holiday", is_there);
      was_made = !is_there;
    });
    undo(session);
    EXPECT_EQ(read(was_made ? "Texts/plan" : "Holiday/plan"), "swim");
    EXPECT_EQ(read(was_made ? "Texts/train" : "Holiday/tickets/train"), "seat 42");
    if (!trouble.came()) break;
  }
}

// Whatever leads where: each file goes to its own folder, or stays when that has left the sorted one. SEED=7
// RUNS=1 repeats one.
TEST_F(LinkedFolderTest, NoLinksMixFolders) {
  // Each of four folders stays, is renamed, leaves the sorted folder or is deleted, and a link to
  // some other place takes the path of those that don't stay.
  const std::vector<std::string> all = {"A", "B", "C", "D"};
  for (const int seed : seeds(20)) {
    std::mt19937 random(seed);
    const auto any = [&](size_t count) {
      return std::uniform_int_distribution<size_t>(0, count - 1)(random);
    };
    start();
    Moves moves;
    for (const std::string& each : all) {
      // The content of a file is its first path. The targets are numbered, so that none meets
      // another: the first file, A/1, goes to Sorted/0/0 or Sorted/1/0, the second to a name
      // ending in 1.
      for (const std::string file : {"/1", "/2", "/in/1"}) {
        put(each + file, each + file);
        moves.emplace_back(each + file, fmt::format("Sorted/{}/{}", any(2), moves.size()));
      }
    }
    const std::string session = sort(moves);
    let_clock_come_after();
    std::map<std::string, std::string> now;  // Where each folder lies, if it is there.
    std::string story = fmt::format("SEED={}\n", seed);
    for (const std::string& each : all) {
      // 0 stays, 1 is renamed, 2 goes outside, 3 is deleted.
      const size_t fate = any(4);
      if (fate < 3) now[each] = std::vector<std::string>{each, each + " moved", "../outside/" + each}[fate];
      if (fate == 0) continue;
      if (fate < 3) fs::rename(folder / each, folder / now[each]);
      if (fate == 3) fs::remove_all(folder / each);
      // May be the folder itself, or one that is gone by now, so links that lead nowhere or in a
      // circle come up too.
      const std::string other = all[any(all.size())];
      const std::vector<std::string> links = {other,      other + " moved", other + "/in", ".",
                                              "Sorted/0", "../outside",     "gone"};
      const std::string& link = links[any(links.size())];
      fs::create_symlink(link, folder / each);
      story += fmt::format("{} lies at {}, and is a link to {}\n", each, now[each], link);
      // Files of a folder outside have to stay sorted, just as those of a deleted one. For the
      // latter, now[each] in the line above has just added an empty place, which has to go as
      // well.
      if (fate >= 2) now.erase(each);
    }
    SCOPED_TRACE(story);
    undo(session);
    for (const auto& [from, to] : moves) {
      // The first letter is the folder. If A lies at "A moved", the file from A/in/1 is expected
      // at "A moved/in/1"; if A isn't in the map, at its sorted place.
      const auto own = now.find(from.substr(0, 1));
      EXPECT_EQ(read(own == now.end() ? to : own->second + from.substr(1)), from);
    }
  }
}

}  // namespace
}  // namespace quorva
