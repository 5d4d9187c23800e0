/*
 * Applies sorting plans to a real folder on disk and compares the whole tree afterwards, mostly as
 * "path: content" lines. Most files are filled with their own first path or name, so a line such
 * as "New/a: Old/2023/a" shows both where a file lies and where it came from. The usual course is
 * put(), apply(), a look at tree() and the result's counts, then undo() and a comparison with the
 * tree from before. The folder, the database and the sandbox belong to the fixture, so tests that
 * loop clean up between rounds. The tests about stops, failures and sudden deaths strike at step
 * 1, 2, 3 and so on, until a run gets through untouched.
 */
#include "sort/apply/apply_sort.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cstdlib>
#include <map>
#include <random>

#include "db/ledger/session_history.h"
#include "db/settings.h"
#include "documents/facts/file_metadata.h"
#include "files/backup/backups.h"
#include "history/undo/file_revert.h"
#include "os/file_facts.h"
#include "sort/apply/apply_error.h"
#include "sort/apply/apply_renames.h"
#include "sort/apply/final_names.h"
#include "tests/disk_trouble.h"
#include "tests/history/undo_test_base.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using testing::AnyOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

class ApplySortTest : public UndoTestBase {
 protected:
  // Leaves source_path and file_stamp unset; tests that need an exact source or a check for
  // changes add them to the row. A missing rename and an empty one are different values here, and
  // WhatARowMayNotDo covers both.
  static SortingPlan row(std::string file, std::string target, std::optional<std::string> rename = {}) {
    return {.file = std::move(file), .target_folder = std::move(target), .rename = std::move(rename)};
  }
  // Sends no prompt, so nothing limits the top-level folders by name. Tests that need a prompt,
  // watchers, emptied folders or a backup mode call run_apply_sort themselves.
  SortApplyResult apply(std::vector<SortingPlan> plan, const quorva::Run& run = {},
                        std::optional<std::string> session = {}) {
    return run_apply_sort(
        *db, {.plan = std::move(plan), .folder = folder, .prompt = {}, .session_id = session}, run);
  }
  // Why nothing was moved: "internal: ..."
  std::string refusal(SortRequest request) {
    // Returns "" when the plan was accepted after all, which makes the callers' HasSubstr checks
    // fail. An exception of another type passes through and fails the test.
    try {
      run_apply_sort(*db, std::move(request), {});
    } catch (const RecordError& error) {
      const json::Value record = json::parse(error.json);
      return *record.find("kind")->get<std::string>() + ": " + *record.find("message")->get<std::string>();
    }
    return "";
  }

  size_t backups() { return list_backups().backups.size(); }
};

// Covers the plain case from end to end: a rename that keeps the extension, a taken name, a file
// found in a subfolder by its bare name, then history and undo.
TEST_F(ApplySortTest, FilesGoWhereThePlanSaysAndComeBack) {
  for (const char* file : {"a.txt", "b.txt", "in/c.txt", "Work/b.txt"}) put(file, file);
  // A mode without write permission, so that the check after the undo shows that permissions
  // survive the way there and back.
  fs::permissions(folder / "a.txt", fs::perms(0440));
  const std::vector<std::string> before = tree();
  const auto facts = *file_facts(folder / "a.txt");

  const SortApplyResult result =
      apply({row("a.txt", "Work/2024", "Letter"), row("b.txt", "Work"), row("c.txt", "Work/2024")});
  // Work/b.txt was there first and keeps its name, so the newcomer becomes "b (1).txt". A folder
  // without files shows up as a line ending in a slash, like "in/".
  EXPECT_THAT(tree(), ElementsAre("Work/2024/Letter.txt: a.txt", "Work/2024/c.txt: in/c.txt",
                                  "Work/b (1).txt: b.txt", "Work/b.txt: Work/b.txt", "in/"));
  EXPECT_EQ(result.status_message.text, "Sort complete: 3 files moved, 0 skipped, 1 new folder created");
  EXPECT_EQ(json::to_json_string(json::phrase_value(result.status_message)),
            R"({"code":"sort.complete","facts":{"count":3,"folders":1,"skipped":0}})");
  // Work existed before the sort, so Work/2024 alone counts as new.
  EXPECT_THAT(result.new_folders, ElementsAre("Work/2024"));
  EXPECT_TRUE(result.backup_created);
  EXPECT_EQ(backups(), 1);
  EXPECT_EQ(list_sort_history(db, {}).at(0).session.id, result.session_id);

  EXPECT_EQ(undo(*result.session_id).files_restored, 3);
  EXPECT_EQ(tree(), before);
  EXPECT_EQ(file_facts(folder / "a.txt")->modified, facts.modified);
  EXPECT_EQ(fs::status(folder / "a.txt").permissions(), fs::perms(0440));
}

