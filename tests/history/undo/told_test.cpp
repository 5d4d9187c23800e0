// What the check tells of an undo, what its result tells, and what Activity tells afterwards: all is the
// same, and as it is on the disk.
#include <fmt/format.h>
#include <gmock/gmock.h>

#include <functional>
#include <map>

#include "base/paths.h"
#include "db/ledger/session_history.h"
#include "history/history_lists.h"
#include "history/ledger/empty_folders.h"
#include "history/ledger/kept_names.h"
#include "history/undo/gone_files.h"
#include "history/undo/restore_everything.h"
#include "history/undo/undo_preflight.h"
#include "tests/disk_trouble.h"
#include "tests/history/undo_test_base.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;

using testing::ElementsAre;
using Texts = std::multiset<std::string>;

// Holds what is told of an undo against the disk. The check is taken first and compared with the
// result of the undo or sweep that follows; session details, history and search are then compared
// with where the files lie. The disk's side comes from places(), which knows files by their
// contents and so follows them through renames that no run has booked. For this the contents must
// differ from file to file: of two files with equal contents, the map keeps one.
class ToldTest : public UndoTestBase {
 protected:
  // Files and folders are known by what they hold: a file its first name, a folder one with "in " before
  // that.
  std::map<std::string, std::string> places() {
    std::map<std::string, std::string> places;
    // Walks the whole sandbox and not just the sorted folder, so a file dragged to "../other"
    // still has a place. The database and whatever begins with its name lie there too and are
    // passed over.
    for (const auto& entry : fs::recursive_directory_iterator(sandbox_.path())) {
      if (!entry.is_regular_file() || entry.path().filename().native().starts_with("quorva.db")) continue;
      const std::string held = sandbox_.read(entry.path().lexically_relative(sandbox_.path()).native());
      const bool is_in_folder = held.starts_with("in ");
      // "in trip" gives the key "trip" with the folder around the file; "a, edited" gives "a" with
      // the file itself, as the text is cut where ", edited" begins. Without that ending, find()
      // returns npos, and substr() takes all that is left, even with 3 subtracted.
      places[held.substr(is_in_folder ? 3 : 0, held.find(", edited") - (is_in_folder ? 3 : 0))] =
          is_in_folder ? entry.path().parent_path() : entry.path();
    }
    return places;
  }
  std::string place(const std::string& name) {
    const auto all = places();
    const auto found = all.find(name);
    // An empty text means that the file or folder is nowhere in the sandbox.
    return found == all.end() ? "" : found->second;
  }

  // Hides begin_anew() of the base class, which some tests below call by its full name because
  // they want other files than these.
  std::string begin_anew() {
    // The database file stays, since db is still in use; its rows are deleted below instead.
    for (const auto& entry : fs::directory_iterator(sandbox_.path())) {
      if (!entry.path().filename().native().starts_with("quorva.db")) fs::remove_all(entry);
    }
    Connection(db).batch("DELETE FROM file_operations; DELETE FROM sort_sessions");
    for (const char* file : {"a", "b", "c"}) put(file, file);
    put("trip/file", "in trip");
    put("docs/file", "in docs");
    let_clock_come_after();
    // Five operations of four kinds: files and a folder that go into x, and a file and a folder
    // that get a new name where they are. The last two matter because their home and their target
    // are the same folder.
    return sort({{"a", "x/a"}, {"b", "x/b"}, {"trip", "x/trip"}, {"c", "new c"}, {"docs", "new docs"}});
  }

  // Each call makes a context of its own, here and in the three helpers for all runs, so nothing
  // found in one call can be carried into the next.
  PreflightResult check(const std::string& run) {
    UndoContext context = undo_search_roots({}, {});
    return preflight_undo_session(*db, run, context);
  }
  RestorePreview check_all() {
    UndoContext context = undo_search_roots({}, {});
    return preview_restore_everything_scan(*db, {}, context);
  }
  RestoreResult restore_all() {
    UndoContext context = undo_search_roots({}, {});
    return restore_everything_sweep(*db, {}, context);
  }
  // The run must be in the history: the result of the search is dereferenced without a look at
  // whether it found anything.
  HistoryEntry entry(const std::string& run) {
    const auto all = get_sort_history(*db, {}, {}, {}, {}).sessions;
    return *std::ranges::find(all, run, [](const HistoryEntry& each) { return each.session.id; });
  }

  // A multiset leaves the order of the sentences open, but a sentence told twice is not equal to
  // one told once.
  static Texts all(const std::vector<Sentence>& sentences) {
    Texts texts;
    for (const Sentence& each : sentences) texts.insert(each.text);
    return texts;
  }
  static Texts names_kept(const std::vector<Sentence>& sentences) {
    Texts texts;
    for (const Sentence& each : sentences) {
      if (each.code == kKeepsNewName.code) texts.insert(each.text);
    }
    return texts;
  }

  // Of what its files are called, where each lies, and which of them are said to be back.
  void expect_activity_is_true(const std::string& run, bool has_told_all = true) {
    // Reads the account anew from the ledger, so this can be called after an undo, a sweep or a
    // broken-off one alike. The counts below are built from the disk, row by row, and then held
    // against those of the history.
    const SessionDetails details = get_session_details(*db, run, true);
    const HistoryEntry told = entry(run);
    int64_t back = 0, kept = 0;
    for (const SessionOperation& row : details.operations) {
      const std::string& name = row.operation.file_name;
      // Empty if the file is gone. Its parent is then empty too, which is no home, so such a row
      // must not be called undone.
      const std::string now = place(name);
      const fs::path home = fs::path(row.operation.source_path).parent_path();
      // What was only renamed may have got any name from the person, before or after its undo.
      const bool was_renamed = fs::path(row.operation.target_path).parent_path() == home;
      // For "a", which went to x, lying in its old folder is proof enough. For "c", which became
      // "new c" in the same folder, it proves nothing: there the row's own word is taken, and the
      // disk can only refute it, when the file still has the name the run gave it.
      const bool is_home = fs::path(now).parent_path() == home &&
                           (!was_renamed || (row.operation.undone && now != row.operation.target_path));
      // The name may differ and the file still be home: "a" that lies as "new a" in its old folder
      // counts in both sums below.
      const bool has_new_name = is_home && fs::path(now).filename() != name;
      EXPECT_EQ(row.operation.undone, is_home) << name << " lies at " << now;
      // Other runs may have moved a file of the same name, so the match is picked by the id of the
      // operation.
      for (const FileMoveMatch& match : find_file_moves(*db, name, {}).matches) {
        if (match.found.operation.id == row.operation.id)
          EXPECT_EQ(match.found.operation.undone, is_home) << name << ", as a search tells";
      }
      // Holds in both directions: the sentence about a kept name must be there when the name
      // differs, and must be absent when the file has its old name or isn't back.
      EXPECT_EQ(row.why_it_stays.code == kKeepsNewName.code, row.operation.undone && has_new_name) << name;
      // A file that still exists but isn't back needs a reason. After an undo that was broken off
      // this can't be asked, and callers pass false.
      if (has_told_all && !row.operation.undone && !now.empty())
        EXPECT_FALSE(row.why_it_stays.empty()) << name;
      // The path is compared only for what lies within the sorted folder.
      if (is_within(now, folder.native())) EXPECT_EQ(row.current_path, now) << name;
      back += is_home;
      kept += has_new_name;
    }
    // An empty folder that went has a row but is no part of the total. With two rows of which one
    // is such a folder, the total is 1.
    EXPECT_EQ(told.ops_total + told.empty_folders_gone, std::ssize(details.operations));
    EXPECT_EQ(told.ops_restored, back);
    EXPECT_EQ(told.names_kept, kept);
    // A deleted copy can't come back, so it counts as settled: the run is undone once the files at
    // home and the deleted copies make up the total.
    EXPECT_EQ(told.session.status == "undone", back + told.copies_deleted == told.ops_total);
  }

