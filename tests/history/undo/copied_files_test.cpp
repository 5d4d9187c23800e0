// A person copies sorted folders and deletes them, instead of moving them. So every file is a new one, and
// those that are equal can't be told apart by what they hold.
#include <fmt/format.h>
#include <gmock/gmock.h>

#include <chrono>
#include <cstdlib>
#include <functional>
#include <map>
#include <random>
#include <ranges>
#include <set>

#include "history/undo/restore_everything.h"
#include "history/undo/undo_preflight.h"
#include "tests/history/undo_test_base.h"
#include "tests/seeds.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::HasSubstr;

class CopiedFilesTest : public UndoTestBase {
 protected:
  void copy_by_hand(const fs::path& from, const fs::path& to) {
    let_clock_come_after();
    fs::create_directories((folder / to).parent_path());
    const std::string copy = fmt::format("cp -a '{}' '{}'", (folder / from).native(), (folder / to).native());
    ASSERT_EQ(std::system(copy.c_str()), 0);
    fs::remove_all(folder / from);
  }
  void exchange_by_hand(const std::string& one, const std::string& other) {
    move_by_hand(one, "t");
    move_by_hand(other, one);
    move_by_hand("t", other);
  }
  void put_long_ago(const std::string& file, const std::string& content) {
    put(file, content);
    fs::last_write_time(folder / file, fs::file_time_type::clock::now() - std::chrono::hours(1));
  }
  std::vector<std::string> files() {
    std::vector<std::string> files = tree();
    std::erase_if(files, [](const std::string& each) { return each.ends_with("/"); });
    return files;
  }
};

TEST_F(CopiedFilesTest, EqualFilesComeHomeOneToOne) {
  using Tree = std::vector<std::string>;
  const struct {
    const char* what;
    std::function<void()> person;
    Tree then;
  } cases[] = {
      {"the folder", [&] { copy_by_hand("Images", "Images copy"); }, {}},
      {"the folder, and the copy was deleted",
       [&] {
         fs::remove_all(folder / "_Duplicates");
         copy_by_hand("Images", "Images copy");
       },
       {"kept: same", "two/a: same", "two/b: same", "x/a: same", "y/a: same"}},
      {"into another one, by another name", [&] { copy_by_hand("Images", "Desk/Pictures/New"); }, {}},
      {"both",
       [&] {
         copy_by_hand("Images", "Images copy");
         copy_by_hand("Papers", "Papers copy");
       },
       {}},
      {"both, by each other's names",
       [&] {
         copy_by_hand("Images", "Images copy");
         copy_by_hand("Papers", "Images");
         copy_by_hand("Images copy", "Papers");
       },
       {}},
      {"all that lies there",
       [&] {
         copy_by_hand("../folder", "../new");
         fs::rename(sandbox_ / "new", folder);
       },
       {}},
  };
  for (const auto& [what, person, then] : cases) {
    SCOPED_TRACE(what);
    begin_anew();
    for (const char* file : {"kept", "copy", "x/a", "y/a", "two/a", "two/b"}) put(file, "same");
    let_grow_older(folder / "two/b");
    const Tree before = tree();
    const std::string session =
        sort({{"x/a", "Images/x/a"}, {"y/a", "Images/y/a"}, {"two/a", "Papers/a"}, {"two/b", "Papers/b"}});
    const std::string aside = sort({{"copy", "_Duplicates/copy"}}, "duplicate_move");
    person();
    EXPECT_THAT(texts(undo(session).errors), ElementsAre());
    undo(aside);
    EXPECT_THAT(files(), ElementsAreArray(then.empty() ? before : then));
  }
}