TEST_F(ApplySortTest, WhatARowMayNotDo) {
  // Each case gives one row, one line that the tree must contain afterwards, and the expected
  // number of failures. "a: a" means that the file stayed. In a new name such as "C:\x/../b" only
  // the last part counts, and an empty new name means the old one.
  const struct {
    SortingPlan row;
    const char* lies_then;
    // A row that moves nothing normally counts as skipped. The exception is the target behind
    // "door", a link that leads out of the sorted folder: that row counts as failed.
    uint32_t failed = 0;
  } cases[] = {
      {row("a", "New"), "New/a: a"},
      {row("a", "folder/New"), "New/a: a"},  // Says again where the sorted folder lies.
      {row("a", "C:\\New"), "New/a: a"},
      {row("a", "New", "C:\\x/../b"), "New/b: a"},
      {row("a", "New", ""), "New/a: a"},
      {row("gone", "New"), "a: a"},
      {row("twin", "New"), "a: a"},
      {row("../outside", "New"), "a: a"},
      {row("link", "New"), "a: a"},
      {row("a", "folder"), "a: a"},  // There already.
      {row("a", "New", ".."), "a: a"},
      {row("_Duplicates/copy", "New"), "a: a"},
      {row("a", "New/_duplicates"), "a: a"},
      {row("a", "Quorva Uploaded/2027-01-01"), "a: a"},
      {row("a", "copies"), "a: a"},
      {row("a", "door/New"), "a: a", 1},
  };
  for (const auto& [row, lies_then, failed] : cases) {
    SCOPED_TRACE(row.file + " -> " + row.target_folder + " " + row.rename.value_or(""));
    fs::remove_all(folder);
    // All files hold "a", so here the path alone tells them apart. "twin" lies in two folders,
    // which makes its bare name ambiguous, and "../outside" lies next to the sorted folder.
    for (const char* file : {"a", "1/twin", "2/twin", "_Duplicates/copy", "../outside"}) put(file, "a");
    fs::create_symlink("a", folder / "link");
    fs::create_directory_symlink("_Duplicates", folder / "copies");
    fs::create_directory_symlink(sandbox_.path(), folder / "door");
    // Compares as string_view because == on two const char* would compare addresses, not text.
    const bool moves = std::string_view(lies_then) != "a: a";

    const SortApplyResult result = apply({row});
    EXPECT_THAT(tree(), testing::Contains(lies_then));
    EXPECT_EQ(result.moved_files, moves ? 1 : 0);
    EXPECT_EQ(result.failed_files, failed);
    EXPECT_EQ(result.skipped_files, moves || failed ? 0 : 1);
    EXPECT_EQ(result.skipped.size(), result.skipped_files);
    EXPECT_EQ(result.session_id.has_value(), moves);
    // A row that is turned down must not leave its target folder behind either, as
    // "New/_duplicates" would if the folder were made before the check.
    EXPECT_EQ(fs::exists(folder / "New"), moves);
  }
}

// A file that stays in its folder may be renamed even if the prompt doesn't list that folder:
// neither the top, "Old" nor "folder" is among "Work" and "Home".
TEST_F(ApplySortTest, AFileMayGetANewNameWhereItLies) {
  const char* const files[] = {"a.txt", "Old/b.txt",
                               "folder/c.txt"};  // The last has the sorted folder's name.
  std::vector<SortingPlan> plan;
  for (const char* file : files) {
    put(file, file);
    // parent_path() of "a.txt" is empty, which stands for the top of the sorted folder. For
    // "folder/c.txt" the target is "folder", which could also be read as the sorted folder itself;
    // source_path settles which file is meant.
    plan.push_back(row(file, fs::path(file).parent_path(), "New"));
    plan.back().source_path = folder / file;
  }
  const std::string prompt = "Top-level folders:\n- Work\n- Home";
  const SortApplyResult result = run_apply_sort(*db, {.plan = plan, .folder = folder, .prompt = prompt}, {});
  EXPECT_EQ(result.moved_files, 3);
  EXPECT_EQ(result.renamed_files, 3);
  EXPECT_TRUE(list_sort_history(db, {}).at(0).only_renamed);
  EXPECT_THAT(tree(),
              ElementsAre("New.txt: a.txt", "Old/New.txt: Old/b.txt", "folder/New.txt: folder/c.txt"));
  // The row's target is still the top, but its source now lies in Old. That makes it a move
  // instead of a mere rename, so the prompt's list of folders applies and the whole plan is
  // refused.
  plan[0].source_path = folder / "Old/a.txt";
  EXPECT_THAT(refusal({.plan = plan, .folder = folder, .prompt = prompt}),
              HasSubstr("A destination does not match"));
}