  // Takes the check, undoes the run with answers made from it, and compares entry by entry. A
  // conflict gets the given answer; what a later run has moved on is taken back with kRevert, so
  // that it is expected home as well.
  void undo_and_compare(const std::string& run, UndoAction where_taken = UndoAction::kSkip) {
    const auto before = places();
    // The local name hides the method, hence this->.
    const PreflightResult check = this->check(run);
    std::vector<ConflictResolution> answers;
    for (const PreflightEntry& each : check.operations) {
      if (each.status == PreflightStatus::kConflict) answers.push_back({each.operation_id, where_taken});
      if (each.status == PreflightStatus::kMovedOn)
        answers.push_back({each.operation_id, UndoAction::kRevert});
    }
    UndoContext context = undo_search_roots({}, {});
    const UndoResult result = undo_session(*db, run, answers, context);
    const auto after = places();
    uint32_t moved = 0;
    for (const PreflightEntry& each : check.operations) {
      // These entries are expected where they were. Whatever else the check lists must arrive at
      // the destination it names.
      const bool stays = each.status == PreflightStatus::kMissing ||
                         (each.status == PreflightStatus::kConflict && where_taken == UndoAction::kSkip);
      const auto was = before.find(each.file_name), is = after.find(each.file_name);
      // An empty folder that only goes counts as one that is home.
      if (was == before.end() && each.is_folder && each.actual_location == each.undo_destination) continue;
      // Missing without a reason, or as a deleted copy, means that it is nowhere. With another
      // reason the file does exist, for instance outside the sorted folder, and places() must then
      // have found it.
      const bool is_gone = !each.missing_reason || each.missing_reason == "deleted_from_duplicates";
      EXPECT_EQ(was == before.end(), each.status == PreflightStatus::kMissing && is_gone) << each.file_name;
      if (was == before.end()) continue;
      EXPECT_EQ(is->second, stays ? was->second : each.undo_destination);
      // Where the check knows no actual location, it must be right that the file lies at its
      // recorded target.
      EXPECT_EQ(was->second, each.actual_location.value_or(each.recorded_target));
      // Counts changes of place, not entries: a file that the person took home before is in the
      // list but adds nothing, and the result must not count it either.
      moved += was->second != is->second;
    }
    EXPECT_EQ(result.files_restored, moved);
    // The check tells kept names as warnings, the result among its errors. The sentences must be
    // the same ones.
    EXPECT_EQ(names_kept(result.errors), names_kept(check.warnings));
    expect_activity_is_true(run);
  }

  // The same for the sweep over all runs. Here the sentences are compared in full, not just those
  // about names, and each given run is then held against the disk.
  void restore_and_compare(const std::vector<std::string>& runs) {
    const auto before = places();
    const RestorePreview check = check_all();
    const RestoreResult result = restore_all();
    const auto after = places();
    // at() throws for a file that was there before and is nowhere now, so a sweep that loses one
    // fails the test.
    const auto has_moved = [&](const auto& each) { return after.at(each.first) != each.second; };
    EXPECT_EQ(all(result.errors), all(check.errors));
    EXPECT_EQ(result.files_restored, check.files_ready);
    // Counts over everything in the sandbox, also files of no run. One that was moved without
    // being counted breaks the equality.
    EXPECT_EQ(result.files_restored, static_cast<uint64_t>(std::ranges::count_if(before, has_moved)));
    EXPECT_EQ(result.files_already_deleted, check.files_already_deleted);
    // The two sides divide what stays differently, so their sums are compared: skipped and failed
    // on one, deleted, staying and blocked on the other.
    EXPECT_EQ(result.files_skipped + result.files_failed,
              check.files_already_deleted + check.files_staying + check.files_whose_spot_is_taken);
    for (const std::string& run : runs) expect_activity_is_true(run);
  }
};