// What lies in a file's place is that file, unless it is another one that was sorted.
TEST_F(CopiedFilesTest, FilesThatHaveEachOthersNamesGoHomeByWhatTheyHold) {
  const struct {
    const char* what;
    std::function<void()> person;
    std::vector<std::string> then;               // What each folder holds, whatever it is called.
    std::vector<std::string> then_in_copy = {};  // If some stay there, and are told.
  } cases[] = {
      {"two of one folder", [&] { exchange_by_hand("x/a", "x/b"); }, {"A: a", "B: b", "C: c"}},
      {"of two folders",
       [&] { exchange_by_hand("x/a", "y/c"); },
       {"A: a", "B: b", "C: c"},
       {"B: b", "x: c", "y: a"}},
      {"one has another name, and another was edited",
       [&] {
         move_by_hand("x/a", "x/a final");
         fs::rename(sandbox_.write("saved", "edited"), folder / "x/b");
       },
       {"A: a", "B: edited", "C: c"}},
      {"none, but their folder has another name, and a file elsewhere that of one",
       [&] {
         put_long_ago("Letters/a", "letter");
         move_by_hand("x", "texts");
       },
       {"A: a", "B: b", "C: c", "L: letter"}},
      {"a newer version has the name of the old one",
       [&] {
         move_by_hand("x/a", "x/old");
         move_by_hand("x/b", "x/a");
       },
       {"A: a", "B: b", "C: c"}},
      {"or of a deleted one", [&] { move_by_hand("x/b", "x/a"); }, {"B: b", "C: c"}},
      {"one was edited, and the old one is kept beside it",
       [&] {
         move_by_hand("x/a", "x/a~");
         put("x/a", "new");
       },
       {"A: new", "B: b", "C: c", "x: a"}},
  };
  for (const auto& [what, person, then, then_in_copy] : cases) {
    for (const bool is_copied : {false, true}) {
      SCOPED_TRACE(fmt::format("{}, {}", what, is_copied ? "copied" : "as it was"));
      begin_anew();
      for (const char* file : {"A/a", "B/b", "C/c"}) put(file, fs::path(file).filename().native());
      const std::string session = sort({{"A/a", "x/a"}, {"B/b", "x/b"}, {"C/c", "y/c"}});
      person();
      if (is_copied) {
        copy_by_hand("../folder", "../new");
        fs::rename(sandbox_ / "new", folder);
      }
      undo(session);
      std::vector<std::string> now;
      for (const std::string& each : files())
        now.push_back(each.substr(0, 1) + ": " + read(each.substr(0, each.find(':'))));
      EXPECT_THAT(now, ElementsAreArray(is_copied && !then_in_copy.empty() ? then_in_copy : then));
    }
  }
}

// A new download, or any new file in its folder, had hidden it.
TEST_F(CopiedFilesTest, ARenamedFileGoesHomeThoughThereAreNewOnes) {
  const std::vector<std::string> kAtHome = {"home/b.txt: old", "home/notes.txt: old"};
  const struct {
    const char *from, *to;  // The person has renamed it.
    const char* name_now;   // That is told.
    std::vector<const char*> others;
    std::vector<std::string> then;  // Without these.
  } cases[] = {
      {"x/notes.txt",
       "x/my notes.txt",
       "my notes.txt",
       {"home/notes.txt", "x/letter.txt"},
       {"home/b.txt: old", "home/my notes.txt: old"}},
      {"x/notes.txt",
       "Desk/notes.txt",
       "notes.txt",
       {"home/notes.txt", "x/letter.txt"},
       {"Desk/notes.txt: old", "home/b.txt: old"}},
      {"x", "y", "", {"Desk/notes.txt", "y/letter.txt"}, kAtHome},
  };
  for (const auto& [from, to, name_now, others, then] : cases) {
    SCOPED_TRACE(to);
    begin_anew();
    for (const char* file : {"home/notes.txt", "home/b.txt"}) put(file, "old");
    const std::string session = sort({{"home/notes.txt", "x/notes.txt"}, {"home/b.txt", "x/b.txt"}});
    let_runs_grow_old();
    copy_by_hand("../folder", "../new");
    fs::rename(sandbox_ / "new", folder);
    move_by_hand(from, to);
    for (const char* file : others) put(file, "new");
    const std::string told = testing::PrintToString(texts(undo(session).errors));
    EXPECT_THAT(told, HasSubstr(name_now));
    std::vector<std::string> old = files();
    std::erase_if(old, [](const std::string& each) { return each.ends_with(": new"); });
    EXPECT_EQ(old, then);
  }
}

// In a home that was never copied.
TEST_F(CopiedFilesTest, TheCopyThatIsLeftOfASortedFileGoesHomeBesideANewDownload) {
  put("home/notes.txt", "old");
  const std::string session = sort({{"home/notes.txt", "x/notes.txt"}});
  let_clock_come_after();
  fs::copy(folder / "x/notes.txt", folder / "x/notes copy.txt");
  fs::remove(folder / "x/notes.txt");
  put("home/notes.txt", "new");
  undo(session);
  EXPECT_THAT(files(), ElementsAre("home/notes copy.txt: old", "home/notes.txt: new"));
}

// That alone makes no copied home.
TEST_F(CopiedFilesTest, AnOlderCopyStaysThoughTheSortedFolderWasMadeAnew) {
  put("home/notes.txt", "old");
  const std::string session = sort_in(folder / "home", *db, {{"notes.txt", folder / "x/notes.txt"}});
  let_clock_come_after();
  fs::copy(folder / "x/notes.txt", folder / "x/old notes.txt");
  fs::rename(sandbox_.write("saved", "new"), folder / "x/notes.txt");
  move_by_hand("x/notes.txt", "x/my notes.txt");
  fs::remove(folder / "home");
  fs::create_directory(folder / "home");
  undo(session);
  EXPECT_THAT(files(), ElementsAre("x/my notes.txt: new", "x/old notes.txt: old"));
}

