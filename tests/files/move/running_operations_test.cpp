/*
 * Checks that sorts, renames and automations never move files while an undo puts them back, and
 * the reverse. Whoever begins gets a handle, and the work counts as running until the handle is
 * released, so the tests steer everything by keeping or resetting handles. A call that can't begin
 * throws an error with a text for the person, while an automation waits for the undo instead.
 * Undos are kept apart by database, and closing the app bars every new start.
 */
#include "files/move/running_operations.h"

#include <gtest/gtest.h>

#include "base/thread.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

class RunningOperationsTest : public testing::Test {
 protected:
  // Gives the message of the error, or an empty text when the call went through. A handle that the
  // call returns is dropped at once, so a successful try leaves nothing running.
  static std::string refusal(const std::function<void()>& call) {
    try {
      call();
      return "";
    } catch (const Error& error) {
      return error.what();
    }
  }

  std::shared_ptr<RunningUndoState> begin_undo() {
    return begin_undo_run(*database_, UndoKind::kSession, "task", "session");
  }

  Sandbox sandbox_;
  // Declared after the sandbox, so the database is closed before its folder goes.
  std::shared_ptr<Database> database_ = Database::open(sandbox_ / "one.db", std::nullopt);
};

TEST_F(RunningOperationsTest, AnUndoWaitsForAllMoves) {
  auto sort = begin_file_operation(*database_, FileOperationKind::kSort);
  auto other_sort = begin_file_operation(*database_, FileOperationKind::kSort);
  const std::string refused =
      "A sort is still moving files. Wait for it to finish, then undo. Nothing was changed.";
  EXPECT_EQ(refusal([&] { (void)begin_undo(); }), refused);
  sort.reset();
  // One of the two sorts is still running, so releasing the first must not be enough.
  EXPECT_EQ(refusal([&] { (void)begin_undo(); }), refused);
  other_sort.reset();
  EXPECT_EQ(refusal([&] { (void)begin_undo(); }), "");
}

TEST_F(RunningOperationsTest, NothingMovesWhileAnUndoRuns) {
  auto undo = begin_undo();
  EXPECT_EQ(refusal([&] { (void)begin_file_operation(*database_, FileOperationKind::kRename); }),
            "An undo is still putting files back. Wait for it to finish, or stop it, then try again. Nothing "
            "was changed.");
  EXPECT_EQ(refusal([&] { (void)begin_undo(); }),
            "Another undo is still putting files back. Wait for it to finish, or stop it, then try again. "
            "Nothing was changed.");
  const auto other = Database::open(sandbox_ / "other.db", std::nullopt);
  // An undo holds up only the operations on its own database.
  EXPECT_EQ(refusal([&] { (void)begin_file_operation(*other, FileOperationKind::kRename); }), "");

  const auto seen = current_running_undo(*database_);
  undo.reset();
  // The kept pointer still answers after the undo has ended, but the undo is no longer listed as
  // running.
  EXPECT_EQ(seen->task_id, "task") << "Who looks at it can go on looking.";
  EXPECT_FALSE(current_running_undo(*database_));
  EXPECT_EQ(refusal([&] { (void)begin_file_operation(*database_, FileOperationKind::kRename); }), "");
}

TEST_F(RunningOperationsTest, WhatStartsByItselfWaitsForTheUndo) {
  auto undo = begin_undo();
  // Lives outside the thread, so the operation is still held after the join.
  WaitedOperation automation;
  std::thread waiting = start_thread("waiting", [&] {
    automation = wait_for_undo_then_begin(*database_, FileOperationKind::kAutomation, quorva::Run());
  });
  // The thread may not have started waiting yet. The result is the same: it can begin only once
  // the undo is gone.
  undo.reset();
  waiting.join();
  EXPECT_TRUE(automation.operation);
  EXPECT_NE(refusal([&] { (void)begin_undo(); }), "");

  // Must be released first, or the next undo could not begin.
  automation.operation.reset();
  undo = begin_undo();
  quorva::Run run;
  // Already stopped, so the wait must give up and come back without an operation, although the
  // undo still runs.
  run.stop("quit");
  EXPECT_FALSE(wait_for_undo_then_begin(*database_, FileOperationKind::kAutomation, run).operation);
}