// Each story happens between the sort and the undo, and is played twice from the start: once with
// the run undone first, then with the sweep alone.
TEST_F(ToldTest, CheckResultAndActivityTellTheSameAsTheDisk) {
  const auto hand = [this](const char* from, const char* to) { move_by_hand(from, to); };
  // Lives outside the loop and is captured by reference, because some stories undo or continue the
  // run, whose id is new in each round.
  std::string run;
  const std::vector<std::pair<const char*, std::function<void()>>> stories = {
      {"nothing has happened since", [] {}},
      {"a file has a new name", [&] { hand("x/a", "x/new a"); }},
      {"a folder has a new name", [&] { hand("x/trip", "x/journey"); }},
      {"the folder of the run has a new name", [&] { hand("x", "y"); }},
      {"what the run had renamed has another name", [&] { hand("new c", "newer c"); }},
      {"a folder that the run had renamed has another name", [&] { hand("new docs", "newer docs"); }},
      {"all have new names",
       [&] {
         hand("x/a", "x/new a");
         hand("x/b", "x/new b");
         hand("x/trip", "x/journey");
         hand("new c", "newer c");
         hand("new docs", "newer docs");
       }},
      {"a file was taken home under a new name", [&] { hand("x/a", "new a"); }},
      {"a folder was taken home under a new name", [&] { hand("x/trip", "journey"); }},
      {"all were taken home",
       [&] {
         for (const char* each : {"a", "b", "trip"}) hand((std::string("x/") + each).c_str(), each);
         hand("new c", "c");
         hand("new docs", "docs");
       }},
      {"a file was edited", [&] { put("x/a", "a, edited"); }},
      {"a file was edited and has a new name",
       [&] {
         put("x/a", "a, edited");
         hand("x/a", "x/new a");
       }},
      {"a file is gone", [&] { fs::remove(folder / "x/a"); }},
      {"all are gone",
       [&] {
         // With x go a, b and the folder trip at once, so nothing of the five is left.
         for (const char* each : {"x", "new c", "new docs"}) fs::remove_all(folder / each);
       }},
      {"a folder is gone", [&] { fs::remove_all(folder / "x/trip"); }},
      {"a file was moved out of the sorted folder", [&] { hand("x/a", "../a"); }},
      {"a file has another place", [&] { hand("x/a", "y/new a"); }},
      {"places are taken",
       [&] {
         // Blocks a file and a folder. The contents "one more" don't begin with "in ", so places()
         // takes the file in trip for itself and not for the folder that the run moved.
         put("a", "another");
         put("trip/file", "one more");
       }},
      {"the place of a file with a new name is taken",
       [&] {
         put("a", "another");
         hand("x/a", "x/new a");
       }},
      {"a part was undone before, and has new names since",
       [&] {
         // The first undo takes b home as "new b" and leaves x/a where it is, since another file
         // lies at a. Then the place is freed and x/a renamed, so the second undo finds one
         // operation done and one open.
         put("a", "another");
         hand("x/b", "x/new b");
         undo(run);
         fs::remove(folder / "a");
         hand("x/a", "x/new a");
       }},
      {"a later sort holds a file, and the person has renamed that",
       [&] {
         // The ledger knows a up to y/a, the name after that is the person's. b was moved on too
         // but not touched since.
         sort({{"x/a", "y/a"}, {"x/b", "y/b"}});
         hand("y/a", "y/new a");
       }},
      {"a copy was set aside",
       [&] {
         sort({{"x/a", "_Duplicates/a"}}, "duplicate_move");
       }},
      {"a copy was set aside, and deleted",
       [&] {
         // The file is deleted from the folder for copies, not from x where this run had put it,
         // so it has to be followed through the later run before it can be called deleted.
         sort({{"x/a", "_Duplicates/a"}}, "duplicate_move");
         fs::remove(folder / "_Duplicates/a");
       }},
      {"a later sort has moved the folder of the run",
       [&] {
         sort({{"x", "y/x"}});
       }},
      {"a later sort of the folder, which has a new name since",
       [&] {
         // The trip ends at z/journey: the later sort accounts for y/trip, and both the folder and
         // the one around it have changed names since.
         sort({{"x/trip", "y/trip"}});
         hand("y/trip", "y/journey");
         hand("y", "z");
       }},
      {"the run has gone on",
       [&] {
         // This move is booked under the id of the run itself, so one and the same run leads a
         // from home to x and on to y.
         LedgerRun more(*db, {.id = run, .folder = folder, .prompt = {}, .continues = true});
         more.move({.from = folder / "x/a", .to = folder / "y/a"});
         more.close();
         hand("y/a", "y/new a");
       }},
      {"a later run has renamed a file and a folder",
       [&] {
         sort({{"x/a", "x/new a"}, {"x/trip", "x/journey"}});
       }},
      {"a later run has renamed a file, and then the person",
       [&] {
         sort({{"x/a", "x/new a"}});
         hand("x/new a", "x/newer a");
       }},
      {"a file has a new name, which a later run has changed",
       [&] {
         // The person's name is undone by a later run, which leaves the file at x/a, just where
         // the first run had put it.
         hand("x/a", "x/new a");
         sort({{"x/new a", "x/a"}});
       }},
      {"two files have exchanged their names",
       [&] {
         // The detour over x/t is needed, as a direct rename would meet the other file. Afterwards
         // both recorded targets exist, but each holds the wrong file.
         hand("x/a", "x/t");
         hand("x/b", "x/a");
         hand("x/t", "x/b");
       }},
      {"a file has the name of another one, which is home",
       [&] {
         // The recorded target of b exists but holds a, while b is home already. Going by paths
         // alone would take a for b.
         hand("x/b", "b");
         hand("x/a", "x/b");
       }},
      {"a later sort has given a new name",
       [&] {
         sort({{"x/a", "y/new a"}});
       }},
      {"a later sort of a file with a new name was undone",
       [&] {
         // The inner undo takes the file back to "x/new a", a name that the sort had met and not
         // given.
         hand("x/a", "x/new a");
         undo(sort({{"x/new a", "y/new a"}}));
       }},
  };
  for (const auto& [name, happen] : stories) {
    for (const bool are_all_undone : {false, true}) {
      SCOPED_TRACE(std::string(name) + (are_all_undone ? ", and everything is put back" : ""));
      // The run must be set before the story is played, since that may use it.
      run = begin_anew();
      happen();
      if (!are_all_undone) undo_and_compare(run);
      // Also after the single undo: the sweep must then tell truly of what was left over, and move
      // nothing that is home.
      restore_and_compare({run});
    }
  }
}

// An undo that finds a's place taken gives it another name. Once the place is free, the next undo
// gives a its own name back, and that is counted under others rather than as a restored file.
TEST_F(ToldTest, WhatGoesHomeOnceItsPlaceIsFreeIsCountedBesideTheFilesOfTheRun) {
  const std::string run = begin_anew();
  put("a", "another");
  put("b", "one more");
  std::vector<ConflictResolution> answers;
  // Skip is the answer for the unblocked rows too, yet they go home, as the single remaining entry
  // below shows. It matters only for b.
  for (const FileOperation& row : list_session_operations(db, run))
    answers.push_back({row.id, row.file_name == "a" ? UndoAction::kRename : UndoAction::kSkip});
  UndoContext context = undo_search_roots({}, {});
  EXPECT_EQ(undo_session(*db, run, answers, context).files_renamed, 1u);
  fs::remove(folder / "a");
  const PreflightResult check = this->check(run);
  // The one entry is b, still blocked by "one more"; the one beside it is a, which is back already
  // but under another name.
  EXPECT_EQ(std::pair(check.operations.size(), check.others), std::pair(size_t{1}, uint64_t{1}));
  const UndoResult result = undo(run);
  EXPECT_EQ(std::pair(result.files_restored, result.others), std::pair(0u, 1u));
  EXPECT_EQ(place("a"), folder / "a");
  const HistoryEntry undone = get_sort_history(*db, {}, {}, {}, {}).sessions.front();
  EXPECT_EQ(undone.session.session_type, "undo");
  // The history counts the move of a, though files_restored is 0.
  EXPECT_EQ(undone.session.file_count, 1);
}