// It was taken for the one that had gone home, and went there.
TEST_F(CopiedFilesTest, AFileThatEqualsADeletedOneGoesBackToItsOwnFolderAlsoIfThatWasMadeAnew) {
  for (const char* file : {"A/a", "B/a"}) put(file, file);
  for (const char* each : {"A/a", "B/a"}) {
    const std::string session = sort({{each, "x/a"}});
    if (*each == 'A') move_by_hand("x/a", "x/mine");
    undo(session);
  }
  fs::remove(folder / "A/mine");
  for (const char* then : {"edited", ""}) {
    let_runs_grow_old();
    fs::remove_all(folder / "B");
    put("B/a", "A/a");
    const std::string session = sort({{"B/a", "x/a"}});
    if (*then) fs::rename(sandbox_.write("saved", then), folder / "x/a");
    undo(session);
    EXPECT_THAT(files(), ElementsAre(std::string("B/a: ") + (*then ? then : "A/a")));
  }
}

// Or a later run meets them first.
TEST_F(CopiedFilesTest, FilesThatHaveEachOthersNamesGoHomeAfterTheyWereSortedOnceMore) {
  const struct {
    const char* what;
    std::vector<std::string> places;  // To which they are sorted from A/a and B/a~.
    std::function<void()> person;
    std::vector<std::string> then;  // What each folder holds, whatever it is called.
  } cases[] = {
      {"two of one folder", {"x/a", "x/b"}, [&] { exchange_by_hand("x/a", "x/b"); }, {"A: a", "B: a~"}},
      {"of two folders", {"x/a", "y/b"}, [&] { exchange_by_hand("x/a", "y/b"); }, {"A: a", "B: a~"}},
      {"an editor has kept the old version in place of an older one",
       {"x/a", "x/a~"},
       [&] {
         move_by_hand("x/a", "x/a~");
         put("x/a", "new");
       },
       {"A: new", "B: a"}},
  };
  for (const auto& [what, places, person, then] : cases) {
    for (const bool is_at_once : {false, true}) {
      SCOPED_TRACE(fmt::format("{}, {}", what, is_at_once ? "at once" : "newest first"));
      begin_anew();
      for (const char* file : {"A/a", "B/a~"}) put(file, fs::path(file).filename().native());
      std::vector<std::string> runs = {sort({{"A/a", places[0]}}), sort({{"B/a~", places[1]}})};
      let_runs_grow_old();
      copy_by_hand("../folder", "../new");
      fs::rename(sandbox_ / "new", folder);
      person();
      runs.push_back(sort({{places[0], "z/" + places[0]}, {places[1], "z/" + places[1]}}));
      for (const std::string& run : runs | std::views::reverse) {
        if (!is_at_once) undo(run);
      }
      UndoContext context = undo_search_roots({}, {});
      if (is_at_once) EXPECT_EQ(restore_everything_sweep(*db, {}, context).files_restored, 2);
      std::vector<std::string> now;
      for (const std::string& each : files())
        now.push_back(each.substr(0, 1) + ": " + read(each.substr(0, each.find(':'))));
      EXPECT_THAT(now, ElementsAreArray(then));
    }
  }
}

