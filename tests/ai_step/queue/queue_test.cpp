/*
 * Follows leftover files from their arrival in the queue to a batch that waits for review or is
 * applied by itself. `Queue` drives ticks with a clock of its own, so minutes pass at once;
 * `RunningBatch` uses real time and a second thread. Most tests hand files over, tick or flush,
 * then check the status, the events and the disk. Files move without being asked about after
 * `trust`, or else by an explicit `apply`.
 */
#include <future>

#include "db/settings.h"
#include "files/move/placed_paths.h"
#include "files/move/running_operations.h"
#include "rules/run/rules_in_order.h"
#include "spaces/watching/waiting_files.h"
#include "tests/ai_step/with_space.h"

namespace quorva::ai_step {
namespace {

class Queue : public WithSpace {
 protected:
  Queue() { model_says("{'*': 'Letters'}"); }

  // Moves the clock first, so that the tick sees the new time. `0s` ticks again without any
  // waiting.
  void tick_after(std::chrono::seconds time) {
    clock.advance(time);
    step.ai_step_tick(state, run);
  }

  FixedClock clock{*parse_time("2026-03-01T09:00:00Z")};
  // Kept over all ticks of a test, as it is between the ticks of a running program.
  AiStepTickState state;
};

TEST_F(Queue, IsDueAfterFiveQuietMinutesOrWithTwentyFiveFiles) {
  arrive_many(24);
  // 24 files are one too few to be due at once, so they wait for 300 quiet seconds: not yet at
  // 299, but one second later.
  tick_after(299s);
  EXPECT_EQ(status().queued, 24);
  tick_after(1s);
  EXPECT_THAT(events.of("ai-step-review-ready"), ElementsAre(HasSubstr(R"({"fileCount":24,)")));

  arrive_many(25, "more");
  tick_after(0s);
  EXPECT_EQ(status().pending_reviews, 2u);
  EXPECT_EQ(status().queued, 0);
  // Without automatic apply both batches just wait for review, so no file is in a subfolder yet.
  EXPECT_THAT(on_disk(), testing::Each(testing::Not(HasSubstr("/"))));
}

TEST_F(Queue, WaitsUntilNewFilesAreRead) {
  arrive_many(25);
  // 25 files that have been quiet for five minutes are due on both counts, so the unread files
  // alone hold them back.
  has_unread = true;
  tick_after(300s);
  EXPECT_EQ(status().queued, 25);
  has_unread = false;
  tick_after(0s);
  EXPECT_EQ(status().queued, 0);
}

TEST_F(Queue, OnlyWhatIsStillLeftOverIsSent) {
  add_rule("md", {rules::rename_to("old {file.stem}")}, false);
  // The rule renames the file and lets others go on, so it is still a leftover, under its new
  // path.
  rules::run_rules_in_order(*db, space.rule_ids, {{write("n.md")}, root}, run);
  hand_over(root + "/old n.md");
  // Apart from `a.txt`, each of these drops out: removed, turned into a link, noted as placed, not
  // valid UTF-8 in its name, or already in the fallback folder. So do the file outside the Space
  // and the one in a rule's folder, since refining is off.
  for (const char* name :
       {"a.txt", "gone.txt", "link.txt", "put back.txt", "bad \xFF.txt", "Needs Review/b.txt"}) {
    arrive(name);
  }
  hand_over(sandbox.write("Elsewhere/c.txt", "c"));
  hand_over(write("Invoices/i.pdf"), "Invoices");
  std::filesystem::remove(root + "/gone.txt");
  std::filesystem::remove(root + "/link.txt");
  std::filesystem::create_symlink("a.txt", root + "/link.txt");
  note_placed_path(root + "/put back.txt");

  EXPECT_THAT(rows_of(flushed_preview()), ElementsAre("ai a.txt -> Letters", "ai old n.md -> Letters"));
  // The first flush also cleared the entries it left out, so there is no batch at all now. An
  // entry whose file is gone does make one, which is then refused.
  EXPECT_FALSE(step.flush_queue(space.id, run));
  hand_over(root + "/gone.txt");
  EXPECT_REFUSED(flush(), "AI_STEP_NOT_RUN: nothing_left");
}

TEST_F(Queue, WhatARuleFitsByNowIsLeftToIt) {
  trust();
  for (const char* name : {"a.txt", "invitation.md", "note.log"}) arrive(name);
  // Both rules come after the files were queued. The first stops on a match, so `invitation.md` is
  // put among the missed files for the rules to take up. The second only tags and lets others go
  // on, so `note.log` is still the model's.
  add_rule("md", {rules::move_to("Invitations")});
  add_rule("log", {rules::tag_with("log")}, false);
  tick_after(5min);
  EXPECT_THAT(on_disk(), ElementsAre("Letters/a.txt", "Letters/note.log", "invitation.md"));
  EXPECT_EQ(status().queued, 0);
  EXPECT_EQ(spaces::read_waiting_files(*db, spaces::kMissedFiles),
            (spaces::WaitingFiles{{space.id, {root + "/invitation.md"}}}));
}

TEST_F(Queue, FilesOfARuleGoOnlyDeeperAndNobodyIsAskedAboutNothing) {
  settings.refine_rule_folders = true;
  save();
  model_says(R"({"x.pdf": "Contracts"})");
  hand_over(write("Birch/y.pdf"), "Birch");
  // The model says nothing of `y.pdf`, so it stays in the rule's folder. A run in which nothing
  // moves is closed without a review, and it doesn't count as an approved batch either.
  EXPECT_EQ(flush().status, AiStepRunStatus::kApplied);
  EXPECT_THAT(events.of("ai-step-review-ready"), IsEmpty());
  EXPECT_EQ(status().config.approved_batches, 0);

  hand_over(write("Birch/x.pdf"), "Birch");
  step.apply({flush().run_id}, run);
  // `Contracts` was put below `Birch`, the folder of the rule, not below the root.
  EXPECT_THAT(on_disk(), ElementsAre("Birch/Contracts/x.pdf", "Birch/y.pdf"));
}

TEST_F(Queue, ACapHoldsFilesBackUntilTomorrowAndIsToldOnce) {
  settings.daily_file_cap = 3;
  trust();
  arrive_many(5);
  // The cap lets 3 of the 5 files go. The two ticks that follow find 2 still waiting, but must not
  // tell of it again.
  tick_after(5min);
  EXPECT_THAT(events.of("ai-step-applied"), ElementsAre(HasSubstr(R"("filesMoved":3,)")));
  tick_after(30s);
  tick_after(30s);
  EXPECT_THAT(events.of("ai-step-capped"), ElementsAre(testing::ContainsRegex(R"("files".*"waiting":2)")));

  // Tokens without files, to reach the other cap. It is the one named, although the day's files
  // are used up as well.
  add_ai_step_usage(db, space.id, 0, 250'000);
  EXPECT_REFUSED(flush(), "AI_STEP_DAILY_CAP: tokens");
  tick_after(24h);
  EXPECT_THAT(on_disk(), testing::Each(testing::StartsWith("Letters/")));
}

TEST_F(Queue, ThreeFailuresInARowTurnTheStepOffWithAPauseBetweenThem) {
  trust();
  server.play(R"([{"text": "I would rather not.", "always": true}])");
  arrive("a.txt");
  // The first failure comes after five minutes and the second no sooner than 300 seconds later,
  // which the 299 show. The third turns the step off, and the file stays where it was.
  tick_after(5min);
  tick_after(299s);
  EXPECT_EQ(status().config.consecutive_failures, 1);
  tick_after(1s);
  EXPECT_TRUE(status().config.enabled);
  tick_after(5min);
  EXPECT_THAT(events.of("ai-step-disabled"), ElementsAre(HasSubstr(R"("reason":"failures")")));
  EXPECT_THAT(on_disk(), ElementsAre("a.txt"));
  EXPECT_REFUSED(flush(), "AI_STEP_NOT_RUN: not_active");

  // A step that turned itself off still takes leftovers, so `b.txt` joins `a.txt` and both are
  // filed once the settings are saved again. One that is switched off in the settings takes none.
  ASSERT_TRUE(step.leftover_taker(run).is_active(space.id));
  arrive("b.txt");
  model_says("{'*': 'Letters'}");
  EXPECT_FALSE(save().tripped_reason);
  tick_after(5min);
  EXPECT_THAT(on_disk(), ElementsAre("Letters/a.txt", "Letters/b.txt"));

  settings.enabled = false;
  save();
  EXPECT_FALSE(step.leftover_taker(run).is_active(space.id));
  arrive("c.txt");
  EXPECT_EQ(status().queued, 0);
}

TEST_F(Queue, AModelThatCannotBeAskedIsWaitedFor) {
  trust();
  arrive("a.txt");
  for (const char* trouble : {R"({"end": "reset"})", R"({"status": 401, "body": "Who is that?"})",
                              R"({"status": 503, "body": ""})"}) {
    // `trouble + 1` skips the opening brace, so that the rest goes into the same object:
    // `[{"always": true, "end": "reset"}]`.
    server.play(fmt::format("[{{\"always\": true, {}]", trouble + 1));
    tick_after(5min);
    EXPECT_TRUE(step.status(space.id).no_answer) << trouble;
    // Three such troubles in a row would turn the step off if they counted as failures.
    EXPECT_EQ(status().config.consecutive_failures, 0) << trouble;
  }
  model_says("{'*': 'Letters'}");
  tick_after(5min);
  EXPECT_FALSE(step.status(space.id).no_answer);
  EXPECT_THAT(on_disk(), ElementsAre("Letters/a.txt"));
}

TEST_F(Queue, RejectedBatchesCountAsFailuresAndRejectedPreviewsDoNot) {
  for (const char* name : {"a.txt", "b.txt", "c.txt"}) {
    // If rejected previews counted too, four rejections would have been reached by the third pass
    // and the event would be there already.
    EXPECT_THAT(events.of("ai-step-disabled"), IsEmpty());
    step.dismiss(preview({name}).run_id, run);
    arrive(name);
    step.dismiss(flush().run_id, run);
  }
  EXPECT_THAT(events.of("ai-step-disabled"), SizeIs(1));
}

TEST_F(Queue, TheFiftyFirstLeftoverOfAnHourTurnsTheStepOff) {
  arrive_many(50, "early");
  // Takes the first 50 out of the hour that is counted; otherwise the next file would already be
  // too many.
  clock.advance(1h);
  arrive_many(50);
  EXPECT_TRUE(status().config.enabled);
  arrive("last.txt");
  arrive("later.txt");
  EXPECT_THAT(events.of("ai-step-disabled"), ElementsAre(HasSubstr("leftover_rate")));
  // `last.txt` is the 51st and `later.txt` comes after the step went off, yet both are queued: 50
  // + 50 + 2.
  EXPECT_EQ(status().queued, 102);

  // Saving starts the count afresh, so 50 more within the same hour are no trouble.
  save();
  arrive_many(50, "new");
  EXPECT_TRUE(status().config.enabled);
}

TEST_F(Queue, AFileThatKeepsComingBackIsLeftAlone) {
  trust();
  // Three passes file the same content, each under a free name. The fourth leaves it, or a program
  // that keeps writing it back would fill the folder without end.
  for (int pass = 1; pass <= 4; ++pass) {
    hand_over(sandbox.write("Inbox/a.txt", "the same"));
    tick_after(5min);
  }
  EXPECT_THAT(on_disk(), ElementsAre("Letters/a (1).txt", "Letters/a (2).txt", "Letters/a.txt", "a.txt"));
}

TEST_F(Queue, AFileThatChangesWhileTheModelThinksGoesOnWaiting) {
  arrive("a.txt");
  arrive("b.txt");
  const std::vector<LeftoverEntry> batch = load_ai_step_batch(*db, space.id, 10);
  // Gives the second arrival of `a.txt` a later time than the entry in `batch`. Marking that batch
  // must then finish `b.txt` alone.
  clock.advance(1s);
  arrive("a.txt");
  mark_queue_flushed(*db, space.id, batch);
  EXPECT_EQ(status().queued, 1);
}

TEST_F(Queue, AFileThatIsOpenForWritingWaitsUntilItIsClosed) {
  trust();
  arrive("a.txt");
  arrive("b.txt");
  std::ofstream writer(root + "/b.txt", std::ios::app);
  tick_after(5min);
  EXPECT_THAT(on_disk(), ElementsAre("Letters/a.txt", "b.txt"));
  writer.close();
  // Half a minute is enough, as the file doesn't have to wait for another five quiet minutes.
  tick_after(30s);
  EXPECT_THAT(on_disk(), ElementsAre("Letters/a.txt", "Letters/b.txt"));
}

TEST_F(Queue, ARunThatCannotBeStoredIsNotAnnouncedAndItsFilesGoOnWaiting) {
  trust();
  arrive("a.txt");
  // Makes the database refuse to mark entries as flushed. The run, its usage and the state of the
  // queue must then all stay as they were, or the file would be lost to the queue or counted
  // twice.
  Connection(db).batch(
      "CREATE TRIGGER full BEFORE UPDATE OF flushed_at ON ai_step_queue BEGIN SELECT RAISE(ABORT, 'full'); "
      "END");
  EXPECT_REFUSED(flush(), "AI_STEP_FAILED");
  const AiStepStatus after = status();
  EXPECT_THAT((std::vector<int64_t>{after.queued, int64_t(after.pending_reviews), after.usage_today.runs}),
              ElementsAre(1, 0, 0));
  EXPECT_THAT(events.of("ai-step-review-ready"), IsEmpty());
  EXPECT_THAT(on_disk(), ElementsAre("a.txt"));
}

TEST_F(Queue, AnAutomaticApplyThatMovesNothingIsAFailure) {
  trust();
  // Moving `a.txt` can't succeed, as `Letters` can't be made a folder. With nothing moved the run
  // has failed, which counts towards turning the step off.
  write("Letters");  // A file, where the folder should be.
  arrive("a.txt");
  EXPECT_EQ(flush().status, AiStepRunStatus::kFailed);
  EXPECT_THAT(events.of("ai-step-applied"), IsEmpty());
  EXPECT_THAT(events.of("watcher-automation-failed"), ElementsAre(HasSubstr(R"("fileName":"a.txt")")));
  EXPECT_EQ(status().config.consecutive_failures, 1);
}

TEST_F(Queue, WhatNobodyHasLookedAtGoesIntoNoLibraryAndNotAmongCopies) {
  trust();
  model_says(
      R"({"a.txt": "Letters", "photo.txt": "Photos.photoslibrary/originals", "copy.txt": "_Duplicates"})");
  for (const char* name : {"a.txt", "copy.txt", "photo.txt"}) arrive(name);
  flush();
  EXPECT_THAT(on_disk(), ElementsAre("Letters/a.txt", "copy.txt", "photo.txt"));
  EXPECT_THAT(events.of("watcher-automation-failed"),
              testing::UnorderedElementsAre(
                  AllOf(HasSubstr(R"("fileName":"copy.txt")"),
                        HasSubstr("is only for what Quorva itself sets aside")),
                  AllOf(HasSubstr(R"("fileName":"photo.txt")"), HasSubstr("inside a package or library"))));
  // One file did move, so the two that were refused are told of singly and the run is no failure.
  EXPECT_EQ(status().config.consecutive_failures, 0);
}

TEST_F(Queue, FilesAndRunsWaitForADriveThatIsAway) {
  const std::string id = preview({"a.txt"}).run_id;
  arrive("b.txt");
  // The root now counts as a place where a drive was mounted, and none is, so the folder is taken
  // for a drive that is away although it exists.
  write_setting(*db, "mount_points_seen",
                json::to_json_string(Texts{root}));  // As if a drive had been there.
  EXPECT_REFUSED(flush(), "AI_STEP_NOT_RUN: drive_away");
  EXPECT_REFUSED(step.apply({id}, run), kDriveAway.fixed.text());
  EXPECT_THAT(on_disk(), ElementsAre("a.txt", "b.txt"));

  write_setting(*db, "mount_points_seen", "[]");
  // Neither refusal used anything up: the run can still be applied, and `b.txt` is still queued.
  EXPECT_EQ(step.apply({id}, run).ai_files_moved, 1u);
  EXPECT_EQ(flush().counts.files, 1u);
}

// These go by the real clock: another thread waits.
using RunningBatch = WithSpace;

TEST_F(RunningBatch, WhatChangesBeforeAnAutomaticApplyKeepsTheRunPending) {
  model_says("{'*': 'Letters'}");
  const spaces::Space before = space;
  std::ofstream writer;
  const std::function<void()> changes[] = {
      [&] { writer.open(root + "/a.txt", std::ios::app); },
      [&] { spaces.set_paused(space.id, true); },
      [&] { space.folder_path = sandbox / "Other", spaces.replace(space); },
      [&] { settings.auto_apply = false, save(); },
      [&] { settings.enabled = false, save(); },
      [&] { spaces.remove(space.id); },
  };
  // The undo run blocks the apply, and an empty queue shows that the batch has been stored.
  // `change` thus falls between the model's answer and the apply, which has to look again once
  // `undo` is released. Each pass first puts back the Space and the settings that the one before
  // changed.
  for (const auto& change : changes) {
    writer.close();
    spaces.replace(space = before);
    settings.enabled = true;
    trust();
    arrive("a.txt");
    auto undo = begin_undo_run(*db, UndoKind::kSession, "undo", std::nullopt);  // It holds the apply up.
    auto flushed = std::async(std::launch::async, [&] { return flush(); });
    while (status().queued > 0) std::this_thread::sleep_for(5ms);
    change();
    undo.reset();
    EXPECT_EQ(flushed.get().status, AiStepRunStatus::kPending);
    EXPECT_THAT(on_disk(), ElementsAre("a.txt"));
  }
}

TEST_F(RunningBatch, HasItsSpaceToItselfAndAStopIsNoFailure) {
  server.play(R"([{"wait": "for ever"}])");
  arrive("a.txt");
  auto flushed = std::async(std::launch::async, [&] { return flush(); });
  // Until the model has been asked, the second flush might come first and not find the Space busy.
  server.wait_for_requests(1);
  EXPECT_REFUSED(flush(), "AI_STEP_NOT_RUN: busy");
  run.stop("end");
  EXPECT_THROW(flushed.get(), Stopped);
  EXPECT_EQ(status().config.consecutive_failures, 0);
  EXPECT_EQ(status().queued, 1);
}

}  // namespace
}  // namespace quorva::ai_step