// The folder x was made by the first run and moved by the second. Once its files have gone home it
// is empty and goes, so the second run has one folder put back, mine, and one gone.
TEST_F(ToldTest, AFolderThatGoesWithItsRunIsNotCalledRestored) {
  for (const bool are_all_undone : {false, true}) {
    SCOPED_TRACE(are_all_undone ? "everything is put back" : "the sort is undone, and then the move");
    const std::string run = begin_anew();
    put("mine/file", "in mine");
    const std::string move = sort({{"x", "around/x"}, {"mine", "around/mine"}});
    if (!are_all_undone) {
      // The order matters: undone first, the sort takes its files out of around/x, and nothing is
      // left there for the undo of the move to put back.
      undo_and_compare(run);
      undo_and_compare(move);
    }
    restore_and_compare({run, move});
    EXPECT_EQ(entry(move).empty_folders_gone, 1);
    const std::vector<SessionOperation> rows = get_session_details(*db, move, true).operations;
    EXPECT_EQ(std::ranges::count(rows, kEmptyFolderGone.code,
                                 [](const SessionOperation& row) { return row.why_it_stays.code; }),
              1);
  }
}

// The opposite order: x is put back by the undo of the move while it still holds files, and goes
// only when the sort is undone. The count of 2 restored must stand, although the row of x now says
// that the folder is gone.
TEST_F(ToldTest, AFolderThatWasPutBackStaysRestoredWhenItGoesWithItsRun) {
  const std::string run = begin_anew();
  put("mine/file", "in mine");
  const std::string move = sort({{"x", "around/x"}, {"mine", "around/mine"}});
  EXPECT_EQ(undo(move).files_restored, 2u);
  const auto told = [&] {
    const HistoryEntry now = entry(move);
    // With ops_total at 2 and no empty folder counted, x isn't subtracted from the total as it is
    // when it goes before it was put back.
    return std::tuple(now.ops_total, now.ops_restored, now.empty_folders_gone);
  };
  EXPECT_EQ(told(), std::tuple(2, 2, 0));
  undo(run);
  EXPECT_FALSE(fs::exists(folder / "x"));
  EXPECT_EQ(told(), std::tuple(2, 2, 0));
  const std::vector<SessionOperation> rows = get_session_details(*db, move, true).operations;
  EXPECT_EQ(rows[0].operation.file_name, "x");
  EXPECT_TRUE(rows[0].operation.undone);
  EXPECT_EQ(rows[0].why_it_stays.code, kEmptyFolderGone.code);
}

TEST_F(ToldTest, AnUndoneFolderIsOneThoughFilesLeaveItOnTheWay) {
  put("Kram/x", "x");
  put("Foto/y", "y");
  const std::string sorted = sort({{"Foto/y", "Kram/y"}});
  fs::remove(folder / "Foto");
  // Kram gets the name of the folder that y came from. So y lies at Foto/y, its old path, though
  // in the folder that is really Kram.
  const std::string renamed = sort({{"Kram", "Foto"}});
  undo(sorted);
  undo(renamed);
  EXPECT_THAT(tree(), ElementsAre("Foto/y: y", "Kram/x: x"));
  const HistoryEntry undone = get_sort_history(*db, {}, {}, {}, {}).sessions.front();
  EXPECT_EQ(undone.session.session_type, "undo");
  // The last undo renames one folder, and y ends in Foto while x goes along to Kram. That counts
  // as one folder, without y as a second item.
  EXPECT_EQ(undone.session.file_count, 1);
  EXPECT_EQ(undone.folders_moved, 1);
}

TEST_F(ToldTest, WhatElseGoesHomeIsTold) {
  put("Kram/x", "x");
  put("Foto/y", "y");
  put("z", "z");
  const std::string sorted = sort({{"Foto/y", "Kram/y"}}), other = sort({{"z", "new/z"}});
  fs::remove(folder / "Foto");
  // By this rename y is at its old path, so the undo finds it there. Once the folder is called
  // Kram again, y is away from home although its run was undone.
  move_by_hand("Kram", "Foto");
  undo(sorted);
  move_by_hand("Foto", "Kram");
  // The file y belongs to neither the run "other" nor its answers, yet goes home along with z, and
  // is told under its own path in the check, the preview and the result.
  const Texts told = {"y goes back to its own place: " + (folder / "Foto/y").native()};
  EXPECT_EQ(all(check_all().errors), told);
  EXPECT_EQ(all(check(other).warnings), told);
  EXPECT_EQ(all(undo(other).errors), told);
  EXPECT_THAT(tree(), ElementsAre("Foto/y: y", "Kram/x: x", "z: z"));
}

TEST_F(ToldTest, WhatWasDraggedAwayIsNamedWhereItHadLainThoughALaterFolderOfThatNameIsCalledOtherwise) {
  for (const char* file : {"song", "later"}) put(file, file);
  const std::string session = sort({{"song", "Music/song"}});
  move_by_hand("Music/song", "../other/song");
  fs::remove(folder / "Music");
  sort({{"later", "Music/later"}});
  // The folder that is now Documents is a second Music, made after the song had left. Following
  // that rename would name Documents/song, where the song never lay.
  move_by_hand("Music", "Documents");
  EXPECT_THAT(all(undo(session).errors),
              ElementsAre(testing::StartsWith("Not moved: " + (folder / "Music/song").native())));
}

TEST_F(ToldTest, WhatWasDraggedToAnotherFolderAndSortedThereIsBackInThat) {
  const fs::path desktop = folder.parent_path() / "other";
  for (const char* file : {"a", "../other/b"}) put(file, file);
  const std::string run = sort({{"a", "x/a"}});
  move_by_hand("x/a", "../other/a");
  // Both sorts are in one ledger but have different folders. The later one starts where the person
  // had dragged the file, so that is the place it goes back to.
  sort_in(desktop, *db, {{"a", "y/a"}, {"b", "y/b"}});
  const Texts goes_there = {"a goes back to its own place: " + (desktop / "a").native()};
  EXPECT_EQ(all(check_all().errors), goes_there);
  EXPECT_EQ(check_all().sessions, 1u) << "The older one stands.";
  EXPECT_EQ(all(restore_all().errors), goes_there);
  EXPECT_EQ(place("a"), desktop / "a");
  // The first run is unchanged by the sweep: it still points to x/a, and its undo won't fetch a
  // file from outside the sorted folder.
  EXPECT_EQ(check(run).operations.at(0).recorded_target, folder / "x/a");
  EXPECT_EQ(all(undo(run).errors),
            Texts{fmt::format("Not moved: {} (a matching file is at {}, outside the sorted folder)",
                              (folder / "x/a").native(), (desktop / "a").native())});
}