// Plans move whole folders.
TEST_F(CopiedFilesTest, AMovedFolderIsKnownByWhatItHolds) {
  const auto replace = [&](const fs::path& each) {
    copy_by_hand(each, "new");
    fs::rename(folder / "new", folder / each);
  };
  const std::vector<std::string> before = {"Old/a: a", "Old/in/b: b", "Taxes/c: c"};
  const struct {
    const char* what;
    std::function<void()> person;
    std::vector<std::string> then;
  } cases[] = {
      {"at its place", [&] { replace("Taxes/Old"); }, before},
      {"with more in it",
       [&] {
         put("Taxes/Old/d", "d");
         replace("Taxes/Old");
       },
       {"Old/a: a", "Old/d: d", "Old/in/b: b", "Taxes/c: c"}},
      {"elsewhere",
       [&] { copy_by_hand("Taxes/Old", "Later/Old"); },
       {"Later/Old/a: a", "Later/Old/in/b: b", "Taxes/c: c"}},
      {"with the folder around it", [&] { replace("Taxes"); }, before},
      {"with that one, by another name",
       [&] { copy_by_hand("Taxes", "Money"); },
       {"Money/Old/a: a", "Money/Old/in/b: b", "Money/c: c"}},
      {"no copy, but a new folder with files of the same names",
       [&] {
         fs::remove_all(folder / "Taxes/Old");
         put("Taxes/Old/a", "A");
         put("Taxes/Old/in/b", "B");
       },
       {"Taxes/Old/a: A", "Taxes/Old/in/b: B", "Taxes/c: c"}},
      {"no copy, but an equal folder that was there before",
       [&] { fs::remove_all(folder / "Taxes/Old"); },
       {"Taxes/c: c"}},
  };
  for (const auto& [what, person, then] : cases) {
    SCOPED_TRACE(what);
    begin_anew();
    const bool has_equal = then.size() == 1;
    for (const char* file : {"a", "in/b"}) {
      put("Old/" + std::string(file), fs::path(file).filename().native());
      if (has_equal) put("Taxes/Equal/" + std::string(file), fs::path(file).filename().native());
    }
    put("Taxes/c", "c");
    let_grow_older(folder / "Taxes/c");
    const std::string session = sort({{"Old", "Taxes/Old"}});
    person();
    const UndoResult result = undo(session);
    const bool is_back = then[0].starts_with("Old");
    EXPECT_EQ(result.folders_restored, is_back);
    EXPECT_EQ(result.errors.size(), !is_back);
    if (has_equal) fs::remove_all(folder / "Taxes/Equal");
    EXPECT_THAT(files(), ElementsAreArray(then));
  }
}

// It holds nothing by which it is known. What is there now may be another one, which the person has made.
TEST_F(CopiedFilesTest, AFolderThatWasEmptyIsKnownByWhatRunsHavePutThere) {
  const struct {
    const char* what;
    std::function<void()> person;
    std::vector<std::string> then;
  } cases[] = {
      {"nothing in it", [] {}, {"Old/", "Taxes/c: c", "d: d"}},
      {"what was sorted into it",
       [&] {
         sort({{"d", "Taxes/Old/d"}});
       },
       {"Old/d: d", "Taxes/c: c"}},
      {"a file of the person's own",
       [&] { put("Taxes/Old/own", "own"); },
       {"Taxes/Old/own: own", "Taxes/c: c", "d: d"}},
  };
  for (const auto& [what, person, then] : cases) {
    SCOPED_TRACE(what);
    begin_anew();
    for (const char* file : {"Taxes/c", "d"}) put(file, fs::path(file).filename().native());
    fs::create_directory(folder / "Old");
    let_grow_older(folder / "Old");
    const std::string session = sort({{"Old", "Taxes/Old"}});
    person();
    copy_by_hand("Taxes/Old", "new");
    fs::remove_all(folder / "Taxes/Old");
    fs::rename(folder / "new", folder / "Taxes/Old");
    EXPECT_EQ(undo(session).errors.size(), then[0].starts_with("Taxes"));
    EXPECT_THAT(tree(), ElementsAreArray(then));
  }
}

// With all homes and all sorted places. What was never sorted stays with the rest.
TEST_F(CopiedFilesTest, ARestoredBackupIsPutInOrderAsTheFolderItself) {
  enum class Way { kNewestFirst, kOldestFirst, kAtOnce };
  for (const Way way : {Way::kNewestFirst, Way::kOldestFirst, Way::kAtOnce}) {
    SCOPED_TRACE(static_cast<int>(way));
    begin_anew();
    for (const char* file : {"one/a", "one/deep/c", "one/b", "two/d", "e", "stays"}) put(file, file);
    let_grow_older(folder / "stays");
    const std::vector<std::string> before = tree();
    std::vector<std::string> runs = {sort({{"one/a", "Docs/a"}, {"e", "Docs/e"}})};
    LedgerRun merge(*db, {.id = "merge", .folder = folder, .prompt = {}});
    merge.move({.from = folder / "two/d", .to = folder / "one/d"});
    merge.remove_left_folders({folder / "two"});
    runs.push_back(merge.close().session_id);
    runs.push_back(sort({{"one", "Docs/one"}}));

    copy_by_hand("../folder", "../new");
    fs::rename(sandbox_ / "new", folder);
    if (way == Way::kNewestFirst) std::ranges::reverse(runs);
    for (const std::string& run : runs) {
      if (way == Way::kAtOnce || get_session_status(*db, run) == "undone") continue;
      UndoContext context = undo_search_roots({}, {});
      for (const PreflightEntry& entry : preflight_undo_session(*db, run, context).operations)
        EXPECT_NE(entry.status, PreflightStatus::kMissing) << entry.file_name;
      EXPECT_THAT(texts(undo(run).errors), ElementsAre());
    }
    if (way == Way::kAtOnce) {
      UndoContext check = undo_search_roots({}, {}), context = undo_search_roots({}, {});
      const RestorePreview preview = preview_restore_everything_scan(*db, {}, check);
      EXPECT_EQ(preview.files_ready, preview.files);
      EXPECT_EQ(restore_everything_sweep(*db, {}, context).files_restored, preview.files);
    }
    EXPECT_EQ(tree(), before);
  }
}