TEST_F(RunningOperationsTest, ARunInsideAnotherIsNotHeldUpByAnUndoThatWaitsForIt) {
  auto automation =
      wait_for_undo_then_begin(*database_, FileOperationKind::kAutomation, quorva::Run()).operation;
  // This undo already shows as running while it waits for the automation, and the loop below
  // watches for that.
  std::thread waiting = start_thread("undo", [&] { refusal([&] { (void)begin_undo(); }); });
  while (!current_running_undo(*database_)) std::this_thread::yield();

  // Would be refused if no automation were held. Here the undo waits for the automation, so
  // refusing its inner sort would help nobody.
  EXPECT_EQ(refusal([&] { (void)begin_file_operation(*database_, FileOperationKind::kSort); }), "");
  quorva::Run impatient;
  // If the call did wait, the stopped run would make it return without an operation, so the test
  // fails instead of hanging.
  impatient.stop("It would wait for the undo, and that for it.");
  EXPECT_TRUE(wait_for_undo_then_begin(*database_, FileOperationKind::kAutomation, impatient).operation);
  // Lets the waiting undo go on; the join would otherwise wait for it.
  automation.reset();
  waiting.join();
}

TEST_F(RunningOperationsTest, NothingBeginsBetweenTheLastMoveAndARestart) {
  auto sort = begin_file_operation(*database_, FileOperationKind::kSort);
  // Closing fails while a sort still runs, and must not block anything by that failed try.
  EXPECT_FALSE(close_for_file_operations());
  sort.reset();
  // Nothing new begins as long as this handle is held.
  auto closed = close_for_file_operations();
  ASSERT_TRUE(closed);
  EXPECT_EQ(refusal([&] { (void)begin_file_operation(*database_, FileOperationKind::kSort); }),
            "Quorva is closing.");
  EXPECT_EQ(refusal([&] { (void)begin_undo(); }), "Quorva is closing.");
  // Stopped beforehand, so the call can't keep the test waiting for a reopening.
  const quorva::Run stopped;
  stopped.stop("end");
  EXPECT_FALSE(wait_for_undo_then_begin(*database_, FileOperationKind::kAutomation, stopped).operation);

  closed.reset();  // The restart has failed.
  EXPECT_EQ(refusal([&] { (void)begin_file_operation(*database_, FileOperationKind::kSort); }), "");
}

TEST_F(RunningOperationsTest, AnUndoTellsHowFarItIs) {
  FixedClock clock(wall_now());
  const auto undo = begin_undo();
  // Moves the clock on after each check. The last change therefore equals the present time only if
  // something counted as news since the check before.
  const auto expect = [&](std::string_view stage, uint64_t processed, uint64_t total, bool is_news) {
    const auto progress = current_running_undo(*database_)->progress();
    EXPECT_EQ(progress.stage, stage);
    EXPECT_EQ(progress.processed, processed);
    EXPECT_EQ(progress.total, total);
    EXPECT_EQ(progress.last_change == steady_now(), is_news) << stage;
    clock.advance(std::chrono::seconds(1));
  };
  expect("starting", 0, 0, true);
  // A count without a total is not taken over: the stage stays "starting" and nothing counts as a
  // change.
  undo->report_progress("restoring", 5, 0);
  expect("starting", 0, 0, false);
  undo->report_progress("searching", 0, 0);
  expect("searching", 0, 0, true);
  undo->report_progress("restoring", 1, 3);
  expect("restoring", 1, 3, true);
  // The new total of 4 is shown, but with the same stage and count it is not a step forward, so
  // the time of the last change stays.
  undo->report_progress("restoring", 1, 4);
  expect("restoring", 1, 4, false);
  // Changes only the stage; the counts 1 and 4 remain.
  undo->set_stage("finishing");
  expect("finishing", 1, 4, true);
}

}  // namespace
}  // namespace quorva