TEST_F(ToldTest, WhatGoesToAFolderThatIsMadeAgainUnderItsLastNameIsToldThere) {
  put("in/a", "a");
  const std::string first = sort({{"in/a", "x/a"}});
  put("in/b", "b");
  const std::string second = sort({{"in/b", "x/b"}});
  move_by_hand("in", "in 2025");
  // Makes a second folder named "in" beside the renamed one, so that the old path exists but is no
  // longer the folder a came from.
  put("in/c", "c");
  undo(second);
  // Empties "in 2025" so that it can be removed. The undo of a must then make it again under that
  // name, not use the new "in".
  move_by_hand("in 2025/b", "in/b");
  fs::remove(folder / "in 2025");
  const Texts told = {"a goes back to its own place: " + (folder / "in 2025/a").native()};
  EXPECT_EQ(all(check(first).warnings), told);
  EXPECT_EQ(all(undo(first).errors), told);
  EXPECT_EQ(place("a"), folder / "in 2025/a");
}

TEST_F(ToldTest, NothingIsSaidOfWhatLeavesThePlaceOfADeletedFile) {
  for (const char* file : {"a", "b"}) put(file, file);
  const std::string run = sort({{"a", "x/a"}, {"b", "x/b"}});
  fs::remove(folder / "x/a");
  // Now b lies at the target recorded for a. Before the undo, something is at x/a and nothing is
  // said; the undo takes b from there, and only then is the file reported as not found.
  move_by_hand("x/b", "x/a");
  const std::string gone = "File not found: " + (folder / "x/a").native();
  EXPECT_EQ(check(run).operations.at(0).why_it_stays.text, "");
  EXPECT_THAT(all(undo(run).errors), testing::Contains(gone));
}

TEST_F(ToldTest, WhatStaysIsToldWhereItLiesAfterTheUndo) {
  const fs::path other = folder.parent_path() / "other", box = other / "Box", now = other / "Corner/Box";
  for (const char* file : {"trip/file", "dragged", "../other/Box/x", "../other/Corner/x", "../other/gone"})
    put(file, file);
  sort({{"trip", "Work/trip"}, {"dragged", "Work/dragged"}});
  move_by_hand("Work/trip", "../other/Box/trip");
  move_by_hand("Work/dragged", "../other/Box/dragged");
  // The person's files are passengers of Box, which this sort moves to Corner. Sweeping moves Box
  // back, and they with it, though they themselves are not put back.
  sort_in(other, *db, {{"Box", "Corner/Box"}});
  sort_in(other, *db, {{"gone", "Corner/Box/gone"}});
  fs::remove(now / "gone");
  const auto told = [&](const fs::path& box) {
    const std::string trip = (folder / "Work/trip").native(), dragged = (folder / "Work/dragged").native();
    return Texts{"File not found: " + (box / "gone").native(),
                 fmt::format("Not moved: {} (you have moved it to {}, outside the sorted folder)", trip,
                             (box / "trip").native()),
                 fmt::format("Not moved: {} (a matching file is at {}, outside the sorted folder)", dragged,
                             (box / "dragged").native())};
  };
  // Here the preview and the result rightly differ: before the sweep the files lie in Corner/Box,
  // after it in Box. The check taken afterwards agrees with the result.
  EXPECT_EQ(all(check_all().errors), told(now));
  EXPECT_EQ(all(restore_all().errors), told(box));
  EXPECT_EQ(all(check_all().errors), told(box));
}

TEST_F(ToldTest, WhatAPersonHasDraggedOutWithTheRunsFolderIsFoundThere) {
  const fs::path other = folder.parent_path() / "other";
  for (const char* file : {"A/a", "x", "../other/o"}) put(file, file);
  const std::string run = sort({{"A", "N/A"}, {"x", "N/x"}});
  move_by_hand("N", "../other/N");
  // Texts is sorted, so the sentence on N/A comes before that on N/x. The same pair is expected
  // before and after, as neither is fetched from outside.
  const auto are_told =
      ElementsAre(testing::HasSubstr((other / "N/A").native()), testing::HasSubstr((other / "N/x").native()));
  EXPECT_THAT(all(check_all().errors), are_told);
  EXPECT_THAT(all(undo(run).errors), are_told);
}

TEST_F(ToldTest, WhatOneUndoHasTakenHomeStaysThereWhereverTheNextOneLooks) {
  const fs::path other = folder.parent_path() / "other";
  for (const char* file : {"Sub/Ex/e", "Side/s", "../other/gone/g"}) put(file, file);
  const std::string run = sort({{"Sub/Ex", "Side/Ex"}});
  sort_in(other, *db, {{"gone", "Box/gone"}});
  // Leaves the sweep a run in the other folder with a lost file, so that it has something to look
  // for there.
  fs::remove_all(other / "Box/gone");
  move_by_hand("Sub", "../other/Sub");
  undo(run);
  // The folder Sub now lies in "other", but Ex was already put back under the old path. The sweep
  // must not carry it after the dragged Sub.
  restore_all();
  EXPECT_THAT(tree(), ElementsAre("Side/s: Side/s", "Sub/Ex/e: Sub/Ex/e"));
}

TEST_F(ToldTest, WhatStaysInAFolderThatGoesHomeIsToldWhereThatWillBe) {
  for (const char* file : {"In/y", "Zed/z"}) put(file, file);
  sort({{"In/y", "Out/y"}});
  sort({{"In", "Zed/In"}, {"Out", "Zed/Out"}});
  // Takes y's place inside the moved folder. When In and Out go home, the obstacle goes along, so
  // the conflict is the same at the new paths.
  put("Zed/In/y", "mine");
  const auto told = [&](const fs::path& around) {
    return Texts{(around / "Out/y").native() + " stays there, because something else is at " +
                 (around / "In/y").native()};
  };
  // The preview already names the paths as they will be once both folders are home, not those
  // under Zed.
  EXPECT_EQ(all(check_all().errors), told(folder));
  {
    const quorva::Run run;
    UndoContext context = undo_search_roots(run, {});
    // Asks the sweep to stop at the first step. Nothing has moved by then, so the sentence on
    // paths outside Zed would be untrue and must not be told. The block ends the life of both
    // helpers before the full sweep.
    const DiskTrouble stop(1, [&] { run.stop("enough"); });
    EXPECT_THAT(restore_everything_sweep(*db, {}, context).errors, testing::IsEmpty());
  }
  EXPECT_THAT(tree(), ElementsAre("Zed/In/y: mine", "Zed/Out/y: In/y", "Zed/z: Zed/z"));
  EXPECT_EQ(all(restore_all().errors), told(folder));
  EXPECT_THAT(tree(), ElementsAre("In/y: mine", "Out/y: In/y", "Zed/z: Zed/z"));
  EXPECT_EQ(all(check_all().errors), told(folder));
}

