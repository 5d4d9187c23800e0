/*
 * Puts files in a test folder, has them sorted, disturbs them by hand or by later sorts, and
 * compares what the preflight tells with what is really there. A test first makes files and
 * records a session, since the ledger is what the preflight reads, and disturbs the files after
 * that. Each check looks at disk and ledger as they are at that moment, so the same session may
 * get another answer a few lines further on. Several tests then undo the session, which holds the
 * promise against the deed. Answers are flattened to short strings, so that one comparison covers
 * status, reason and place together.
 */
#include "history/undo/undo_preflight.h"

#include <gmock/gmock.h>

#include <functional>
#include <utility>

#include "db/ledger/session_history.h"
#include "history/history_lists.h"
#include "history/ledger/kept_names.h"
#include "history/undo/restore_everything.h"
#include "tests/another_user.h"
#include "tests/history/undo_test_base.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::IsEmpty;

class UndoPreflightTest : public UndoTestBase {
 protected:
  // Every call builds its own context, so nothing that one check has traced reaches the next.
  // Errors pass through to the test. Run is qualified because inside a fixture the bare name finds
  // the member function of testing::Test.
  PreflightResult check(const std::string& session, const quorva::Run& run = {}) {
    UndoContext context = undo_search_roots(run, {});
    return preflight_undo_session(*db, session, context);
  }
  // "a: ok", "b: ok at x/b", "c: conflict", "d: missing (found_elsewhere) at ../d"
  std::vector<std::string> told(const PreflightResult& result) {
    // A reason or a place is added only where the entry has one, so an expected "a: ok" also
    // demands that both are absent. The status is spelled as its JSON value, which ties the tests
    // to the names that readers of the JSON get.
    std::vector<std::string> told;
    for (const PreflightEntry& entry : result.operations) {
      std::string text = entry.file_name + ": " + *json::to_json_value(entry.status).get<std::string>();
      if (entry.missing_reason) text += " (" + *entry.missing_reason + ")";
      if (entry.actual_location) text += " at " + short_path(*entry.actual_location);
      told.push_back(text);
    }
    return told;
  }
};

// The file goes Bill/a, Bills/a, Tax/a within one session. The second move must not count as a
// later sort, and the way back leads to the first place, Bill/a, not to Bills/a.
TEST_F(UndoPreflightTest, AFileThatOneEntryMovedTwiceIsOneFileAndNoLaterSort) {
  put("Bill/a", "a");
  put("b", "b");
  const std::string session = sort({{"Bill/a", "Bills/a"}});
  // The same id with continues set adds these moves to the session that sort has made. Three moves
  // are then recorded for two files, hence the file count of 2 below.
  LedgerRun more(*db, {.id = session, .folder = folder, .prompt = {}, .continues = true});
  more.move({.from = folder / "Bills/a", .to = folder / "Tax/a"});
  more.move({.from = folder / "b", .to = folder / "Tax/b"});
  more.close();
  EXPECT_EQ(list_sort_history(db, {}).front().session.file_count, 2);

  const PreflightResult result = check(session);
  EXPECT_THAT(told(result), ElementsAre("a: ok", "b: ok"));
  EXPECT_EQ(result.operations.front().undo_destination, folder / "Bill/a");
  EXPECT_THAT(result.warnings, IsEmpty());
  EXPECT_EQ(undo(session).files_restored, 2u);
  EXPECT_TRUE(fs::exists(folder / "Bill/a"));
  EXPECT_THAT(texts(check(session).blockers), ElementsAre(testing::HasSubstr("2 files are back")));
}

// Own was not yet in Old when the later sort moved Old to New/Old. The file now lies at
// New/Old/Own/a, below a target of that sort, but only the person's move has brought it there.
TEST_F(UndoPreflightTest, AFolderThatAPersonHasPutIntoAMovedOneWasMovedByNoLaterSort) {
  for (const char* file : {"a", "Own/o", "Old/b"}) put(file, file);
  const std::string session = sort({{"a", "Own/a"}});
  sort({{"Old", "New/Old"}});
  move_by_hand("Own", "New/Old/Own");
  EXPECT_THAT(told(check(session)), ElementsAre(testing::Not(testing::HasSubstr("later_sort"))));
}