// Few names and many files, so that most are taken: by files that stay, that go, and that come.
TEST_F(ApplySortTest, FilesGetTheNamesThatWereForetold) {
  // Setting SEED runs that one seed alone, to repeat a failure whose trace names it. Without it,
  // seeds 1 to 60 run.
  const char* const env = std::getenv("SEED");
  const unsigned first = env ? std::stoul(env) : 1, last = env ? first : 60;
  for (unsigned seed = first; seed <= last; ++seed) {
    SCOPED_TRACE("SEED=" + std::to_string(seed));
    std::mt19937 random(seed);
    const auto one_of = [&](const std::vector<std::string>& texts) { return texts[random() % texts.size()]; };
    const std::vector<std::string> folders{"", "A", "A/B", "C"};
    const std::vector<std::string> names{"a.txt", "a (1).txt", "a (2).txt", "b", "A.TXT", "Q1- x.txt"};
    fs::remove_all(folder);
    fs::create_directories(folder);
    std::vector<SortingPlan> plan;
    for (const std::string& place : folders) {
      for (const std::string& name : names) {
        // About a third of the possible files don't exist, and about a quarter of the rest get no
        // row. Those without a row stay where they are and keep their names taken.
        if (random() % 3 == 0) continue;
        const fs::path file = folder / place / name;
        put(short_path(file), file.native());  // Each holds its first path.
        if (random() % 4 == 0) continue;
        plan.push_back(row(name, random() % 3 == 0 ? place : one_of({"A", "A/B", "C"})));
        plan.back().source_path = file;
        if (random() % 3 == 0) plan.back().rename = one_of({"a", "b.txt", "Q1: x", "new.txt"});
      }
    }
    std::ranges::shuffle(plan, random);
    std::map<std::string, std::string> foretold;
    // Starts from the present name, so a file that final_names() leaves out is expected to keep
    // it. Full source paths are the keys because the same name occurs in several folders.
    for (const SortingPlan& row : plan) foretold[*row.source_path] = fs::path(*row.source_path).filename();
    // Must run before apply(): the forecast is made from the folder as it is while the files still
    // lie in their old places.
    for (const FinalName& file : final_names(plan, folder, {})) foretold[file.file] = file.name;
    apply(plan);
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(folder)) {
      if (!entry.is_regular_file()) continue;
      // The content is the file's first path and so leads back to its forecast, wherever the file
      // lies now. Files without a row aren't in the map and aren't checked.
      const auto name = foretold.find(read(short_path(entry.path())));
      if (name != foretold.end()) EXPECT_EQ(entry.path().filename(), name->second) << name->first;
    }
  }
}

// A name is free once its file gets another one, whatever the order of the rows.
TEST_F(ApplySortTest, FilesMayTakeEachOthersNames) {
  const char* const env = std::getenv("SEED");
  const unsigned first = env ? std::stoul(env) : 1, last = env ? first : 40;
  for (unsigned seed = first; seed <= last; ++seed) {
    SCOPED_TRACE("SEED=" + std::to_string(seed));
    std::mt19937 random(seed);
    fs::remove_all(folder);
    std::vector<std::string> files;
    // n is drawn once, from 2 to 8. The running number keeps the names apart, whichever of the two
    // folders a file falls into: "page 0", "A/page 1", "page 2".
    for (unsigned n = 2 + random() % 7; files.size() < n;) {
      files.push_back((random() % 4 == 0 ? "A/page " : "page ") + std::to_string(files.size()));
      put(files.back(), files.back());
    }
    const std::vector<std::string> before = tree();
    std::vector<std::string> places = files;
    // Without this line the places are a pure permutation, so the moves form closed circles. With
    // it one old place goes to nobody and "new" is taken instead, which gives a chain with a free
    // end.
    if (random() % 2) places.front() = "new";
    std::ranges::shuffle(places, random);
    std::vector<SortingPlan> plan;
    std::vector<std::string> then;
    for (size_t i = 0; i < files.size(); ++i) {
      const fs::path place = places[i];
      plan.push_back(row(files[i], place.parent_path(), place.filename()));
      then.push_back(places[i] + ": " + files[i]);
    }
    // Shuffled after the expectations were written down, so the outcome must not depend on the
    // order of the rows.
    std::ranges::shuffle(plan, random);
    const SortApplyResult result = apply(plan);
    // A superset, because the tree may also show the folder "A/" once its files have left it.
    EXPECT_THAT(tree(), testing::IsSupersetOf(then));
    // The shuffle can give all files their own places back. Then nothing moves and there is no
    // session to undo.
    if (!result.session_id) continue;
    EXPECT_EQ(list_sort_history(db, {}).at(0).session.file_count, result.moved_files);
    undo(*result.session_id);
    EXPECT_EQ(tree(), before);
  }
}

// The .xmp files must follow their photos whether or not the plan has rows for them. With rows of
// their own, placed first and in reverse order, the outcome must be the same and no edit may be
// moved twice.
TEST_F(ApplySortTest, PhotosTakeTheirEditsAlongWhenTheySwapTheirNames) {
  for (const bool lists_edits : {false, true}) {
    SCOPED_TRACE(lists_edits);
    std::vector<SortingPlan> plan{row("1.jpg", "", "2"), row("2.jpg", "", "1")};
    if (lists_edits) plan.insert(plan.begin(), {row("2.xmp", "", "1"), row("1.xmp", "", "2")});
    for (const char* file : {"1.jpg", "1.xmp", "2.jpg", "2.xmp"}) put(file, file);
    const std::vector<std::string> before = tree();
    const SortApplyResult result = apply(plan);
    EXPECT_THAT(tree(), ElementsAre("1.jpg: 2.jpg", "1.xmp: 2.xmp", "2.jpg: 1.jpg", "2.xmp: 1.xmp"));
    undo(*result.session_id);
    EXPECT_EQ(tree(), before);
  }
}