TEST_F(ToldTest, APlaceWhereAnotherFileLiesIsNotCalledEmpty) {
  for (const char* file : {"bill", "Post/p"}) put(file, file);
  const std::string first = sort({{"bill", "Texts/bill"}});
  sort({{"Texts", "Post/Texts"}});
  move_by_hand("Post/Texts/bill", "Post/bill");
  put("new", "edited");  // As editors save it.
  // Puts the edited file in the place of the old one, whose contents are then nowhere. The next
  // sort takes the edited file to Texts/bill, the very path the first run has on record.
  move_by_hand("new", "Post/bill");
  const std::string last = sort({{"Post/bill", "Texts/bill"}});
  // The sentence names the last place known for the old file. It can't say that Texts/bill is
  // empty, because the edited file lies there.
  EXPECT_EQ(all(undo(first).errors), Texts{"File not found: bill (traced to " +
                                           (folder / "Post/Texts/bill").native() + ", also missing)"});
  undo(last);
  EXPECT_THAT(tree(), testing::Contains("Post/bill: edited"));
}

// It comes and goes.
TEST_F(ToldTest, NothingIsSaidToBeMissingWhereSomethingLies) {
  put("a", "a");
  const std::string run = sort({{"a", "x/a"}});
  const auto activity = [&] {
    return get_session_details(*db, run, true).operations.at(0).why_it_stays.text;
  };
  const std::string missing = "File not found: " + (folder / "x/a").native(),
                    other = not_found_but_other("x/a");
  // From here on the same place is left, filled and emptied in turn. Activity must follow the disk
  // each time, also where no undo has run in between.
  move_by_hand("x/a", "../other/a");
  const Texts outside = all(undo(run).errors);
  EXPECT_THAT(outside, ElementsAre(activity()));
  move_by_hand("../other/a", "x/a");
  EXPECT_EQ(activity(), "") << "It isn't outside any more.";
  fs::remove(folder / "x/a");
  EXPECT_THAT(all(undo(run).errors), ElementsAre(missing));
  // Makes a folder at x/a, where the run had a file. It is not the missing file, but the path
  // isn't empty either, so a different sentence is due.
  put("x/a/folder", "");
  EXPECT_EQ(activity(), other);
  EXPECT_EQ(check(run).operations.at(0).why_it_stays.text, other);
  EXPECT_THAT(all(check_all().errors), ElementsAre(other));
  EXPECT_THAT(all(undo(run).errors), ElementsAre(other));
  fs::remove_all(folder / "x/a");
  EXPECT_EQ(activity(), missing);
  put("x/a", "a");  // From a backup.
  EXPECT_EQ(activity(), "");
}

TEST_F(ToldTest, ANameOfTheUndoItselfIsNoneOfThePerson) {
  put("Ost/file", "in Ost");
  const std::string first = sort({{"Ost", "Temp"}}), second = sort({{"Temp", "Mitte"}});
  undo(second);
  // Makes a new Ost, so the folder can't have its name back and the answer kRename gives it "Ost
  // (restored)". That name counts for neither run as one the person gave.
  put("Ost/new", "of the person");
  EXPECT_EQ(undo(first, UndoAction::kRename).files_renamed, 1u);
  EXPECT_THAT(tree(), ElementsAre("Ost (restored)/file: in Ost", "Ost/new: of the person"));
  for (const std::string& run : {first, second}) {
    EXPECT_EQ(entry(run).ops_restored, 1);
    EXPECT_EQ(entry(run).names_kept, 0);
  }
}

TEST_F(ToldTest, ANameThatAPersonGivesBackIsTold) {
  for (const char* file : {"Aa/a", "misc/m", "Box/b"}) put(file, file);
  sort({{"Aa", "misc/Bb"}});
  const std::string run = sort({{"misc/Bb", "Box/Bb"}});
  // The person's choice is by chance the name the folder had before both sorts. For this run it is
  // still a new name, as the folder came to it as Bb, so it is kept and told.
  move_by_hand("Box/Bb", "Box/Aa");
  const Texts told = {"Bb keeps its new name: Aa"};
  EXPECT_EQ(all(check(run).warnings), told);
  EXPECT_EQ(all(undo(run).errors), told);
  EXPECT_THAT(tree(), ElementsAre("Box/b: Box/b", "misc/Aa/a: Aa/a", "misc/m: misc/m"));
}

TEST_F(ToldTest, NamesThatAPersonLetsGoRoundAreKept) {
  for (const std::string in : {"", "/x"}) {  // Files, or folders.
    UndoTestBase::begin_anew();
    for (const std::string file : {"P/a", "Q/b", "R/c"}) put(file + in, file);
    put("Z/z", "z");
    const std::string run = sort({{"P/a", "Z/a"}, {"Q/b", "Z/b"}, {"R/c", "Z/c"}});
    // A ring over the spare name d: a ends as c, b as a and c as b. Each of the three recorded
    // paths still exists, but holds one of the others.
    for (const auto& [from, to] : {std::pair("a", "d"), {"b", "a"}, {"c", "b"}, {"d", "c"}})
      move_by_hand(fs::path("Z") / from, fs::path("Z") / to);
    const Texts told = {"a keeps its new name: c", "b keeps its new name: a", "c keeps its new name: b"};
    EXPECT_EQ(all(check(run).warnings), told);
    EXPECT_EQ(all(undo(run).errors), told);
    EXPECT_THAT(tree(),
                ElementsAre("P/c" + in + ": P/a", "Q/a" + in + ": Q/b", "R/b" + in + ": R/c", "Z/z: z"));
  }
}

TEST_F(ToldTest, NamesThatAPersonExchangesBackAfterAnUndoAreTold) {
  for (const char* file : {"a", "b"}) put(file, file);
  const auto exchange_names = [&] {
    move_by_hand("x/a", "x/t");
    move_by_hand("x/b", "x/a");
    move_by_hand("x/t", "x/b");
  };
  const Texts told = {"a keeps its new name: b", "b keeps its new name: a"};
  std::vector<std::string> runs;
  // In the first round the file with contents "a" ends under the name b. The second sort thus
  // starts with exchanged files, and exchanging again brings both back to their first names. The
  // sentences are the same in both rounds, as they go by the names each run had met.
  for (const char* a_is : {"b", "a"}) {
    const std::string run = runs.emplace_back(sort({{"a", "x/a"}, {"b", "x/b"}}));
    exchange_names();
    EXPECT_EQ(all(check(run).warnings), told);
    EXPECT_EQ(all(undo(run).errors), told);
    EXPECT_EQ(read(a_is), "a");
    EXPECT_EQ(entry(run).names_kept, 2);
  }
  EXPECT_EQ(entry(runs[0]).names_kept, 0);  // By now they have those again.
}