TEST_F(UndoPreflightTest, ARunWhoseFilesAreAllGoneIsNotOfferedUntilOneIsBack) {
  std::string session;
  // Offered means that the session is listed, is not marked as gone and has not been undone. A
  // session that is absent from the list counts as not offered too.
  const auto is_offered = [&] {
    return std::ranges::any_of(
        get_sort_history(*db, {}, {}, {}, {}).sessions, [&](const HistoryEntry& entry) {
          return entry.session.id == session && !entry.is_gone && entry.session.status != "undone";
        });
  };
  for (const char* operation : {"move", "duplicate_move"}) {
    for (const char* file : {"a", "b"}) put(file, file);
    session = sort({{"a", "x/a"}, {"b", "x/b"}}, operation);
    fs::remove(folder / "x/a");
    check(session);
    EXPECT_TRUE(is_offered()) << "b is there";
    fs::remove(folder / "x/b");
    // This check finds neither file, and the history must then stop offering the run.
    check(session);
    EXPECT_FALSE(is_offered()) << operation;
    put("x/a", "a");  // Out of the wastebasket.
    // No check comes between the file's return and this question, so the history has to notice by
    // itself that a file is back.
    EXPECT_TRUE(is_offered());
    EXPECT_EQ(undo(session).files_restored, 1u);
    EXPECT_FALSE(is_offered());
  }
}

// Eight files get one fate each. The entries are expected in the order of the moves, so the
// indexes below follow that list: 6 is "home", and the last is "taken".
TEST_F(UndoPreflightTest, TellsWhereEachFileIsAndChangesNothing) {
  const Moves moves = {{"as it was", "x/as it was"}, {"edited", "x/edited"},     {"moved on", "x/moved on"},
                       {"by hand", "x/by hand"},     {"far away", "x/far away"}, {"deleted", "x/deleted"},
                       {"home", "x/home"},           {"taken", "x/taken"}};
  for (const auto& [file, target] : moves) put(file, file);
  const std::string session = sort(moves);
  // 18 bytes in place of 6, so the edit shows in the size and need not rely on the time stamp.
  put("x/edited", "longer than before");
  sort({{"x/moved on", "y/moved on"}});
  move_by_hand("x/by hand", "x/deep/by hand");
  move_by_hand("x/far away", "../far away");
  move_by_hand("x/home", "home");
  put("taken", "new");
  fs::remove(folder / "x/deleted");  // Last, or another file might get its number within the same tick.
  const std::vector<std::string> before = tree();

  const PreflightResult result = check(session);
  EXPECT_THAT(told(result), ElementsAre("as it was: ok", "edited: modified_externally",
                                        "moved on: moved_by_later_sort at y/moved on",
                                        "by hand: traced_and_found at x/deep/by hand",
                                        "far away: missing (found_elsewhere) at ../far away",
                                        "deleted: missing", "home: ok at home", "taken: conflict"));
  EXPECT_EQ(result.operations[6].undo_destination, folder / "home");
  // The size of "new", which now lies in the file's old place.
  EXPECT_EQ(result.operations.back().conflict_detail->existing_file_size, 3u);
  EXPECT_THAT(texts(result.warnings),
              ElementsAre("edited was modified since sorting", "moved on was moved by a later sort (now at " +
                                                                   (folder / "y/moved on").native() + ")"));
  EXPECT_TRUE(result.can_proceed);
  EXPECT_EQ(tree(), before);
  // The newest session comes first, so the checked one is at 1, behind the sort of "moved on". The
  // preflight does leave its result in the history, though it must leave the files alone.
  EXPECT_EQ(list_sort_history(db, {}).at(1).last_preflight_restorable, 3);
}

// The edit falls between the two sorts. The first had moved the file before it, so its undo brings
// back something other than what it moved, while the second had already moved the edited text. An
// edit after both is told for both.
TEST_F(UndoPreflightTest, TellsOfAnEditedFileWhicheverOfItsSortsIsUndone) {
  put("a", "a");
  const std::string first = sort({{"a", "x/a"}});
  put("x/a", "edited");
  const std::string second = sort({{"x/a", "y/a"}});
  const auto is_told = [&](const std::string& session) {
    return check(session).operations.at(0).is_modified;
  };
  EXPECT_TRUE(is_told(first));
  EXPECT_FALSE(is_told(second));
  put("y/a", "edited once more");
  EXPECT_TRUE(is_told(first));
  EXPECT_TRUE(is_told(second));
}