TEST_F(ApplySortTest, ANameGetsANumberWhenItsFileKeepsItAfterAll) {
  // With "a" the two rows are a swap, with "c" a chain. In both, the first row counts on "b"
  // becoming free, and in both that file stays.
  for (const char* wish : {"a", "c"}) {
    SCOPED_TRACE(wish);
    for (const char* file : {"a", "b"}) put(file, file);
    std::vector<SortingPlan> plan{row("a", "", "b"), row("b", "", wish)};
    // The stamp speaks of 5 bytes while the file holds one, so "b" counts as changed and keeps its
    // name. "a" must then make do with "b (1)" and not overwrite it.
    plan.back().file_stamp = {5, "1"};  // It has changed.
    const SortApplyResult result = apply(plan);
    EXPECT_THAT(tree(), ElementsAre("b (1): a", "b: b"));
    EXPECT_EQ(result.moved_files, 1);
    EXPECT_THAT(texts(result.not_moved), ElementsAre(HasSubstr("\"b\": it was changed")));
    undo(*result.session_id);
  }
}

// Nor when a person has chosen the names.
TEST_F(ApplySortTest, WhateverStepASwapDiesAtNoFileKeepsANameInBetween) {
  // A swap, then a circle of three together with a plain rename. In a circle every wanted name is
  // still taken at the start, so some file has to step aside for a while.
  const std::vector<SortingPlan> plans[] = {
      {row("a", "", "b"), row("b", "", "a")},
      {row("a", "", "b"), row("b", "", "c"), row("c", "", "a"), row("d", "", "e")},
  };
  // The way for names chosen by a person; it goes through run_apply_renames and not the sort. It
  // reads row.rename unchecked, so each row in these plans must have one.
  const auto rename = [&](const std::vector<SortingPlan>& plan) {
    std::vector<RenameRequest> requests;
    for (const SortingPlan& row : plan) requests.push_back({folder / row.file, *row.rename});
    run_apply_renames(*db, {}, folder, requests, {}, {});
  };
  for (const auto& plan : plans) {
    for (const bool is_chosen : {false, true}) {
      // Has no upper bound: the loop ends with the first run that outlives its step.
      for (int step = 1;; ++step) {
        SCOPED_TRACE(testing::Message() << plan.size() << " files, " << is_chosen << ", step " << step);
        fs::remove_all(folder);
        for (const SortingPlan& row : plan) put(row.file, row.file);
        const std::vector<std::string> before = tree();
        const bool died = dies_at(step, {}, [&] {
          // The run opens the database anew before it works with it, and start_again() follows
          // before anything is examined.
          db = Database::open(sandbox_ / "quorva.db", {});
          is_chosen ? rename(plan) : void(apply(plan));
        });
        start_again();
        // Neither a name from in between nor a numbered one like "a (1)" may be left. Both plans
        // can be carried out without numbers, so a bracket in the tree would be a leftover.
        EXPECT_THAT(tree(), testing::Each(testing::Not(HasSubstr("("))));
        // Either an undoable session remains and its undo restores the tree, or there is none and
        // the tree must already be as before.
        if (const auto entry = list_undoable_sessions(db)) undo(entry->id);
        EXPECT_EQ(tree(), before);
        // Otherwise the next round's list_undoable_sessions() could find this round's session and
        // undo that one.
        Connection(db).batch("DELETE FROM sort_sessions");
        if (died) continue;
        // Proves that steps 1 to 5 did strike. Without it the test would pass even if dies_at()
        // had stopped interrupting anything.
        EXPECT_GT(step, 5);
        break;
      }
    }
  }
}

TEST_F(ApplySortTest, AFileMayLeaveItsFolderForTheTop) {
  put("Mains/a", "a");
  SortingPlan plan = row("a", "");
  plan.source_path = folder / "Mains/a";
  EXPECT_EQ(apply({plan}).moved_files, 1);
  // "Mains/" stays though it is empty now, because the request named no emptied folders.
  EXPECT_THAT(tree(), ElementsAre("Mains/", "a: a"));
}

TEST_F(ApplySortTest, AFolderFromAMacGetsNoTwin) {
  // "A" followed by U+0308 is the decomposed form of "Ä". The rows spell the same folders with
  // single characters, and the files must land in the existing folders, not in lookalikes beside
  // them. The new folder keeps the spelling of its row.
  const std::string decomposed = "A\u0308rzte/Vertra\u0308ge";
  for (const std::string& file : {std::string("a"), std::string("b"), decomposed + "/c"}) put(file, "x");
  EXPECT_EQ(apply({row("a", "Ärzte/Verträge"), row("b", "Ärzte/Neu für 2025")}).moved_files, 2);
  EXPECT_THAT(tree(),
              ElementsAre("A\u0308rzte/Neu für 2025/b: x", decomposed + "/a: x", decomposed + "/c: x"));
}

