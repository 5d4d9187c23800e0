/*
 * Runs the history commands through a command table on real files in a sandbox and a real
 * database. A test puts files, sorts them as a recorded run, often changes the folder by hand,
 * then calls a command and checks its JSON answer, the files and the events. The fixture receives
 * the events itself: send_text() collects them in heard and passes them to on_event, through which
 * a test looks at the state in the middle of an undo.
 */
#include "history/commands.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <atomic>
#include <filesystem>
#include <mutex>
#include <optional>
#include <thread>

#include "base/clock.h"
#include "bridge/commands.h"
#include "files/paths/watched_folders.h"
#include "history/history_lists.h"
#include "history/undo/file_revert.h"
#include "history/undo/undo_run.h"
#include "json/members.h"
#include "tests/bridge/run_command.h"
#include "tests/history/undo_test_base.h"

namespace quorva {
namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

class HistoryCommandsTest : public UndoTestBase, public Events {
 protected:
  HistoryCommandsTest() {
    table.manage(*db);
    table.manage(spaces);
    add_task_commands(table);
    add_history_commands(table);
    table.open();
  }

  void send_text(std::string_view event, std::string payload) override {
    // The lock is held while on_event runs, so events are handled one at a time. A handler must
    // not send an event itself or wait for something that does: std::mutex cannot be locked twice,
    // and the wait would not end.
    std::lock_guard lock(mutex);
    heard.push_back(std::string(event) + " " + payload);
    if (on_event) on_event(heard.back());
  }
  std::string call(const char* command, const json::Value::Object& arguments = {}) {
    return run_command(table, command, json::to_json_string(arguments));
  }