// The later sort moves holiday and takes trip along, so trip is at later/holiday/trip without a
// move of its own. Once the person moves it from there, the last word is theirs, and the status
// changes from moved_by_later_sort to traced_and_found.
TEST_F(UndoPreflightTest, WhatThePersonHasMovedSinceALaterSortIsToldAsTheirs) {
  for (const char* file : {"trip/a", "holiday/b", "c"}) put(file, file);
  const std::string folders = sort({{"trip", "holiday/trip"}}), file = sort({{"c", "x/c"}});
  sort({{"holiday", "later/holiday"}});
  sort({{"x/c", "y/c"}});
  EXPECT_THAT(told(check(folders)), ElementsAre("trip: moved_by_later_sort at later/holiday/trip"));
  move_by_hand("later/holiday/trip", "mine/journey");
  move_by_hand("y/c", "../c");

  const PreflightResult result = check(folders);
  EXPECT_THAT(told(result), ElementsAre("trip: traced_and_found at mine/journey"));
  EXPECT_THAT(texts(result.warnings), ElementsAre("trip keeps its new name: journey"));
  const UndoResult undone = undo(folders);
  EXPECT_EQ(undone.files_traced, 0u);
  EXPECT_EQ(texts(undone.errors), texts(result.warnings));
  // The folder goes back to the level it came from, but under the person's name: journey, not
  // trip.
  EXPECT_TRUE(fs::exists(folder / "journey/a"));
  // The last place that a sort has recorded is y/c, not the x/c of the session being checked. The
  // undo's error must name that one as well.
  EXPECT_EQ(check(file).operations.front().recorded_target, folder / "y/c") << "which it has left";
  EXPECT_THAT(texts(undo(file).errors), ElementsAre(testing::HasSubstr((folder / "y/c").native())));
}

// The three files are renamed into a folder that holds another file, into an empty one and into
// the top folder. In each case the file must go back to home under its new name.
TEST_F(UndoPreflightTest, AFileKeepsItsNewNameWhereverItsPersonHasPutIt) {
  for (const std::string part : {"one/", "two/"}) {  // The names aren't new to Quorva the second time.
    for (const char* file : {"home/a", "home/b", "home/c", "mine/other"}) put(part + file, file);
    fs::create_directory(folder / part / "empty");
    const std::string session = sort(
        {{part + "home/a", part + "x/a"}, {part + "home/b", part + "x/b"}, {part + "home/c", part + "x/c"}});
    move_by_hand(part + "x/a", part + "mine/new a");
    move_by_hand(part + "x/b", part + "empty/new b");
    move_by_hand(part + "x/c", part + "new c");
    const std::vector<std::string> names = {"a keeps its new name: new a", "b keeps its new name: new b",
                                            "c keeps its new name: new c"};
    EXPECT_EQ(texts(check(session).warnings), names);
    // The preflight keeps the order of the sort. The undo has to give the same sentences, but
    // their order is left open.
    EXPECT_THAT(texts(undo(session).errors), testing::UnorderedElementsAreArray(names));
    for (const char* file : {"new a", "new b", "new c"})
      EXPECT_TRUE(fs::exists(folder / part / "home" / file));
  }
}

// By hand, v's file leaves B/x for A/x, and then w's file takes the name B/x. The name x was given
// by the sort, but to v, so for w it is the person's choice and stays. For v it is no new name,
// and v goes back as v.
TEST_F(UndoPreflightTest, AFileKeepsANameThatTheSameSortHadGivenToOneThatIsElsewhere) {
  for (const char* file : {"w", "v", "A/a", "B/b"}) put(file, file);
  const std::string session = sort({{"w", "B/letter"}, {"v", "B/x"}});
  move_by_hand("B/x", "A/x");
  move_by_hand("B/letter", "B/x");
  EXPECT_THAT(texts(check(session).warnings), ElementsAre("w keeps its new name: x"));
  undo(session);
  EXPECT_THAT(tree(), ElementsAre("A/a: A/a", "B/b: B/b", "v: v", "x: w"));
}