// Only folders that the request lists may go, and of those only the ones that are empty, unwatched
// and inside the sorted folder.
TEST_F(ApplySortTest, EmptiedFoldersGoWithTheSortAndComeBackWithIt) {
  for (const char* file : {"Old/2023/a", "Old/b", "Full/c", "Full/d", "Watched/e", "Asked/not/f"})
    put(file, file);
  const std::vector<std::string> before = tree();
  std::vector<SortingPlan> plan;
  for (const char* file : {"Old/2023/a", "Old/b", "Full/c", "Watched/e", "Asked/not/f"}) {
    plan.push_back(row(fs::path(file).filename(), "New"));
    plan.back().source_path = folder / file;
  }
  // Made empty on purpose: nothing but its place outside the sorted folder keeps it from being
  // removed.
  fs::create_directory(sandbox_ / "outside");
  const SortApplyResult result =
      run_apply_sort(*db,
                     {.plan = plan,
                      .folder = folder,
                      .emptied_folders = {"Old", "Old/2023", "Full", "Watched", "../outside", "New", ""},
                      .watchers = {{folder / "Watched", "Inbox", true}}},
                     {});
  // Old/2023 and Old. Full still holds "d", Watched has a watcher, New has just been filled, and
  // "" is the sorted folder itself. Asked/not was emptied as well but isn't in the list, so it
  // stays.
  EXPECT_EQ(result.folders_removed, 2);
  EXPECT_TRUE(fs::exists(sandbox_ / "outside"));
  EXPECT_THAT(tree(), ElementsAre("Asked/not/", "Full/d: Full/d", "New/a: Old/2023/a", "New/b: Old/b",
                                  "New/c: Full/c", "New/e: Watched/e", "New/f: Asked/not/f", "Watched/"));
  undo(result.session_id.value());
  EXPECT_EQ(tree(), before);
}

TEST_F(ApplySortTest, AFolderThatAMergeHadMadeGoesWhenTheSortHasEmptiedIt) {
  for (const char* file : {"Tax old/2022/a", "Tax/b"}) put(file, file);
  const std::vector<std::string> before = tree();
  const std::string session = sort({{"Tax old/2022/a", "Tax/2022/a"}}, "consolidate");
  std::vector<SortingPlan> plan{row("a", "New"), row("b", "New")};
  // Names the place from before the merge. Because the request continues that session, the sort
  // finds the file at Tax/2022/a, where the merge has put it.
  plan[0].source_path = folder / "Tax old/2022/a";
  plan[1].source_path = folder / "Tax/b";
  const SortApplyResult result = run_apply_sort(
      *db, {.plan = plan, .folder = folder, .session_id = session, .emptied_folders = {"Tax"}}, {});
  // Counts Tax alone, although Tax/2022, which the merge had made inside it, disappears too.
  EXPECT_EQ(result.folders_removed, 1);
  EXPECT_THAT(tree(), ElementsAre("New/a: Tax old/2022/a", "New/b: Tax/b", "Tax old/2022/"));
  // Its file's own undo makes it again.
  EXPECT_TRUE(execute_file_revert(*db, folder / "New/a", folder / "Tax/2022/a", {}, true).success);
  const std::string last = sort({{"Tax/2022/a", "a"}});
  // The later sort is undone first, so that the file lies at Tax/2022/a again when the undo of the
  // first session needs it.
  undo(last);
  undo(session);
  EXPECT_EQ(tree(), before);
}

TEST_F(ApplySortTest, EachRowMeansTheFileThatLayThereBefore) {
  for (const char* file : {"a", "b"}) put(file, file);
  // The second row puts "b" at the top under the name "a". The third row still means the old "a",
  // which the first row has already claimed, so it counts for nothing and there is no folder "y".
  apply({row("a", "x"), row("b", "folder", "a"), row("a", "y")});
  EXPECT_THAT(tree(), ElementsAre("a: b", "x/a: a"));
}

// Somebody has saved it, or put another one there, while the plan was looked at.
TEST_F(ApplySortTest, AFileThatIsNoLongerTheOneThatWasPlannedStays) {
  for (const char* file : {"edited", "replaced", "as before", "sub/touched", "gone", "unknown"})
    put(file, file);
  std::vector<SortingPlan> plan;
  for (const char* file : {"edited", "replaced", "as before", "sub/touched", "gone"}) {
    // Size and time are recorded before the files are touched below, just as a plan would have
    // seen them.
    const FileMetadata seen = file_info_from_outside(folder / file, file_details(folder / file).value());
    plan.push_back(row(file, "New"));
    plan.back().file_stamp = {seen.size, seen.modified_at};
  }
  // Has no stamp, so there is nothing to compare and the file moves.
  plan.push_back(row("unknown", "New"));
  plan.push_back(row("as before", "edited"));  // Its second row counts for nothing.
  // Far enough ahead that the time differs even where the disk keeps coarse timestamps.
  const auto later = fs::file_time_type::clock::now() + std::chrono::seconds(5);
  put("edited", "longer than before");
  // "REPLACED" is as long as "replaced", so the size can't give the exchange away and the time has
  // to. "sub/touched" keeps even its content, while "edited" differs in size.
  put("new", "REPLACED");
  fs::last_write_time(folder / "new", later);
  fs::rename(folder / "new", folder / "replaced");
  fs::last_write_time(folder / "sub/touched", later);
  fs::remove(folder / "gone");

  const SortApplyResult result = apply(plan);
  EXPECT_THAT(tree(),
              ElementsAre("New/as before: as before", "New/unknown: unknown", "edited: longer than before",
                          "replaced: REPLACED", "sub/touched: sub/touched"));
  EXPECT_THAT(texts(result.not_moved),
              ElementsAre("\"edited\": it was changed or replaced after the plan was made",
                          "\"replaced\": it was changed or replaced after the plan was made",
                          "\"touched\": it was changed or replaced after the plan was made"));
  // The three changed files are failures. The vanished file and the surplus row are merely
  // skipped, which gives the skipped count of 2 in the message below. Its cause is the first
  // failure, "edited".
  EXPECT_EQ(result.failed_files, 3);
  EXPECT_THAT(texts(result.skipped), ElementsAre("\"gone\": it is no longer there",
                                                 "\"as before\": the plan doesn't say clearly what shall "
                                                 "become of it"));
  EXPECT_EQ(json::to_json_string(json::phrase_value(result.status_message)),
            R"({"code":"sort.with_failures","facts":{"cause":{"code":"sort.file_changed","facts":)"
            R"({"file":"edited"}},"count":3,"folders":1,"moved":2,"skipped":2}})");
}