TEST_F(ToldTest, AFileThatAnUndoHasTakenBackToAnEarlierSortIsToldThere) {
  put("a", "a");
  const std::string first = sort({{"a", "x/a"}}), second = sort({{"x/a", "y/a"}});
  // Both rows must now give x/a: for the first run it is the target where the file lies again, for
  // the second the home it was put back to.
  undo(second);
  for (const std::string& run : {first, second})
    EXPECT_EQ(get_session_details(*db, run, true).operations.at(0).current_path, folder / "x/a");
}

TEST_F(ToldTest, TheSearchNamesWhereAPersonHasPutAFile) {
  for (const char* file : {"todo", "bill"}) put(file, file);
  const std::string run = sort({{"todo", "x/todo"}, {"bill", "x/bill"}});
  move_by_hand("x/todo", "x/tasks");
  move_by_hand("x/bill", "y/bill");
  const auto found_at = [&](const char* name) {
    return find_file_moves(*db, name, {}).matches.at(0).current_path;
  };
  EXPECT_EQ(found_at("todo"), folder / "x/tasks");
  EXPECT_EQ(found_at("bill"), folder / "y/bill");
  undo(run);
  // The search still goes by the name the file had when it was sorted, and finds it under the one
  // it has kept.
  EXPECT_EQ(found_at("todo"), folder / "tasks");
}

TEST_F(ToldTest, WhatHasLeftAgainIsToldWhereItHadComeBackTo) {
  put("a", "a");
  const std::string first = sort({{"a", "x/a"}});
  move_by_hand("x/a", "x/new");
  const std::string second = sort({{"x/new", "y/new"}});
  undo(first);
  // The undo has brought the file home as "new", and a third run takes it away again. The two
  // earlier runs name where it had come back to, not z/new.
  sort({{"new", "z/new"}});
  for (const std::string& run : {first, second})
    EXPECT_EQ(get_session_details(*db, run, true).operations.at(0).current_path, folder / "new");
}

TEST_F(ToldTest, FilesOfACopiedHomeThatHaveExchangedNamesAreFoundAfterTheUndo) {
  for (const char* file : {"a", "b"}) put(file, file);
  const std::string run = sort({{"a", "new a"}, {"b", "new b"}});
  move_by_hand("new a", "t");
  move_by_hand("new b", "new a");
  move_by_hand("t", "new b");
  const fs::path copy = folder.parent_path() / "copy";
  // The copies are new files with new inode numbers, so what the ledger may know of the sorted
  // ones by their inode doesn't lead to them. The names mislead too, as they were exchanged
  // before.
  fs::copy(folder, copy, fs::copy_options::recursive);
  fs::remove_all(folder);
  fs::rename(copy, folder);
  undo(run);
  expect_activity_is_true(run);
}

TEST_F(ToldTest, ANameThatAnotherFileHadTakenComesBackOnceItIsFree) {
  for (const char* file : {"P/a", "Z/z", "Y/y"}) put(file, file);
  const std::string first = sort({{"P/a", "Z/a"}}), second = sort({{"Z/a", "Y/a"}});
  move_by_hand("Y/a", "Y/mine");
  // Blocks the person's name on the way back, so the undo falls back on Z/a. The name isn't
  // forgotten: with the obstacle gone, the next undo brings the file to P/mine.
  put("Z/mine", "another");
  undo(second, UndoAction::kRename);
  EXPECT_EQ(read("Z/a"), "P/a");
  fs::remove(folder / "Z/mine");
  undo(first);
  EXPECT_EQ(read("P/mine"), "P/a");
}

TEST_F(ToldTest, AnOldNameThatComesBackAsTheNewOneIsTakenIsTold) {
  const auto gets_back = [](const std::string& old_name, const std::string& name) {
    return name + " gets its old name " + old_name + " back, because the new one belongs to another";
  };
  const std::string file = gets_back("f.txt", "g.txt"), inner = gets_back("N", "M");
  const auto rename = [this] {
    move_by_hand("Z/f.txt", "Z/g.txt");
    move_by_hand("Z/N", "Z/M");
  };
  struct Story {
    const char* name;
    std::function<void()> happen;
    // The two differ for the third story: its later rename is undone with the rest, so the old
    // name comes back by that and no sentence is due.
    Texts told, told_of_all;  // When the run alone is undone, or all runs are.
  };
  const std::vector<Story> stories = {
      {"nobody has given any name", [] {}, {}, {}},
      {"the person has", rename, {file, inner}, {file, inner}},
      {"a later run has, and stands",
       [&] {
         sort({{"Z/f.txt", "Z/g.txt"}});
       },
       {file},
       {}},
      {"what had that name at home is away, and may come back",
       [&] {
         // Frees the name g.txt in A for now. The name still counts as belonging to that file,
         // since undoing this sort would bring it back.
         sort({{"A/g.txt", "Y/g.txt"}});
         move_by_hand("Z/f.txt", "Z/g.txt");
       },
       {file},
       {file}},
      {"only the name of an undo", [&] { move_by_hand("Z/f.txt", "Z/f (restored).txt"); }, {}, {}},
  };
  for (const Story& story : stories) {
    for (const bool are_all_undone : {false, true}) {
      SCOPED_TRACE(std::string(story.name) + (are_all_undone ? ", and everything is put back" : ""));
      UndoTestBase::begin_anew();
      // The names that are given later are taken in both homes: at the top, where the first run
      // started, and in A, where the second did. So neither undo can keep them.
      for (const char* each :
           {"f.txt", "N/n", "g.txt", "M/m", "f (restored).txt", "A/g.txt", "A/M/m", "A/f (restored).txt"})
        put(each, each);
      let_clock_come_after();
      const std::string first = sort({{"f.txt", "A/f.txt"}, {"N", "A/N"}}),
                        run = sort({{"A/f.txt", "Z/f.txt"}, {"A/N", "Z/N"}});
      story.happen();
      const auto activity = [&] {
        Texts told;
        for (const SessionOperation& row : get_session_details(*db, run, true).operations) {
          EXPECT_TRUE(row.operation.undone);
          if (!row.why_it_stays.empty()) told.insert(row.why_it_stays.text);
        }
        return told;
      };
      if (are_all_undone) {
        EXPECT_EQ(all(check_all().errors), story.told_of_all);
        EXPECT_EQ(all(restore_all().errors), story.told_of_all);
        EXPECT_EQ(activity(), story.told_of_all);
      } else {
        EXPECT_EQ(all(check(run).warnings), story.told);
        const UndoResult result = undo(run);
        EXPECT_EQ(all(result.errors), story.told);
        // A returned old name is a plain restoration: two files restored, none renamed, skipped or
        // failed, and no name kept.
        EXPECT_EQ(std::tuple(result.files_restored, result.files_renamed, result.files_skipped,
                             result.files_failed, entry(run).ops_restored, entry(run).names_kept),
                  std::tuple(2u, 0u, 0u, 0u, 2, 0));
        EXPECT_EQ(activity(), story.told);
        EXPECT_EQ(place("f.txt"), folder / "A/f.txt");
        EXPECT_TRUE(undo(first).errors.empty());
        // The undo of the earlier run moves the same files again, but must leave the account of
        // this one as it was.
        EXPECT_EQ(activity(), story.told) << "after the next undo";
      }
      EXPECT_EQ(place("f.txt"), folder / "f.txt");
      EXPECT_EQ(place("N/n"), folder / "N/n");
    }
  }
}