// The person renames e to ee and l to ll, and the later sort carries both to y under those names.
// That the sort moved them last must not hide who renamed them.
TEST_F(UndoPreflightTest, ANameThatStaysIsToldThoughALaterSortHasMovedTheThing) {
  for (const char* file : {"e/e", "l"}) put(file, file);
  const std::string session = sort({{"e", "x/e"}, {"l", "x/l"}});
  move_by_hand("x/e", "x/ee");
  move_by_hand("x/l", "x/ll");
  sort({{"x/ee", "y/ee"}, {"x/ll", "y/ll"}});
  std::vector<std::string> names;
  // Other warnings may stand beside these, so only the sentences with this code are compared.
  for (const Sentence& each : check(session).warnings) {
    if (each.code == kKeepsNewName.code) names.push_back(each.text);
  }
  EXPECT_THAT(names, ElementsAre("e keeps its new name: ee", "l keeps its new name: ll"));
  const UndoResult undone = undo(session);
  EXPECT_THAT(texts(undone.errors), testing::UnorderedElementsAreArray(names));
  EXPECT_EQ(undone.files_traced, 2u);
  EXPECT_EQ(undone.folders_traced, 1u);
}

// The file from b is now c, and the file from a lies in b. The undo moves the second one home
// first, which empties b for the first, so b is no conflict as long as a is free.
TEST_F(UndoPreflightTest, APlaceThatTheUndoItselfFreesIsNotTaken) {
  put("a", "a");
  put("b", "b");
  const std::string session = sort({{"b", "c"}, {"a", "b"}});
  EXPECT_THAT(told(check(session)), ElementsAre("b: ok", "a: ok"));
  put("a", "new");  // Then the second file stays in the place of the first.
  EXPECT_THAT(told(check(session)), ElementsAre("b: conflict", "a: conflict"));
}

// In group 1 both old places are taken, in group 2 only that of the jpg, in group 3 both again,
// and 4 is a folder. The follower of each pair has no conflict of its own and waits for its
// leader, so four answers do for seven operations.
TEST_F(UndoPreflightTest, TellsWhatCanBeReplacedAndOneAnswerHoldsForAPhotoAndItsEdits) {
  const Moves moves = {{"1.jpg", "x/1.jpg"}, {"1.xmp", "x/1.xmp"}, {"2.jpg", "x/2.jpg"}, {"2.xmp", "x/2.xmp"},
                       {"3.cr2", "x/3.cr2"}, {"3.jpg", "x/3.jpg"}, {"4", "x/4"}};
  // "4" is sorted as a folder with one file in it, the others as files.
  for (const auto& [file, target] : moves) put(file == "4" ? "4/old" : file, "old");
  const std::string session = sort(moves);
  for (const char* file : {"1.jpg", "1.xmp", "2.jpg", "3.cr2", "3.jpg", "4/new"}) put(file, "new");

  const PreflightResult result = check(session);
  std::vector<std::string> told;
  std::vector<ConflictResolution> answers;
  for (const PreflightEntry& entry : result.operations) {
    // An entry that waits for nothing has an empty waits_for, which equals no id, so the search
    // then ends without a match.
    const auto is_photo = [&](const auto& each) { return each.operation_id == entry.waits_for; };
    const auto photo = std::ranges::find_if(result.operations, is_photo);
    if (photo != result.operations.end()) told.push_back(entry.file_name + " waits for " + photo->file_name);
    if (!entry.conflict_detail) continue;
    told.push_back(entry.file_name + (entry.conflict_detail->must_stay ? " goes beside" : " can replace"));
    // Overwriting is answered even where the entry says that the present file must stay. Those
    // come back beside it as "(restored)", and only 2.jpg is replaced.
    answers.push_back({entry.operation_id, UndoAction::kOverwrite});
  }
  EXPECT_THAT(told, ElementsAre("1.jpg goes beside", "1.xmp waits for 1.jpg", "2.jpg can replace",
                                "2.xmp waits for 2.jpg", "3.cr2 goes beside", "3.jpg waits for 3.cr2",
                                "4 goes beside"));
  EXPECT_THAT(result.warnings, IsEmpty());
  const auto size_there = [&](size_t i) {
    return result.operations.at(i).conflict_detail.value().existing_file_size;
  };
  EXPECT_EQ(size_there(0), 3u);
  EXPECT_EQ(size_there(6), std::nullopt) << "a folder";
  EXPECT_EQ(std::ranges::count(result.operations, true, &PreflightEntry::is_folder), 1);
  for (const bool are_chosen : {false, true}) {  // Who has chosen it need not be told.
    const UndoResult skipped = undo(session, are_chosen ? std::optional(UndoAction::kSkip) : std::nullopt);
    // All seven are skipped, even 2.xmp, whose old place is free, as it stays with its photo.
    // Without a chosen action each skipped one is reported as an error; with one, none is.
    EXPECT_EQ(skipped.files_skipped, moves.size());
    EXPECT_EQ(skipped.errors.size(), are_chosen ? 0 : moves.size());
  }
  UndoContext context = undo_search_roots({}, {});
  EXPECT_EQ(undo_session(*db, session, answers, context).files_restored, moves.size());
  EXPECT_THAT(tree(),
              ElementsAre("1 (restored).jpg: old", "1 (restored).xmp: old", "1.jpg: new", "1.xmp: new",
                          "2.jpg: old", "2.xmp: old", "3 (restored).cr2: old", "3 (restored).jpg: old",
                          "3.cr2: new", "3.jpg: new", "4 (restored)/old: old", "4/new: new"));
}