// SEED=7 RUNS=1 repeats one.
TEST_F(CopiedFilesTest, WhateverAPersonCopiesComesHome) {
  for (const int seed : seeds(30)) {
    SCOPED_TRACE(fmt::format("SEED={} RUNS=1", seed));
    std::mt19937 random(static_cast<unsigned>(seed));
    const auto any = [&](unsigned count) { return random() % count; };
    begin_anew();
    db = Database::open(sandbox_ / fmt::format("{}.db", seed), {});
    std::map<std::string, std::string> sorted;  // Where each file is by now, and its home.
    std::map<std::string, std::string> then;    // What each place holds after the undo.
    Moves moves, aside, later;
    for (const char* home : {"A/a", "A/b", "B/a", "B/b", "C/a", "C/c", "D/deep/a", "D/a"}) {
      put(home, then[home] = any(3) ? "same" : "else");
      const std::string name = fs::path(home).filename();
      std::string to = fmt::format("Sorted {}/{}", any(3), name);
      const unsigned fate = any(5);
      if (fate == 0) continue;  // Nothing moves it.
      if (fate == 1) to = fmt::format("_Duplicates/{}", home);
      while (!sorted.emplace(to, home).second) to += " (2)";
      (fate == 1 ? aside : moves).emplace_back(home, to);
      if (fate == 2) later.emplace_back(to, "Later/" + std::string(home));
    }
    let_grow_older(folder / "D/a");
    std::vector<std::string> runs;
    if (!moves.empty()) runs.push_back(sort(moves));
    if (!aside.empty()) runs.push_back(sort(aside, "duplicate_move"));
    if (!later.empty()) runs.push_back(sort(later));
    for (const auto& [from, to] : later) {
      sorted[to] = sorted.at(from);
      sorted.erase(from);
    }

    std::string story;
    for (const char* each : {"Sorted 0", "Sorted 1", "Sorted 2", "Later", "_Duplicates"}) {
      const std::string top = each;
      if (!fs::exists(folder / top) || fs::is_empty(folder / top)) continue;
      const unsigned act = any(7);
      const char* kActs[] = {"stays",      "is copied",     "is copied elsewhere", "is made anew",
                             "is renamed", "is saved anew", "has a backup"};
      story += fmt::format("{} {}\n", top, kActs[act]);
      if (act == 1) copy_by_hand(top, top + " copy");
      if (act == 2) copy_by_hand(top, "Desk/" + top);
      if (act == 3) {
        copy_by_hand(top, "new");
        fs::rename(folder / "new", folder / top);
      }
      if (act == 4) move_by_hand(top, top + " renamed");
      for (const auto& [place, home] : sorted) {
        if (!place.starts_with(top + "/")) continue;
        if (act == 5) {
          put("saving", then[home] = any(2) ? "edited" : then[home]);
          fs::rename(folder / "saving", folder / place);
        }
        if (act == 6) put("Backup/" + place, then["Backup/" + place] = then[home]);
      }
    }
    std::ranges::shuffle(runs, random);
    std::string told;
    for (const std::string& run : runs) {  // An older one takes the later moves of its files back, too.
      if (get_session_status(db, run) == "undone") continue;
      for (const std::string& error : texts(undo(run).errors)) told += error + "\n";
    }
    story += testing::PrintToString(moves) + testing::PrintToString(aside) + testing::PrintToString(later) +
             "\n" + told + testing::PrintToString(files());
    std::multiset<std::string> contents, contents_now;
    for (const auto& [_, content] : then) contents.insert(content);
    for (const std::string& file : files()) contents_now.insert(file.substr(file.find(": ") + 2));
    EXPECT_EQ(contents_now, contents) << story;
    for (const auto& [place, home] : sorted) {  // Only of a copied folder something may stay.
      if (read(home) != then.at(home)) EXPECT_THAT(told, HasSubstr(place)) << story;
      then.erase(home);
    }
    for (const auto& [place, content] : then) EXPECT_EQ(read(place), content) << story;
  }
}

}  // namespace
}  // namespace quorva