TEST_F(ToldTest, AnOldNameThatComesBackIsToldWheneverTheUndoIsKilled) {
  bool came = true;
  // Each round starts from nothing and is killed one step later, until the undo ends before the
  // step is reached. That last round runs undisturbed.
  for (int step = 1; came; ++step) {
    SCOPED_TRACE("killed at step " + std::to_string(step));
    UndoTestBase::begin_anew();
    for (const char* each : {"f", "g", "N/n", "M/m"}) put(each, each);
    let_clock_come_after();
    const std::string run = sort({{"f", "Z/f"}, {"N", "Z/N"}});
    move_by_hand("Z/f", "Z/g");
    move_by_hand("Z/N", "Z/M");
    came = dies_at(step, {}, [&] {
      // Opens a database of its own for the undo that is to die, instead of using db.
      UndoContext context = undo_search_roots({}, {});
      undo_session(*Database::open(sandbox_ / "quorva.db", {}), run, {}, context);
    });
    start_again();
    if (entry(run).session.status != "undone") undo(run);
    // Whichever undo moved the file, the killed one or the one that finished the work, the reason
    // must be on record for both rows.
    for (const SessionOperation& row : get_session_details(*db, run, true).operations)
      EXPECT_EQ(row.why_it_stays.code, kGetsOldName.code) << row.operation.file_name;
  }
}

TEST_F(ToldTest, AllFilesOfAFolderThatHasSwappedNamesAreFoundInOneWay) {
  for (const char* file : {"1", "2", "3", "Own/w"}) put(file, file);
  const std::string run = sort({{"1", "Pick/1"}, {"2", "Pick/2"}, {"3", "Pick/3"}});
  // After this, Pick exists but holds only w, and the three files lie in Own. A set of states with
  // one element shows that no file is judged differently from its neighbours.
  move_by_hand("Pick", "t");
  move_by_hand("Own", "Pick");
  move_by_hand("t", "Own");
  std::set<PreflightStatus> states;
  for (const PreflightEntry& entry : check(run).operations) states.insert(entry.status);
  EXPECT_THAT(states, ElementsAre(PreflightStatus::kFound));
}

TEST_F(ToldTest, AnEmptyFolderThatAPersonMakesWhereARunHadOneStays) {
  const fs::path other = folder.parent_path() / "other";
  for (const char* file : {"x", "../other/y"}) put(file, file);
  const std::string run = sort({{"x", "Box/x"}});
  move_by_hand("Box/x", "x");
  fs::remove(folder / "Box");
  undo(run);
  // Empty, and at the path of a folder that the first run had made: by its looks it is one that an
  // undo could clear away. Neither an undo in another folder nor the sweep may do so.
  fs::create_directory(folder / "Box");
  const std::string next = sort_in(other, *db, {{"y", "Sub/y"}});
  undo(next);
  EXPECT_TRUE(fs::exists(folder / "Box"));
  sort_in(other, *db, {{"y", "Sub/y"}});
  restore_all();
  EXPECT_TRUE(fs::exists(folder / "Box"));
}

TEST_F(ToldTest, WhatKeepsItsNameCountsAsRestoredOnlyIfItHadLeftItsFolder) {
  put("a", "a");
  put("b", "b");
  put("other/c", "c");
  const std::string run = sort({{"a", "new a"}, {"b", "new b"}});
  move_by_hand("new a", "other/own a");
  move_by_hand("new b", "own b");
  undo(run);
  EXPECT_THAT(tree(), ElementsAre("other/c: c", "own a: a", "own b: b"));
  // Both have names of the person's, but b never left its folder, so there was nothing to move. It
  // alone counts as unchanged.
  EXPECT_EQ(entry(run).names_kept, 2);
  EXPECT_EQ(entry(run).unchanged, 1);
}

// Breaks off at every step in turn, by stop or by kill, for one run and for all. Activity must be
// true at once, and finishing the work afterwards must lead to the same end.
TEST_F(ToldTest, ActivityIsTrueWheneverAnUndoIsStoppedOrKilled) {
  for (const bool is_killed : {false, true}) {
    for (const bool are_all_undone : {false, true}) {
      bool came = true;
      for (int step = 1; came; ++step) {
        SCOPED_TRACE(std::string(are_all_undone ? "everything is put back, " : "") +
                     (is_killed ? "killed" : "stopped") + " at step " + std::to_string(step));
        const std::string run = begin_anew();
        // A later run that holds two of the five, so the sweep has more than one run to take back
        // and can be caught between them.
        if (are_all_undone) sort({{"x/b", "y/b"}, {"x/trip", "y/trip"}});
        move_by_hand("x/a", "x/new a");
        const std::string around = are_all_undone ? "y/" : "x/";
        move_by_hand(around + "trip", around + "journey");
        move_by_hand("new c", "newer c");
        const quorva::Run stopped;
        // Takes the database as a parameter, because the undo that is killed opens its own. The
        // cast gives both returns one type, which the lambda needs.
        const auto put_back = [&](Database& own) {
          UndoContext context = undo_search_roots(stopped, {});
          if (are_all_undone) return restore_everything_sweep(own, {}, context).files_restored;
          return uint64_t{undo_session(own, run, {}, context).files_restored};
        };
        if (is_killed) {
          came = dies_at(step, {}, [&] { put_back(*Database::open(sandbox_ / "quorva.db", {})); });
          start_again();
        } else {
          const DiskTrouble stop(step, [&] { stopped.stop("enough"); });
          const uint64_t moved = put_back(*db);
          // The result must not claim more moves than Activity shows as back. The other way round
          // is allowed.
          EXPECT_LE(moved, static_cast<uint64_t>(entry(run).ops_restored));
          came = stop.came();
        }
        expect_activity_is_true(run, false);
        if (entry(run).session.status != "undone") undo_and_compare(run);
        restore_and_compare({run});
        // However often the work was broken off, three names of the person's remain: "new a",
        // "journey" and "newer c".
        EXPECT_EQ(entry(run).names_kept, 3);
      }
    }
  }
}

}  // namespace
}  // namespace quorva