// No old place is taken here, and the files lie where the later run has put them. A skip given for
// the photo alone must still keep its xmp in y, while 2.jpg, which waits for nothing, goes home.
TEST_F(UndoPreflightTest, OneAnswerHoldsForAPhotoAndItsEditsThatALaterRunHasMovedOn) {
  for (const char* file : {"1.jpg", "1.xmp", "2.jpg"}) put(file, file);
  const std::string session = sort({{"1.jpg", "x/1.jpg"}, {"1.xmp", "x/1.xmp"}, {"2.jpg", "x/2.jpg"}});
  sort({{"x/1.jpg", "y/1.jpg"}, {"x/1.xmp", "y/1.xmp"}, {"x/2.jpg", "y/2.jpg"}});
  const PreflightResult result = check(session);
  const std::string photo = result.operations.at(0).operation_id;
  EXPECT_EQ(result.operations.at(1).waits_for, photo);
  EXPECT_EQ(result.operations.at(2).waits_for, std::nullopt);
  UndoContext context = undo_search_roots({}, {});
  EXPECT_EQ(undo_session(*db, session, {{photo, UndoAction::kSkip}}, context).files_skipped, 2u);
  EXPECT_THAT(tree(), ElementsAre("2.jpg: 2.jpg", "y/1.jpg: 1.jpg", "y/1.xmp: 1.xmp"));
}

TEST_F(UndoPreflightTest, TellsWhatMustStayAsItsFolderMayNotBeChanged) {
  for (const char* file : {"a", "open/b"}) put(file, file);
  const std::string session = sort({{"a", "x/a"}, {"open/b", "y/b"}});
  // The other user must be able to pass through each folder from the test folder up to the
  // sandbox, or the check would fail for a reason that isn't meant here.
  for (fs::path each = folder; each != sandbox_.path().parent_path(); each = each.parent_path())
    fs::permissions(each, fs::perms(0755));
  // These two are open to everyone, so b can leave y and go back to open. Only x, which may not be
  // written to, holds its file.
  for (const char* each : {"open", "y"}) fs::permissions(folder / each, fs::perms(0777));
  fs::permissions(folder / "x", fs::perms(0555));
  const PreflightResult result = as_another_user([&] { return check(session); });
  // Given back before anything is compared, so that the owner's check below and the later sort can
  // work in x again.
  fs::permissions(folder / "x", fs::perms(0755));
  EXPECT_THAT(told(result), ElementsAre("a: missing (must_stay)", "b: ok"));
  EXPECT_THAT(texts(result.warnings), ElementsAre(testing::EndsWith("/x/a: Permission denied")));
  EXPECT_EQ(result.operations[0].why_it_stays.text, result.warnings[0].text);
  EXPECT_THAT(told(check(session)), ElementsAre("a: ok", "b: ok"));

  const std::string moved = sort({{"x", "y/x"}});
  fs::permissions(folder, fs::perms(0777));
  // Both parents may be written to, but moving a folder to another parent also needs write
  // permission on the folder itself, as its ".." entry changes.
  fs::permissions(folder / "y/x", fs::perms(0555));
  const PreflightResult other = as_another_user([&] { return check(moved); });
  fs::permissions(folder / "y/x", fs::perms(0755));
  EXPECT_THAT(told(other), ElementsAre("x: missing (must_stay)"));
}