// A film, its subtitles, and others that only look like them.
TEST_F(ApplySortTest, FilesThatBelongTogetherStayTogether) {
  const std::vector<std::string> files{"film.en.srt", "film.mkv",  "other.mkv",
                                       "other.srt",   "photo.jpg", "photo.xmp"};
  // Writes all the files afresh and stamps them as they are now, so a second call yields a plan
  // that fits again after the changes below.
  const auto plan_all = [&] {
    std::vector<SortingPlan> plan;
    for (const std::string& file : files) {
      put(file, file);
      const FileMetadata seen = file_info_from_outside(folder / file, file_details(folder / file).value());
      plan.push_back(row(file, file == "photo.xmp" ? "Data" : "New"));
      plan.back().file_stamp = {seen.size, seen.modified_at};
    }
    return plan;
  };
  std::vector<SortingPlan> plan = plan_all();
  // One file of each pair changes: the film, then a subtitle, then a photo. Whichever partner it
  // is, the other one must stay as well.
  put("film.mkv", "in better quality");
  put("other.srt", "without mistakes");
  put("photo.jpg", "without red eyes");
  EXPECT_THAT(
      texts(apply(plan).not_moved),
      ElementsAre("\"film.mkv\": it was changed or replaced after the plan was made",
                  "\"film.en.srt\": it stays with \"film.mkv\"", "\"other.mkv\": it stays with \"other.srt\"",
                  "\"other.srt\": it was changed or replaced after the plan was made",
                  "\"photo.jpg\": it was changed or replaced after the plan was made",
                  "\"photo.xmp\": it stays with \"photo.jpg\""));

  plan = plan_all();
  {
    // The lock lasts until the end of this block. Without a backup the film stays, and its
    // subtitles with it, while the other pairs are sorted.
    DiskTrouble disk({.locked = "film.mkv"});
    EXPECT_THAT(texts(apply(plan).not_moved),
                ElementsAre("\"film.mkv\": no backup could be made of it (Permission denied)",
                            "\"film.en.srt\": it stays with \"film.mkv\""));
  }
  // The same plan once more, now without the lock. Rows whose files already left in the run before
  // must not count as failures.
  EXPECT_EQ(apply(plan).failed_files, 0);
  EXPECT_THAT(tree(), testing::IsSupersetOf({"New/film.en.srt: film.en.srt", "New/film.mkv: film.mkv",
                                             "New/photo.jpg: photo.jpg", "New/photo.xmp: photo.xmp"}))
      << "Though the plan had parted the photo from its edits.";
}

TEST_F(ApplySortTest, AChangedFileThatLiesWhereAFolderIsNeededStays) {
  for (const char* file : {"a", "taxes"}) put(file, file);
  std::vector<SortingPlan> plan{row("a", "taxes"), row("taxes", "taxes")};
  // The file holds "taxes", which is 5 bytes, so the size fits and the time alone marks it as
  // changed. It therefore keeps the name that "a" needs for its folder, and both rows fail.
  plan.back().file_stamp = {5, "1"};
  EXPECT_EQ(apply(plan).failed_files, 2);
  EXPECT_THAT(tree(), ElementsAre("a: a", "taxes: taxes"));
}

TEST_F(ApplySortTest, AFileThatNobodyCanReadStaysAndTheOthersAreSorted) {
  for (const char* file : {"a", "locked", "b"}) put(file, file);
  const std::vector<SortingPlan> plan{row("a", "New"), row("locked", "New"), row("b", "New")};
  SortApplyResult result;
  {
    DiskTrouble disk({.locked = "locked"});
    result = apply(plan);
  }
  EXPECT_THAT(tree(), ElementsAre("New/a: a", "New/b: b", "locked: locked"));
  EXPECT_THAT(texts(result.not_moved),
              ElementsAre("\"locked\": no backup could be made of it (Permission denied)"));
  // One unreadable file doesn't spoil the backup: it is made for the others, and they are sorted.
  EXPECT_TRUE(result.backup_created);
  EXPECT_EQ(backups(), 1);
}