  std::mutex mutex;
  std::vector<std::string> heard;
  std::function<void(const std::string&)> on_event;
  WatchedFolders spaces;
  // Declared last and so destroyed first, while the mutex, the list and the handler that
  // send_text() uses still exist.
  CommandTable table{*this};
};

TEST_F(HistoryCommandsTest, AllIsPutBackThatWasPromisedAndTheRestIsNamedWithItsPlace) {
  for (const char* file : {"a", "b", "c", "d", "e", "f"}) put(file, file);
  sort({{"a", "x/a"}, {"b", "x/b"}, {"c", "x/c"}, {"d", "x/d"}, {"e", "x/e"}, {"f", "x/f"}});
  move_by_hand("x/b", "y/b");             // It is found, and comes back.
  move_by_hand("x/c", "../elsewhere/c");  // Out of the sorted folder: it stays.
  std::filesystem::remove(folder / "x/d");
  // The old place of e is taken by another file now, so the sorted one stays at x/e and is named
  // there.
  put("e", "new");
  move_by_hand("x/f", "f");  // It is at home already.

  // The preview has to come first, as the restore changes what it looks at. Both must count 2,
  // which are a and b, and both must name c, d and e.
  const json::Value promised = json::parse(call("preview_restore_everything"));
  const json::Value result = json::parse(call("restore_everything"));
  EXPECT_EQ(json::to_json_string(*promised.find("filesReady")), "2");
  EXPECT_EQ(json::to_json_string(*result.find("filesRestored")), "2");
  const std::string stays = json::to_json_string(*result.find("errors"));
  EXPECT_THAT(stays, HasSubstr((folder.parent_path() / "elsewhere/c").native()));
  EXPECT_THAT(stays, HasSubstr((folder / "x/d").native()));
  EXPECT_THAT(stays, HasSubstr((folder / "x/e").native()));
  const auto sorted = [](const json::Value& list) {
    std::vector<std::string> all;
    for (const json::Value& each : *list.find("errors")->get<json::Value::Array>())
      all.push_back(json::to_json_string(each));
    // The order of the errors is no part of the promise, so both lists are sorted before they are
    // compared.
    std::ranges::sort(all);
    return all;
  };
  EXPECT_EQ(sorted(promised), sorted(result));
}

TEST_F(HistoryCommandsTest, PagesHearOfAnUndoFromItsBeginToItsEnd) {
  put("a", "a");
  const std::string session = sort({{"a", "x/a"}});
  const FixedClock clock(wall_now());  // Progress is told so many times in a second.
  std::vector<std::string> running;
  // Asks in the middle of each event whether an undo is registered. The last event must find it
  // free, or a page that starts another undo on hearing of the end would be refused.
  on_event = [&](const std::string&) { running.push_back(current_running_undo(*db) ? "runs" : "free"); };

  const std::string result = call("execute_undo", {{"sessionId", session}, {"taskId", "t"}});
  EXPECT_EQ(json::Members(result).read<int>("filesRestored"), 1);
  ASSERT_THAT(
      heard,
      ElementsAre(
          StartsWith(R"(undo-run-changed {"running":true,"kind":"session","taskId":"t","sessionId":")"),
          R"(undo-progress {"taskId":"t","phase":"restoring","processed":0,"total":1})",
          R"(undo-progress {"taskId":"t","phase":"restoring","processed":1,"total":1})",
          R"(undo-progress {"taskId":"t","phase":"restoring","processed":1,"total":1})",
          R"(undo-run-changed {"running":false})"));
  EXPECT_THAT(running, ElementsAre("runs", "runs", "runs", "runs", "free"));
  EXPECT_EQ(call("get_running_undo"), "null");
}

TEST_F(HistoryCommandsTest, ACopyThatWasDeletedBeforeTheUndoIsNotRestored) {
  // The file "kept" is not moved at all: it is the one that the three copies are the same as.
  for (const char* copy : {"kept", "deleted", "taken home", "put back"}) put(copy, "same");
  const std::string session = sort({{"deleted", "_Duplicates/deleted"},
                                    {"taken home", "_Duplicates/taken home"},
                                    {"put back", "_Duplicates/put back"}},
                                   "duplicate_move");
  std::filesystem::remove(folder / "_Duplicates/deleted");
  move_by_hand("_Duplicates/taken home", "taken home");
  std::vector<size_t> left;
  on_event = [&](const std::string& event) {
    if (event.find("restoring") != event.npos)
      left.push_back(std::ranges::count(list_session_operations(db, session), false, &FileOperation::undone));
  };
  call("execute_undo", {{"sessionId", session}});
  EXPECT_EQ(left.at(0), 2u);                     // A kill from then on leaves only these to put back.
  std::filesystem::remove(folder / "put back");  // Later: it had been back.
  EXPECT_THAT(call("get_sort_history"), HasSubstr(R"("opsTotal":3,"opsRestored":2,)"));
  EXPECT_THAT(call("get_sort_history"), HasSubstr(R"("copiesDeleted":1)"));
  std::vector<std::string> back;
  for (const SessionOperation& row : get_session_details(*db, session, true).operations)
    if (row.operation.undone) back.push_back(short_path(row.current_path));
  // "deleted" is missing here: its row stays unmarked, since nothing came back.
  EXPECT_THAT(back, ElementsAre("taken home", "put back"));
}

TEST_F(HistoryCommandsTest, ACopyThatWasSortedBeforeItWasSetAsideIsNotMissedThere) {
  for (const char* file : {"kept", "copy"}) put(file, "same");
  const std::string older = sort({{"kept", "x/kept"}, {"copy", "x/copy"}});
  sort({{"x/copy", "_Duplicates/copy"}}, "duplicate_move");
  // The copy vanishes from the place that the later run gave it. An undo of the older run has to
  // follow both moves, x/copy and then _Duplicates/copy, to see that a copy was deleted; otherwise
  // it would count as a failure.
  std::filesystem::remove(folder / "_Duplicates/copy");
  EXPECT_THAT(call("execute_undo", {{"sessionId", older}}),
              AllOf(HasSubstr(R"("filesRestored":1)"), HasSubstr(R"("filesAlreadyDeleted":1)"),
                    HasSubstr(R"("filesFailed":0)")));
  EXPECT_THAT(call("get_sort_history", {{"order", "asc"}}),
              AllOf(HasSubstr(R"("opsTotal":2,"opsRestored":1,)"), HasSubstr(R"("copiesDeleted":1)")));
  const SessionDetails told = get_session_details(*db, older, true);
  const std::string gone = (folder / "_Duplicates/copy").native();
  // For a file that is gone the last known place is told, here the one from the later run, and the
  // reason names the same path.
  EXPECT_EQ(told.operations.at(1).current_path, gone);
  EXPECT_EQ(told.operations.at(1).why_it_stays.text, "File not found: " + gone);
}

TEST_F(HistoryCommandsTest, ACopyThatWasSetAsideAgainAfterItsUndoIsNotCalledDeleted) {
  for (const char* file : {"undone", "by hand"}) put(file, "same");
  const std::string undone = sort({{"undone", "x/undone"}});
  const std::string by_hand = sort({{"by hand", "_Duplicates/by hand"}}, "duplicate_move");
  // The person takes this copy home before the undo. The undo has nothing left to move, but still
  // counts it as restored, so both runs end with one file restored.
  move_by_hand("_Duplicates/by hand", "by hand");
  for (const std::string& run : {undone, by_hand}) call("execute_undo", {{"sessionId", run}});
  const std::string later =
      sort({{"undone", "_Duplicates/undone"}, {"by hand", "_Duplicates/by hand"}}, "duplicate_move");
  // Reads the numbers of one run anew each time: files restored, then copies deleted. Calling it
  // again after further runs shows whether they change what is told of an older one.
  const auto told = [&](const std::string& run) {
    const auto all = get_sort_history(*db, {}, {}, {}, {}).sessions;
    const auto entry = std::ranges::find(all, run, [](const HistoryEntry& each) { return each.session.id; });
    return std::pair<int, int>(entry->ops_restored, entry->copies_deleted);
  };
  EXPECT_EQ(told(undone), std::pair(1, 0));
  EXPECT_EQ(told(by_hand), std::pair(1, 0));
  EXPECT_TRUE(get_session_details(*db, undone, true).operations.at(0).operation.undone);

  std::filesystem::remove(folder / "_Duplicates/undone");
  call("execute_undo", {{"sessionId", later}});
  EXPECT_EQ(told(undone), std::pair(1, 0));  // It had been back.
  // Of the two files in this run "by hand" goes back and "undone" was deleted, which gives 1 and
  // 1. The deletion counts for this run alone.
  EXPECT_EQ(told(later), std::pair(1, 1));
}

TEST_F(HistoryCommandsTest, AFileThatWasMergedAndThenSortedIsOneFileWhereverItIsCounted) {
  for (const char* file : {"Tax old/a", "Tax old/b", "Tax old/c", "d"}) put(file, file);
  const std::string session =
      sort({{"Tax old/a", "Tax/a"}, {"Tax old/b", "Tax/b"}, {"Tax old/c", "Tax/c"}}, "consolidate");
  // With continues set, the rows are added to the session of the merge. It then has 3 + 3 = 6 rows
  // for 4 files, because a and b were moved twice.
  LedgerRun more(*db, {.id = session, .folder = folder, .prompt = {}, .continues = true});
  for (const auto& [from, to] : Moves{{"Tax/a", "x/a"}, {"Tax/b", "x/b"}, {"d", "x/d"}})
    more.move({.from = folder / from, .to = folder / to});
  more.close();
  std::filesystem::remove(folder / "x/b");

  const json::Value check = json::parse(call("preflight_undo", {{"sessionId", session}}));
  EXPECT_EQ(check.count_at("/totalOperations"), 4u);
  heard.clear();
  EXPECT_THAT(call("execute_undo", {{"sessionId", session}}), HasSubstr(R"("filesRestored":3,)"));
  // The last event tells that the undo is over, so the one before it is the last progress. Its
  // total is 3 and not 4, as x/b is gone and cannot be put back.
  EXPECT_THAT(heard.at(heard.size() - 2), HasSubstr(R"("processed":3,"total":3})"));
  EXPECT_THAT(call("get_sort_history", {{"order", "asc"}}), HasSubstr(R"("opsTotal":4,"opsRestored":3,)"));
  // The session has put this file back already, so a later move must not change the place that its
  // entry tells.
  sort({{"Tax old/a", "y/a"}});
  std::vector<std::string> places;
  for (const SessionOperation& row : get_session_details(*db, session, true).operations)
    places.push_back(short_path(row.current_path));
  // Each file is told once, at the position of its last move: c has only row 3, a and b have rows
  // 4 and 5, and d has row 6.
  EXPECT_THAT(places, ElementsAre("Tax old/c", "Tax old/a", "x/b", "d"));
}

TEST_F(HistoryCommandsTest, FilesWhoseRowsAreLostDoNotCountAsRestored) {
  for (const char* file : {"a", "b", "c", "d"}) put(file, file);
  const std::string session = sort({{"a", "x/a"}, {"b", "x/b"}, {"c", "x/c"}, {"d", "x/d"}});
  const auto lose = [&](const char* file) {
    Connection(*db).run("DELETE FROM file_operations WHERE session_id = ? AND file_name = ?", session, file);
  };
  const auto told = [&] {
    // The oldest entry comes first, so the first one is the sort even after the undo has been
    // recorded.
    const json::Value entry = json::parse(call("get_sort_history", {{"order", "asc"}}));
    const auto number = [&](const char* name) {
      // A number that the answer leaves out reads as 0 here.
      return entry.count_at(std::string("/sessions/0/") + name).value_or(0);
    };
    return std::vector<uint64_t>{number("opsTotal"), number("opsRestored"), number("opsLost")};
  };
  EXPECT_THAT(told(), ElementsAre(4, 0, 0));
  lose("b");
  lose("c");
  EXPECT_THAT(told(), ElementsAre(4, 0, 2));
  call("execute_undo", {{"sessionId", session}});
  // Only a and d still have rows to undo. The two lost files stay in the total of 4, but must not
  // be added to the restored ones.
  EXPECT_THAT(told(), ElementsAre(4, 2, 2));
  lose("a");  // It is back, and the undo still tells so.
  EXPECT_THAT(told(), ElementsAre(4, 2, 2));
  lose("d");
  // With the last row gone the total falls to 0, while the numbers of restored and lost files stay
  // as they were.
  EXPECT_THAT(told(), ElementsAre(0, 2, 2));
}

TEST_F(HistoryCommandsTest, AFolderThatARunHasRemovedIsNotSaidToBeLookedFor) {
  put("letters/a", "a");
  put("photos/b", "b");
  LedgerRun run(*db, {.id = random_uuid(), .folder = folder, .prompt = {}});
  run.move({.from = folder / "photos", .to = folder / "old/photos"});
  run.move({.from = folder / "letters/a", .to = folder / "x/a"});
  // The folder that a came from is now missing, but the run itself records its removal. So there
  // is nothing to look for, and the first check must tell no search.
  run.remove_left_folders({folder / "letters"});
  const std::string session = run.close().session_id;
  const auto is_searching = [&] {
    heard.clear();
    call("preflight_undo", {{"sessionId", session}});
    return std::ranges::count_if(heard,
                                 [](const auto& event) { return event.find("searching") != event.npos; }) > 0;
  };
  EXPECT_FALSE(is_searching());
  // Now the person has moved a folder, and no row says where to. It has to be looked for, and that
  // is told.
  move_by_hand("old/photos", "x/holidays");
  EXPECT_TRUE(is_searching());
}

TEST_F(HistoryCommandsTest, TheEndOfAnUndoIsToldBeforeTheNextOne) {
  TaskList tasks;
  std::vector<std::string> told;
  std::mutex telling;
  std::atomic<bool> has_next = false;
  // Makes the context of one undo, whose events are written down under its name. An event with
  // "running":true is a beginning, and any other is an end.
  const auto start = [&](const std::string& name) {
    return undo_search_roots(
        tasks.start(name,
                    [&, name](std::string_view, const std::string& payload) {
                      const bool begins = payload.starts_with(R"({"running":true)");
                      if (name == "first" && !begins) {
                        // Holds back the end of the first undo until the second has got its turn.
                        // The first must therefore be released before its end is told, or this
                        // would wait forever.
                        has_next.wait(false);
                        std::this_thread::sleep_for(std::chrono::milliseconds(20));  // It would tell by then.
                      }
                      // Locked only after the wait, so that the second undo is not kept from
                      // writing by this lock. If it told its beginning too early, the list would
                      // show it.
                      const std::lock_guard lock(telling);
                      told.push_back(name + (begins ? " begins" : " ends"));
                    }),
        spaces);
  };
  UndoContext first = start("first");
  first.running = begin_undo_run(*db, UndoKind::kSession, "first", std::nullopt);
  // Kept in an optional so that reset() can end the announcement at a chosen moment, while the
  // other thread is already trying.
  std::optional<AnnouncedUndo> announced(std::in_place, first);
  std::thread impatient([&] {
    UndoContext second = start("second");
    // begin_undo_run() throws as long as the first undo is registered, so the thread tries again
    // until it gets through.
    while (!second.running) {
      try {
        second.running = begin_undo_run(*db, UndoKind::kSession, "second", std::nullopt);
      } catch (const Error&) {
        std::this_thread::yield();
      }
    }
    has_next = true;
    has_next.notify_all();
    // Lives to the end of the lambda, so this one object tells both the beginning and the end of
    // the second undo.
    const AnnouncedUndo announced(second);
  });
  announced.reset();
  impatient.join();
  EXPECT_THAT(told, ElementsAre("first begins", "first ends", "second begins", "second ends"));
}

TEST_F(HistoryCommandsTest, AnUndoCountsNoFileBeforeItIsBack) {
  const std::vector<std::string> files{"a", "b", "c"};
  for (const std::string& file : files) put(file, file);
  const std::string session = sort({{"a", "x/a"}, {"b", "x/b"}, {"c", "x/c"}});
  FixedClock clock(wall_now());
  std::vector<int> counts;
  on_event = [&](const std::string& event) {
    clock.advance(std::chrono::seconds{1});  // No report comes too early to be told.
    if (!event.starts_with("undo-progress")) return;
    // An event is its name, a space and the JSON, so the JSON starts at the first brace.
    counts.push_back(json::Members(std::string_view(event).substr(event.find('{'))).read<int>("processed"));
    // Compares the number told with the files that are really at home at this moment. Fewer may be
    // told than are back, but never more.
    EXPECT_LE(counts.back(), std::ranges::count_if(files, [&](const std::string& file) {
                return std::filesystem::exists(folder / file);
              }));
  };
  call("execute_undo", {{"sessionId", session}, {"taskId", "t"}});
  // The same number may be told more than once, so the list must contain 0 to 3 but may be longer.
  EXPECT_THAT(counts, testing::IsSupersetOf({0, 1, 2, 3}));
}

TEST_F(HistoryCommandsTest, OfARestoreOfEverythingPagesHearHowManyFilesAreBack) {
  for (const char* file : {"a", "b", "c"}) put(file, file);
  sort({{"a", "x/a"}, {"b", "x/b"}});
  sort({{"c", "x/c"}});
  const FixedClock clock(wall_now());
  EXPECT_THAT(call("restore_everything", {{"folder", folder.native()}, {"taskId", "t"}}),
              HasSubstr("Put back 3 files from 2 changes."));
  // Two runs are undone as one undo: it has one beginning and one end, and its progress counts
  // across both, 2 + 1 = 3 files.
  ASSERT_EQ(heard.size(), 5u);
  EXPECT_THAT(heard.front(), HasSubstr(R"("kind":"restore_everything","taskId":"t","sessionId":null)"));
  EXPECT_EQ(heard[3], R"(undo-progress {"taskId":"t","phase":"restoring","processed":3,"total":3})");
}

TEST_F(HistoryCommandsTest, AnUndoWithoutANameCanBeStoppedByTheOneThatIsTold) {
  for (const char* file : {"a", "b"}) put(file, file);
  const std::string session = sort({{"a", "x/a"}, {"b", "x/b"}});
  std::future<CommandAnswer> stopped;
  on_event = [&](const std::string& event) {
    // Only the first event starts the cancelling. From then on the future is valid, and later
    // events pass through.
    if (stopped.valid()) return;
    const json::Members undo(std::string_view(event).substr(event.find('{')));
    EXPECT_THAT(undo.read<std::string>("taskId"), StartsWith("undo-"));
    stopped = start_command(
        table, "cancel_sort_task",
        json::to_json_string(json::Value::Object{{"taskId", undo.read<std::string>("taskId")}}));
    // The undo is waiting in this event, so the cancelling is done before it can move a file. That
    // is why both files are still in x.
    stopped.wait();
  };
  // A blank task name counts as none. The undo then makes a name of its own, beginning with
  // "undo-", and tells it in its first event.
  EXPECT_THAT(call("execute_undo", {{"sessionId", session}, {"taskId", " "}}),
              HasSubstr(R"("cancelled":true)"));
  EXPECT_THAT(tree(), ElementsAre("x/a: a", "x/b: b"));
}

TEST_F(HistoryCommandsTest, WhatCannotBeUndoneIsRefusedAndLeavesOthersFree) {
  put("a", "a");
  put("b", "b");
  const std::string undone = sort({{"a", "x/a"}});
  const std::string undo_id = undo(undone).undo_session_id;
  // This run is not closed, so its session stays open while the cases are tried.
  LedgerRun left_open(*db, {.id = "open", .folder = folder, .prompt = {}});
  create_in_progress_session(db, "empty", folder.native(), {});
  add_session_counts(db, "empty", 0, 0, {});
  const std::pair<std::string, const char*> cases[] = {
      {undone, "This session has already been undone."}, {undo_id, "This entry is the undo itself"},
      {"open", "Make room and start Quorva again"},      {"empty", "No operations found for this session."},
      {"unknown", "History has no such entry."},
  };
  for (const auto& [session, reason] : cases) {
    EXPECT_THAT(call("execute_undo", {{"sessionId", session}}), HasSubstr(reason));
    // A refused undo must give its turn back at once, or the next case would be refused because
    // another undo is running.
    EXPECT_EQ(current_running_undo(*db), nullptr) << reason;
  }
  // While this object lives, a move counts as running. The session "open" is then refused for that
  // reason and no longer for being left open, so the check for running work comes first.
  const auto moving = begin_file_operation(*db, FileOperationKind::kMove);
  for (const char* command : {"preflight_undo", "execute_undo"})
    EXPECT_THAT(call(command, {{"sessionId", "open"}}), HasSubstr("is still running. Wait for it to finish"));
  EXPECT_EQ(call("restore_everything"),
            R"(refused: "A move is still running. Wait for it to finish, then undo. Nothing was changed.")");
}

TEST_F(HistoryCommandsTest, HistoryIsRead) {
  put("50%.pdf", "a");
  put("b", "b");
  const std::string first = sort({{"50%.pdf", "x/50%.pdf"}, {"b", "x/b"}});
  // Moves the whole folder x, so both files get a new place through a single row that names
  // neither of them.
  sort({{"x", "y"}});

  const json::Value page = json::parse(call("get_sort_history", {{"limit", 1}, {"order", "asc"}}));
  EXPECT_EQ(*page.text_at("/sessions/0/id"), first);
  // The page holds one entry because of the limit, but the total counts both.
  EXPECT_EQ(page.count_at("/total"), 2u);
  EXPECT_EQ(json::parse(call("get_session_details", {{"sessionId", first}})).count_at("/operationCount"), 2u);

  // Blanks around the query do not count, and a part from the middle of the name is enough: "0%."
  // is found in "50%.pdf".
  const json::Value moves = json::parse(call("find_file_moves", {{"query", " 0%. "}}));
  EXPECT_EQ(moves.find("matches")->get<json::Value::Array>()->size(), 1u);
  EXPECT_EQ(*moves.text_at("/matches/0/currentPath"), (folder / "y/50%.pdf").native());
  EXPECT_EQ(*moves.at("/matches/0/currentPathExists"), json::Value(true));

  const json::Value past =
      json::parse(call("get_file_history_by_path", {{"filePath", (folder / "y/b").native()}}));
  EXPECT_EQ(past.count_at("/historyCount"), 2u);
  // The second step of b is the move of its folder, so the entry tells the folder that was moved,
  // x.
  EXPECT_EQ(*past.text_at("/history/1/folderSourcePath"), (folder / "x").native());

  EXPECT_EQ(call("check_sort_repeat", {{"folderPath", folder.native()}, {"prompt", "By year"}}),
            R"({"folderMatchCount":1,"promptMatchCount":0,"shouldSuggestAutomation":true})");
  // Three moves in two sorts, yet two files: the move of the folder adds a sort but no file.
  EXPECT_EQ(call("get_usage_digest"), R"({"filesLast30d":2,"sortsLast30d":2,"automatedFilesLast30d":0})");
  put("copy", "b");
  // This run has the very prompt that is asked for below. As a duplicate_move it must not count,
  // so the answer stays the same, with 0 matches for the prompt.
  LedgerRun copies(*db,
                   {.id = "copies", .folder = folder, .prompt = "By year", .operation = "duplicate_move"});
  copies.move({.from = folder / "copy", .to = folder / "_Duplicates/copy"});
  copies.close();
  EXPECT_EQ(call("check_sort_repeat", {{"folderPath", folder.native()}, {"prompt", "By year"}}),
            R"({"folderMatchCount":1,"promptMatchCount":0,"shouldSuggestAutomation":true})");
}

TEST_F(HistoryCommandsTest, ANameThatAFileHadOnItsWayIsNoPlaceToGoBackTo) {
  put("taxes.txt", "a");
  const std::string session = "sort";
  LedgerRun run(*db, {.id = session, .folder = folder, .prompt = {}});
  // The new folder has the name of the file itself, so the file has to step aside before the
  // folder can be made. That takes two moves for one file.
  run.move({.from = folder / "taxes.txt", .to = folder / "taxes (moving).txt"});
  run.move({.from = folder / "taxes (moving).txt", .to = folder / "taxes.txt/taxes.txt"});
  run.close(1);
  const json::Value past = json::parse(
      call("get_file_history_by_path", {{"filePath", (folder / "taxes.txt/taxes.txt").native()}}));
  const json::Value details = json::parse(call("get_session_details", {{"sessionId", session}}));
  EXPECT_EQ(json::parse(call("get_sort_history")).count_at("/sessions/0/opsTotal"), 1u);
  const json::Value found = json::parse(call("find_file_moves", {{"query", "taxes"}}));
  // All three answers must join the two moves into one row that starts at taxes.txt. The name in
  // between must not show up as a source.
  for (const json::Value* rows : {past.find("history"), details.find("operations"), found.find("matches")}) {
    ASSERT_EQ(rows->get<json::Value::Array>()->size(), 1u);
    EXPECT_EQ(*rows->text_at("/0/sourcePath"), (folder / "taxes.txt").native());
  }
}

TEST_F(HistoryCommandsTest, AnEntryTellsWhereItsFilesLieByNow) {
  // "in/more" is not sorted, so the folder "in" still has a file in it when it is renamed.
  for (const char* file : {"in/left", "in/dragged", "in/beside", "in/again", "in/more"}) put(file, file);
  const std::string session = sort({{"in/left", "x/left"},
                                    {"in/dragged", "x/dragged"},
                                    {"in/beside", "x/beside"},
                                    {"in/again", "x/again"}});
  move_by_hand("in", "home");
  move_by_hand("x/dragged", "y/dragged");
  move_by_hand("x", "papers");
  for (const char* file : {"home/left", "home/dragged", "home/beside"}) put(file, "another");
  std::vector<ConflictResolution> answers;
  for (const FileOperation& row : list_session_operations(db, session)) {
    // Only "beside" gets an answer for its taken place: it may come back under another name.
    // "left" and "dragged" have the same conflict without an answer, so they stay.
    if (row.file_name == "beside") answers.push_back({row.id, UndoAction::kRename});
  }
  UndoContext context = undo_search_roots({}, {});
  EXPECT_EQ(undo_session(*db, session, answers, context).files_restored, 2u);
  // A later run takes this file on after the undo. The older entry must still tell home/again,
  // where its undo had put it.
  sort({{"home/again", "z/again"}});

  const auto paths = [&](const json::Value& answer, const char* list) {
    std::vector<std::string> paths;
    for (const json::Value& row : *answer.find(list)->get<json::Value::Array>())
      paths.push_back(short_path(*row.text_at("/currentPath")));
    return paths;
  };
  const json::Value details =
      json::parse(call("get_session_details", {{"sessionId", session}, {"findsFiles", true}}));
  const json::Value of_none =  // Damage can cost an entry that a chat still shows.
      json::parse(call("get_session_details", {{"sessionId", "unknown"}, {"findsFiles", true}}));
  // An unknown session gives an empty entry here, whereas execute_undo refuses it.
  EXPECT_EQ(of_none.count_at("/operationCount"), 0u);
  EXPECT_THAT(paths(details, "operations"),
              ElementsAre("papers/left", "y/dragged", "home/beside (restored)", "home/again"));
  EXPECT_THAT(paths(json::parse(call("find_file_moves", {{"query", "left"}})), "matches"),
              ElementsAre("papers/left"));
}

TEST_F(HistoryCommandsTest, AnEntryTellsWhyItsFilesStayAsTheUndoDid) {
  const Moves moves = {{"back", "x/back"},
                       {"gone", "x/gone"},
                       {"taken", "x/taken"},
                       {"away", "x/away"},
                       {"removed", "x/removed"}};
  // "removed" is a folder with one file in it, so the run moves it as a folder; the other four are
  // plain files.
  for (const auto& [file, target] : moves) put(file == "removed" ? "removed/in" : file, file);
  const std::string session = sort(moves);
  LedgerRun later(*db, {.id = random_uuid(), .folder = folder, .prompt = {}});
  later.move({.from = folder / "x/removed/in", .to = folder / "y/in"});
  // The later run empties x/removed and takes it away, so the undo of the first run finds no
  // folder to move back.
  later.remove_left_folders({folder / "x/removed"});
  later.close();
  std::filesystem::remove(folder / "x/gone");
  put("taken", "new");
  move_by_hand("x/away", "../away");
  const auto told = [&] {
    std::vector<std::string> told;
    for (const SessionOperation& row : get_session_details(*db, session, true).operations) {
      if (!row.operation.undone) told.push_back(row.why_it_stays.text);
    }
    return told;
  };
  EXPECT_THAT(told(), testing::Each("")) << "Nobody has tried.";
  const std::vector<std::string> errors = texts(undo(session).errors);
  // The entry must give the same reasons as the undo did, word for word, for the 4 rows that stay.
  // "back" has returned and is left out.
  EXPECT_THAT(told(), testing::UnorderedElementsAreArray(errors));
  EXPECT_THAT(told(), testing::AllOf(testing::SizeIs(4), testing::Not(testing::Contains(""))));
  // With its old place free again, "taken" can go home. A run that is only partly undone may be
  // undone once more, and 4 - 1 = 3 reasons remain.
  std::filesystem::remove(folder / "taken");
  undo(session);
  EXPECT_THAT(told(), testing::SizeIs(3));
}

TEST_F(HistoryCommandsTest, TheHistoryOfAFileIsFoundAfterThePersonHasRenamedItsFolder) {
  for (const char* file : {"docs/a", "b", "in/c"}) put(file, file);
  sort({{"docs", "old/docs"}, {"b", "new/b"}});
  // Here "in" is the sorted folder of the run itself, so renaming it later moves everything that
  // the run has recorded.
  sort_in(folder / "in", *db, {{"c", "x/c"}});
  move_by_hand("old/docs", "old/papers");
  move_by_hand("new", "newer");
  move_by_hand("in", "inbox");
  for (const char* file : {"old/papers/a", "newer/b", "inbox/x/c"}) {
    const json::Value answer =
        json::parse(call("get_file_history_by_path", {{"filePath", (folder / file).native()}}));
    EXPECT_EQ(answer.count_at("/historyCount"), 1u) << file;
  }
}

TEST_F(HistoryCommandsTest, AFileBeganWhereItLayBeforeThePersonRenamedItsFolder) {
  for (const char* file : {"undone", "sorted on", "song"}) put(file, file);
  const std::string session = sort({{"undone", "Documents/undone"}, {"song", "Music/song"}});
  sort({{"sorted on", "Letters/sorted on"}});
  // Three renames let the two folders change names: "undone" now lies in Music and "song" in
  // Documents. An undo that trusted the recorded paths would miss both.
  move_by_hand("Documents", "other");
  move_by_hand("Music", "Documents");
  move_by_hand("other", "Music");
  move_by_hand("Letters", "Papers");
  EXPECT_EQ(undo(session).files_restored, 2u);
  // Documents is by now the folder that was once Music, and Papers was Letters. The history of
  // each file must still reach back across these names.
  sort({{"undone", "Documents/undone"}, {"Papers/sorted on", "2026/sorted on"}});

  for (const auto& [file, now] : Moves{{"undone", "Documents/undone"}, {"sorted on", "2026/sorted on"}}) {
    const std::string path = (folder / now).native();
    const json::Value past = json::parse(call("get_file_history_by_path", {{"filePath", path}}));
    // The first step is the oldest one, so its source is where the file began. Going back to
    // exactly this path must work too.
    const std::string first(*past.text_at("/history/0/sourcePath"));
    EXPECT_EQ(first, (folder / file).native());
    EXPECT_EQ(execute_file_revert(*db, path, first, {}, false).restored_to, first);
  }
}

}  // namespace
}  // namespace quorva