// The run "out" empties new and removes it, and undoing the sort of b leaves z with nothing in it.
// Neither folder can be moved back any more, so its present place is given as its destination and
// the undo restores nothing.
TEST_F(UndoPreflightTest, AFolderThatIsGoneHasNoWayToGo) {
  put("old/a", "a");
  const std::string moved = sort({{"old", "new"}});
  LedgerRun out(*db, {.id = "out", .folder = folder, .prompt = {}});
  out.move({.from = folder / "new/a", .to = folder / "x/a"});
  out.remove_left_folders({folder / "new"});
  out.close();
  put("b", "b");
  const std::string made = sort({{"b", "y/b"}}), renamed = sort({{"y", "z"}});
  undo(made);
  for (const std::string& run : {moved, renamed}) {
    const PreflightEntry entry = check(run).operations.at(0);
    EXPECT_EQ(entry.actual_location, entry.undo_destination);
    const std::vector<std::string> told = texts(check(run).warnings);
    // One sentence for the folder that went away with "out", none for the other.
    EXPECT_EQ(told.size(), run == moved);  // Which comes back when "out" is undone.
    const size_t entries = list_sort_history(db, {}).size();
    const UndoResult result = undo(run);
    EXPECT_EQ(result.files_restored, 0u);
    EXPECT_EQ(texts(result.errors), told);
    EXPECT_EQ(list_sort_history(db, {}).size(), entries);  // This undo has nothing to tell.
  }
  for (const HistoryEntry& entry : get_sort_history(*db, {}, {}, {}, {}).sessions) {
    if (entry.session.id == renamed) EXPECT_EQ(entry.ops_restored, 0);
  }
  // Ascending order puts the oldest session first, which is the move from old to new.
  const auto restored = [&] {
    return get_sort_history(*db, {}, {}, {}, "asc").sessions.front().ops_restored;
  };
  const auto is_said_to_be_back = [&] {
    return get_session_details(*db, moved, true).operations.at(0).operation.undone;
  };
  EXPECT_EQ(restored(), 0);
  EXPECT_FALSE(is_said_to_be_back());
  // This brings the file back to old, although the folder's own undo had nothing to move. Only now
  // does that move count as restored.
  undo("out");
  EXPECT_EQ(restored(), 1);
  EXPECT_TRUE(is_said_to_be_back());

  // The same folder is moved and really put back, and a merge removes it afterwards. This differs
  // from the case above, where the folder was gone before its undo.
  const std::string moved_again = sort({{"old", "later"}});
  undo(moved_again);
  LedgerRun merge(*db, {.id = "merge", .folder = folder, .prompt = {}});
  merge.move({.from = folder / "old/a", .to = folder / "x/a"});
  merge.remove_left_folders({folder / "old"});
  merge.close();
  EXPECT_EQ(get_sort_history(*db, {}, {}, {}, "asc").sessions.back().ops_restored, 0);  // The merge's own.
  const auto of_second_move = get_session_details(*db, moved_again, true).operations.at(0).operation;
  EXPECT_TRUE(of_second_move.undone);  // It was put back, whatever has removed it then.
}

// The folder x is made by one sort and renamed to y by the next, then deleted by the person. What
// has become of its file must not change the answer for the folder: a copy elsewhere or a file
// taken out doesn't mean that the folder still exists.
TEST_F(UndoPreflightTest, AFolderThatThePersonHasDeletedIsMissingThoughARunHadMadeIt) {
  const std::pair<const char*, std::function<void()>> fates_of_its_file[] = {
      {"gone with it", [] {}},
      {"only a copy is left elsewhere", [&] { fs::copy(folder / "y/a", sandbox_ / "a"); }},
      {"taken out, and can't go home",
       [&] {
         move_by_hand("y/a", "z/a");
         // Takes the file's old place, so it can't go home from z either.
         put("a", "another");
       }},
  };
  for (const auto& [name, happens] : fates_of_its_file) {
    SCOPED_TRACE(name);
    put("a", "a");
    sort({{"a", "x/a"}});
    const std::string moved = sort({{"x", "y"}});
    happens();
    fs::remove_all(folder / "y");
    UndoContext context = undo_search_roots({}, {});
    const RestoreResult all = restore_everything_sweep(*db, {}, context);
    EXPECT_EQ(all.files_failed + all.files_skipped, 2u);  // With the file.
    EXPECT_EQ(all.folders_not_found, 1u);
    EXPECT_THAT(told(check(moved)), ElementsAre("x: missing"));
    // The session has one operation, the folder, so files_failed takes in folders as well.
    EXPECT_EQ(undo(moved).files_failed, 1u);
    fs::remove_all(folder);
    fs::remove(sandbox_ / "a");
    // The sweep goes over the whole history, so sessions left from one round would add to the
    // counts of the next.
    Connection(db).batch("DELETE FROM file_operations; DELETE FROM sort_sessions");
  }
}