TEST_F(ApplySortTest, AFileThatLiesWhereAFolderIsNeededMovesFirst) {
  // In all these cases a name has to turn from a file into a folder. "a" can't go to "taxes/a"
  // until the file "taxes" is out of the way, and in a swap or a circle no row can simply go
  // first.
  const struct {
    const char* what;
    std::vector<SortingPlan> plan;
    std::vector<std::string> then;
  } cases[] = {
      {"away",
       {row("a", "taxes"), row("taxes", "Documents")},
       {"Documents/taxes: taxes", "b: b", "taxes/a: a"}},
      {"into it", {row("a", "taxes"), row("taxes", "taxes")}, {"b: b", "taxes/a: a", "taxes/taxes: taxes"}},
      {"each into the other's place", {row("a", "b"), row("b", "a")}, {"a/b: b", "b/a: a", "taxes: taxes"}},
      {"in a circle",
       {row("a", "b"), row("b", "taxes"), row("taxes", "a")},
       {"a/taxes: taxes", "b/a: a", "taxes/b: b"}},
      {"it stays", {row("a", "taxes"), row("b", "Documents")}, {"Documents/b: b", "a: a", "taxes: taxes"}},
  };
  for (const auto& [what, plan, then] : cases) {
    SCOPED_TRACE(what);
    fs::remove_all(folder);
    for (const char* file : {"a", "b", "taxes"}) put(file, file);
    const std::vector<std::string> before = tree();
    const SortApplyResult result = apply(plan);
    EXPECT_EQ(tree(), then);
    // Each row either moves or fails here; none may be quietly skipped.
    EXPECT_EQ(result.moved_files + result.failed_files, plan.size());
    EXPECT_EQ(list_sort_history(db, {}).at(0).session.file_count, result.moved_files);
    if (result.failed_files > 0) {
      EXPECT_THAT(result.status_message.text, HasSubstr("\"a\": a file named \"taxes\" is in the way"));
    }
    undo(*result.session_id);
    EXPECT_EQ(tree(), before);
  }
}

TEST_F(ApplySortTest, ARefusedPlanChangesNothing) {
  put("a", "a");
  // A plan that would work. Each change below spoils one thing in a copy of it, so the refusal can
  // have no other cause.
  const SortRequest plan{.plan = {row("a", "New")}, .folder = folder};
  const auto with = [&](auto change) {
    SortRequest request = plan;
    change(request);
    return refusal(std::move(request));
  };
  EXPECT_THAT(with([](SortRequest& r) { r.folder = "/no/such"; }), HasSubstr("not_found: No such file"));
  EXPECT_THAT(with([](SortRequest& r) { r.folder /= "a"; }), HasSubstr("not_found: Base path is not a"));
  EXPECT_THAT(with([&](SortRequest& r) { r.folder = sandbox_.path(); }),
              HasSubstr("— it is your home folder."));
  // A target outside the folder refuses the whole plan, whereas a source outside, as in
  // WhatARowMayNotDo, costs only its own row.
  EXPECT_THAT(with([](SortRequest& r) { r.plan[0].target_folder = "../x"; }),
              HasSubstr("internal: A destination does not match"));
  EXPECT_THAT(with([](SortRequest& r) { r.session_id = "unknown"; }),
              HasSubstr("internal: Could not record this in History, so nothing was moved"));
  // Held in a variable so that the undo is still under way when apply() is called; a sort must not
  // start meanwhile.
  const auto undoing = begin_undo_run(*db, UndoKind::kSession, "", {});
  EXPECT_THROW(apply(plan.plan), Error);

  EXPECT_THAT(tree(), ElementsAre("a: a"));
  // A refusal has to come before anything is recorded or copied: no history entry and no backup
  // may be left from any of the attempts.
  EXPECT_THAT(list_sort_history(db, {}), IsEmpty());
  EXPECT_EQ(backups(), 0);
}

TEST_F(ApplySortTest, TheBackupIsMadeAsThePersonWants) {
  // Two million bytes are above the limit of 1 MB set below, so the automatic mode has a reason to
  // go without a backup.
  put("a", std::string(2'000'000, 'a'));
  write_setting(db, "backup_size_limit_mb", "1");
  const std::vector<SortingPlan> plan{row("a", "New")};
  const BackupPreflight preflight = preflight_sort_backup(*db, plan, folder);
  EXPECT_EQ(preflight.total_bytes, 2'000'000);
  EXPECT_EQ(preflight.skip_cause, BackupSkipCause::kTooLarge);

  const struct {
    BackupMode mode;
    // kForce has to come last: backups() counts all there are, and the one it makes would spoil
    // the expected 0 of the other modes.
    std::optional<BackupSkipCause> skip_cause;
  } cases[] = {{BackupMode::kAuto, BackupSkipCause::kTooLarge},
               {BackupMode::kSkip, BackupSkipCause::kByUser},
               {BackupMode::kForce, {}}};
  for (const auto& [mode, skip_cause] : cases) {
    SCOPED_TRACE(json::to_json_string(mode));
    const SortApplyResult result =
        run_apply_sort(*db, {.plan = plan, .folder = folder, .backup_mode = mode}, {});
    EXPECT_EQ(result.backup_skip_cause, skip_cause);
    EXPECT_EQ(result.backup_created, !skip_cause);
    EXPECT_EQ(backups(), skip_cause ? 0 : 1);
    // Puts the file back for the next mode, and shows that undo works without a backup too.
    undo(*result.session_id);
  }
}