TEST_F(UndoPreflightTest, SaysWhyThereIsNothingToUndo) {
  put("a", "a");
  put("b", "b");
  const std::string session = sort({{"a", "x/a"}, {"b", "x/b"}});
  const std::string undo_id = undo(session).undo_session_id;
  const PreflightResult undone = check(session);
  EXPECT_FALSE(undone.can_proceed);
  const std::string when = *undone_session(db, session)->undone_at;
  EXPECT_THAT(texts(undone.blockers),
              ElementsAre("This was already undone on " + when + ". 2 files are back where they were."));
  // The key is left out of the JSON unless the check was stopped.
  EXPECT_EQ(json::to_json_value(undone).find("cancelled"), nullptr);

  // A session with no operations at all gets a blocker, whereas an undo's own id and an unknown id
  // below are errors.
  create_in_progress_session(db, "empty", folder.native(), {});
  add_session_counts(db, "empty", 0, 0, {});
  EXPECT_THAT(texts(check("empty").blockers),
              ElementsAre(testing::StartsWith("No file operations were recorded")));
  EXPECT_THROW(check(undo_id), Error);
  EXPECT_THROW(check("unknown"), Error);

  // The file lies again where the sort had put it, so the undone session can be undone once more,
  // but for this file alone: b is at home and isn't listed.
  move_by_hand("a", "x/a");  // It is sorted again, by hand.
  EXPECT_THAT(told(check(session)), ElementsAre("a: ok"));
  EXPECT_EQ(undo(session).files_restored, 1);
}

// The run is stopped before the check begins. The answer has to say so, and no time of a check may
// be stored, or the history would show a result that was never reached.
TEST_F(UndoPreflightTest, AStoppedCheckLeavesNoTrace) {
  put("a", "a");
  const std::string session = sort({{"a", "x/a"}});
  quorva::Run run;
  run.stop("enough");
  const PreflightResult result = check(session, run);
  EXPECT_EQ(result.cancelled, true);
  EXPECT_FALSE(result.can_proceed);
  EXPECT_THAT(result.operations, IsEmpty());
  EXPECT_EQ(list_sort_history(db, {}).at(0).last_preflight_at, std::nullopt);
}

// The file sorted into d can't go home, since a new one lies there. When d goes back to c it takes
// the file along, from d/a to c/a, and the person is told of both paths.
TEST_F(UndoPreflightTest, WhatStaysInAFolderThatGoesBackIsTold) {
  put("a", "a");
  put("c/b", "b");
  const std::string session = sort({{"c", "d"}, {"a", "d/a"}});
  put("a", "new");
  EXPECT_THAT(texts(check(session).warnings),
              ElementsAre((folder / "d/a").native() +
                          " can't go back yet. It stays in its folder, and will lie here: " +
                          (folder / "c/a").native()));
}

// The person puts all three files into out, which the undo turns back into in. a can't go home and
// travels along to in/a, b goes home, and c, recorded as coming from out/c, has to end in in/c.
TEST_F(UndoPreflightTest, TellsWhereAFileWillLieThatThePersonHasPutIntoAMovedFolder) {
  for (const char* file : {"a", "b", "in/c"}) put(file, file);
  const std::string session = sort({{"a", "x/a"}, {"b", "x/b"}, {"in", "out"}, {"out/c", "x/c"}});
  for (const char* file : {"a", "b", "c"}) move_by_hand(fs::path("x") / file, fs::path("out") / file);
  put("a", "new");

  const PreflightResult result = check(session);
  EXPECT_THAT(told(result), ElementsAre("a: conflict at out/a", "b: traced_and_found at out/b", "in: ok",
                                        "c: traced_and_found at out/c"));
  EXPECT_THAT(texts(result.warnings),
              ElementsAre((folder / "out/a").native() +
                          " can't go back yet. It stays in its folder, and will lie here: " +
                          (folder / "in/a").native()));
  EXPECT_EQ(result.operations.back().undo_destination, folder / "in/c");
  undo(session);
  EXPECT_THAT(tree(), ElementsAre("a: new", "b: b", "in/a: a", "in/c: in/c"));
}