TEST_F(ApplySortTest, AStopAtAnyMomentPutsEverythingBack) {
  // "c" needs a folder where the file "a" lies, so a stop can also come while that name is
  // changing from a file to a folder.
  const std::vector<SortingPlan> plan{row("a", "x/y"), row("b", "x"), row("c", "a")};
  for (bool continues : {false, true}) {
    for (int step = 1;; ++step) {
      SCOPED_TRACE(step);
      fs::remove_all(folder);
      for (const char* file : {"a", "b", "c", "d"}) put(file, file);
      std::optional<std::string> session;
      // The tree expected below has "d" and not "d2": a stop takes back the session's earlier step
      // as well.
      if (continues) session = sort({{"d", "d2"}});
      // Counted anew in each round because the history isn't cleared between rounds.
      const size_t entries = list_sort_history(db, {}).size();

      const quorva::Run run;
      DiskTrouble trouble(step, [&] { run.stop("user"); });
      const SortApplyResult result = apply(plan, run, session);
      // The step lay beyond the end of the sort, so no stop came in time and all moments have been
      // tried.
      if (!result.cancelled) break;
      EXPECT_THAT(tree(), ElementsAre("a: a", "b: b", "c: c", "d: d"));
      EXPECT_EQ(result.moved_files, 0);
      EXPECT_FALSE(result.restore_incomplete);
      EXPECT_THAT(result.status_message.text,
                  AnyOf(HasSubstr("the folder is unchanged"), "Sort stopped before any files were moved"));
      if (!result.session_id) EXPECT_THAT(list_sort_history(db, {}), SizeIs(entries));
    }
  }
}

// "b" already lies in its target thanks to the session's earlier step, and "c" goes on from there
// to another folder. Both rows name the places from before the session, and both count as moved
// along with "a".
TEST_F(ApplySortTest, WhatAnEarlierStepHasBroughtThereCountsAsMoved) {
  for (const char* file : {"a", "old/b", "old/c"}) put(file, file);
  const auto session = sort({{"old/b", "new/b"}, {"old/c", "new/c"}});
  std::vector<SortingPlan> plan{row("a", "new"), row("b", "new"), row("c", "else")};
  plan[1].source_path = folder / "old/b";
  plan[2].source_path = folder / "old/c";
  const SortApplyResult result = apply(plan, {}, session);
  EXPECT_THAT(tree(), ElementsAre("else/c: old/c", "new/a: a", "new/b: old/b", "old/"));
  EXPECT_EQ(result.moved_files, 3);
  EXPECT_EQ(result.renamed_files + result.skipped_files, 0);
}

TEST_F(ApplySortTest, AFailureAtAnyMomentIsToldAndLosesNothing) {
  for (const int error : {ENOSPC, EACCES, EBUSY}) {
    for (int step = 1;; ++step) {
      SCOPED_TRACE(testing::Message() << strerror(error) << " at step " << step);
      fs::remove_all(folder);
      for (const char* file : {"a", "b"}) put(file, file);
      // Stays empty if the sort throws. That counts as zero files moved, and both must then still
      // lie in their old places.
      std::optional<SortApplyResult> result;
      bool came = false;
      {
        DiskTrouble trouble({}, step, error);
        try {
          result = apply({row("a", "x"), row("b", "y")});
        } catch (const Error&) {
        }
        // Asked while the trouble is still in force; the block then ends, so that the checks below
        // run on an undisturbed disk.
        came = trouble.came();
      }
      const uint32_t moved = result ? result->moved_files : 0;
      // Adds up two bools. Together with the next check it shows that the reported number is true
      // and that no file is lost or left in both places.
      EXPECT_EQ(fs::exists(folder / "x/a") + fs::exists(folder / "y/b"), moved);
      EXPECT_EQ(fs::exists(folder / "a") + fs::exists(folder / "b"), 2 - moved);
      if (result && moved < 2) EXPECT_THAT(result->status_message.text, HasSubstr("could not be moved"));
      // A missing permission must not be blamed on another program.
      if (result && error == EACCES) {
        EXPECT_THAT(result->status_message.text, testing::Not(HasSubstr("open in another program")));
      }
      if (!came) break;
    }
  }
}

TEST_F(ApplySortTest, WhateverStepItDiesAtTheFilesComeBack) {
  for (const bool continues : {false, true}) {
    for (int step = 1;; ++step) {
      SCOPED_TRACE(step);
      fs::remove_all(folder);
      for (const char* file : {"a", "b", "in/c", "d"}) put(file, file);
      const std::vector<std::string> before = tree();
      std::optional<std::string> session;
      if (continues) session = sort({{"d", "y/d"}});
      const bool died = dies_at(step, {}, [&] {
        db = Database::open(sandbox_ / "quorva.db", {});
        // "a" takes the name that "b" gives up, and "in/c" wants to be x/b, where "b" itself is
        // going. A death can therefore fall between moves that depend on one another.
        apply({row("b", "x"), row("a", "folder", "b"), row("in/c", "x", "b")}, {}, session);
      });
      start_again();
      if (const auto entry = list_undoable_sessions(db)) undo(entry->id);
      // The tree was recorded before the earlier step, so "d" must be back in its first place too
      // when the session was continued.
      EXPECT_EQ(tree(), before);
      Connection(db).batch("DELETE FROM sort_sessions");
      // Comes after the checks, so the run that survives is undone and compared as well.
      if (!died) break;
    }
  }
}

}  // namespace
}  // namespace quorva