// The place of the folder docs is now held by a file, so neither docs nor docs/old can be made
// again. The preflight has to find this without trying the moves, and c, which needs neither,
// stays ok.
TEST_F(UndoPreflightTest, PromisesNoFileWhoseFolderHasLostItsPlaceToAFile) {
  for (const char* file : {"docs/a", "docs/old/b", "c"}) put(file, file);
  const std::string session = sort({{"docs/a", "x/a"}, {"docs/old/b", "x/b"}, {"c", "x/c"}});
  fs::remove_all(folder / "docs");
  put("docs", "a file");
  const PreflightResult result = check(session);
  EXPECT_THAT(told(result), ElementsAre("a: missing (must_stay)", "b: missing (must_stay)", "c: ok"));
  EXPECT_THAT(
      texts(result.warnings),
      ElementsAre(testing::HasSubstr("/x/a: Cannot create directory: " + (folder / "docs").native()),
                  testing::HasSubstr("/x/b: Cannot create directory: " + (folder / "docs/old").native())));
  EXPECT_EQ(undo(session).files_failed, 2u);
  EXPECT_THAT(tree(), ElementsAre("c: c", "docs: a file", "x/a: docs/a", "x/b: docs/old/b"));
}

// The later sort has moved the whole folder Paper, so the file is traced to Office/Paper/a. That
// it can't go home outweighs the later sort as its status, and the sentence names the place where
// it lies now.
TEST_F(UndoPreflightTest, TellsWhyAFileMustStayThatALaterRunHasMovedOn) {
  put("House/a", "a");
  put("Office/b", "b");
  const std::string session = sort({{"House/a", "Paper/a"}});
  fs::remove(folder / "House");
  put("House", "a file in the place of its folder");
  sort({{"Paper", "Office/Paper"}});
  const PreflightResult result = check(session);
  EXPECT_THAT(told(result), ElementsAre("a: missing (must_stay) at Office/Paper/a"));
  EXPECT_THAT(texts(result.warnings),
              ElementsAre(testing::HasSubstr("Office/Paper/a: Cannot create directory")));
}

// The file is in a folder that isn't going back, so it stays exactly where it is. Unlike a file in
// a moved folder, it has no new place that needs a warning.
TEST_F(UndoPreflightTest, AFileThatStaysWhereThePersonHasPutItGoesNowhere) {
  put("a", "a");
  put("y/b", "b");
  const std::string session = sort({{"a", "x/a"}});
  move_by_hand("x/a", "y/a");
  put("a", "new");
  const PreflightResult result = check(session);
  EXPECT_THAT(told(result), ElementsAre("a: conflict at y/a"));
  EXPECT_THAT(result.warnings, IsEmpty());
}

// The person moves x to y and puts a file with the same text in the old place. The same content
// must not make it pass for the sorted file: the sorted one is still traced to y/a, and its old
// place is taken.
TEST_F(UndoPreflightTest, ACopyInItsPlaceIsNotSaidToBeOfAnotherSort) {
  put("a", "a");
  const std::string session = sort({{"a", "x/a"}});
  move_by_hand("x", "y");
  put("a", "a");
  const PreflightResult result = check(session);
  EXPECT_THAT(told(result), ElementsAre("a: conflict at y/a"));
  EXPECT_THAT(texts(result.warnings), IsEmpty());

  const std::string later = sort({{"y/a", "z/a"}});  // "Put everything back" would take it past that place.
  // Takes the place from which the later sort had moved the file, so undoing that sort meets a
  // conflict of its own.
  put("y/a", "mine");
  EXPECT_THAT(told(check(later)), ElementsAre("a: conflict"));
  EXPECT_THAT(texts(check(later).warnings), IsEmpty());
}

}  // namespace
}  // namespace quorva
