/*
 * Checks what AiStep::apply does with a run that preview has prepared. A test sets the model's
 * answer with model_says, gets a run id from preview, often changes files or rules in between, and
 * then applies the run and compares on_disk. Apply must carry out the rules and folders that the
 * preview showed, and leave alone what has changed since. What came of it is read from the result,
 * from the run in the database and from status().
 */
#include "files/move/running_operations.h"
#include "os/file_tags.h"
#include "tests/ai_step/with_space.h"

namespace quorva::ai_step {
namespace {

using rules::move_to;
using Apply = WithSpace;

TEST_F(Apply, RunsTheRulesAndThenMovesWhatTheyLeftOnce) {
  add_rule("pdf", {move_to("Invoices")});
  // With false the model still has its say after the rule: "n.md" becomes "old n.md" and then goes
  // to Letters, while "i.pdf" stays where its rule put it.
  add_rule("md", {rules::rename_to("old {file.stem}")}, false);
  model_says(R"({"*": "Letters", "e.txt": "already filed"})");
  const std::string id = preview({"Alpha/e.txt", "a.txt", "gone.txt", "i.pdf", "n.md"}).run_id;
  // Moved after the preview, so it is no longer where the run expects it. It counts as missing and
  // is not looked for in Alpha.
  std::filesystem::rename(root + "/gone.txt", root + "/Alpha/gone.txt");

  const AiStepApplyResult result = step.apply({id}, run);
  EXPECT_THAT(on_disk(), ElementsAre("Alpha/e.txt", "Alpha/gone.txt", "Invoices/i.pdf", "Letters/a.txt",
                                     "Letters/old n.md"));
  EXPECT_THAT(result.rule_session_ids, SizeIs(1));
  // The rules took "i.pdf" and "n.md", the model's folders took "a.txt" and "old n.md", and
  // "gone.txt" is missing. A file may count for both, as "n.md" does.
  EXPECT_THAT((std::vector{result.rule_files_processed, result.ai_files_moved, result.files_missing}),
              ElementsAre(2, 2, 1));
  EXPECT_EQ(load_ai_step_run(*db, id).result->ai_session_id, result.ai_session_id.value());
  EXPECT_EQ(status().config.approved_batches, 1);
  EXPECT_REFUSED(step.apply({id}, run), "AI_STEP_RUN_NOT_PENDING: this preview is already applied.");
  EXPECT_REFUSED(step.dismiss(id, run), "already applied.");
}

TEST_F(Apply, TakesOnlyTheChosenRowsAndTheirLastOverride) {
  model_says("{'*': 'Letters'}");
  const std::string id = preview({"a.txt", "b.txt", "c.txt", "d.txt"}).run_id;
  // The rows r0 to r3 are the files in their order. For r0 the last override wins, and its
  // "../../" is dropped, so "a.txt" lands in Two below the root. "Inbox/2026" is also taken from
  // the root, and "d.txt" stays because r3 was not chosen.
  step.apply(
      {id, Texts{"r0", "r1", "r2"}, {{"r0", "One"}, {"r0", "../../Two"}, {"r1", ""}, {"r2", "Inbox/2026"}}},
      run);
  EXPECT_THAT(on_disk(), ElementsAre("Inbox/2026/c.txt", "Letters/b.txt", "Two/a.txt", "d.txt"));
}

TEST_F(Apply, AFileThatARuleTakesElsewhereIsNotMistakenForItsNamesake) {
  rules::Rule archive = rules::rule_of({{"tags", "contains", "old"}}, {move_to(sandbox / "Archive")});
  add_rule("txt", {rules::tag_with("new")}, false);
  archive.priority = 200;
  space.rule_ids.push_back(*rules::create_rule(*db, archive).rule.id);
  // Hands the changed list of rules to spaces; adding the id to the local copy alone would not
  // reach the step.
  spaces.replace(space);
  model_says("{'*': 'Letters'}");
  const std::string id = preview({"a.txt"}).run_id;
  replace_file_tags(root + "/a.txt", {"old"});  // Now the rule wants it.
  // Has the same name but was not in the preview. When "a.txt" has gone to Archive, a search by
  // name would find this one and move it to Letters.
  write("Mine/a.txt");

  EXPECT_EQ(step.apply({id}, run).files_missing, 1u);
  EXPECT_THAT(on_disk(), ElementsAre("Mine/a.txt"));
}

TEST_F(Apply, RunsNoRulesButThoseThatWereShown) {
  model_says("{'*': 'Letters'}");
  add_rule("pdf", {move_to("Invoices")});
  const auto edit = [&](const std::function<void(rules::Rule&)>& change) {
    rules::Rule rule = rules::load_rule(*db, space.rule_ids[0]);
    change(rule);
    rules::update_rule(*db, rule);
  };
  const std::function<void(rules::Rule&)> changes[] = {
      [](rules::Rule& rule) { rule.actions = {move_to("Trash")}; },
      [](rules::Rule& rule) { rule.conditions.conditions[0].value = "txt"; },
      [](rules::Rule& rule) { rule.enabled = false; },
  };
  // A change to the action, the condition or the switch of a rule each makes the preview out of
  // date, and then not even the model's files are moved.
  for (const auto& change : changes) {
    const std::string id = preview({"a.txt", "i.pdf"}).run_id;
    const rules::Rule before = rules::load_rule(*db, space.rule_ids[0]);
    edit(change);
    EXPECT_REFUSED(step.apply({id}, run), kRulesChanged.fixed.text());
    // The run is closed and not left pending, so a new preview is needed to go on.
    EXPECT_EQ(load_ai_step_run(*db, id).preview.status, AiStepRunStatus::kDismissed);
    EXPECT_THAT(on_disk(), ElementsAre("a.txt", "i.pdf"));
    // Puts the rule back, so that each change is tried against the same starting point.
    rules::update_rule(*db, before);
  }
  const std::string id = preview({"a.txt", "i.pdf"}).run_id;
  // A new name changes nothing about what the rule does, so the preview still holds.
  edit([](rules::Rule& rule) { rule.name = "Another name"; });
  step.apply({id}, run);
  EXPECT_THAT(on_disk(), ElementsAre("Invoices/i.pdf", "Letters/a.txt"));
}

TEST_F(Apply, AnotherFileUnderTheProposedNameStays) {
  model_says("{'*': 'Letters'}");
  const std::string id = preview({"a.txt", "scan.txt"}).run_id;
  // Same path, other content: the run knows the file by more than its name, and this one counts as
  // missing.
  sandbox.write("Inbox/scan.txt", "The next page, which no model has seen");

  EXPECT_EQ(step.apply({id}, run).files_missing, 1u);
  EXPECT_THAT(on_disk(), ElementsAre("Letters/a.txt", "scan.txt"));
}

TEST_F(Apply, SubtitlesWaitWithTheirFilmWhenThatHasChanged) {
  model_says("{'*': 'Films'}");
  const std::string id = preview({"Alps.de.srt", "Alps.mkv", "Sea.mkv", "Sea.srt"}).run_id;
  sandbox.write("Inbox/Alps.mkv", "Another cut of it");

  const AiStepApplyResult result = step.apply({id}, run);
  EXPECT_THAT(on_disk(), ElementsAre("Alps.de.srt", "Alps.mkv", "Films/Sea.mkv", "Films/Sea.srt"));
  // Only the film counts as missing. Its subtitles are unchanged and are listed in held, with the
  // reason.
  EXPECT_THAT((std::vector{result.ai_files_moved, result.files_missing}), ElementsAre(2, 1));
  const std::vector<Sentence> held = load_ai_step_run(*db, id).result->held;
  ASSERT_THAT(held, SizeIs(1));
  EXPECT_EQ(held[0].text, R"("Alps.de.srt": it stays with "Alps.mkv")");

  hand_over(root + "/Alps.mkv");  // Its change brings it back, and the subtitles go along.
  step.apply({flush().run_id}, run);
  EXPECT_THAT(on_disk(),
              ElementsAre("Films/Alps.de.srt", "Films/Alps.mkv", "Films/Sea.mkv", "Films/Sea.srt"));
}

TEST_F(Apply, PutsNothingIntoALibraryOfPhotos) {
  write("Photos.photoslibrary/originals/1.jpg");
  model_says("{'a.txt': 'Photos.photoslibrary/originals', 'b.txt': 'Letters'}");
  // One bad folder does not stop the rest: "a.txt" stays and is named in the error, while "b.txt"
  // is moved.
  const AiStepApplyResult result = step.apply({preview({"a.txt", "b.txt"}).run_id}, run);
  EXPECT_THAT(result.error.value().text, HasSubstr("Photos.photoslibrary"));
  EXPECT_THAT(on_disk(), ElementsAre("Letters/b.txt", "Photos.photoslibrary/originals/1.jpg", "a.txt"));
}

TEST_F(Apply, WhatItHasFiledNoLongerWaits) {
  model_says("{'*': 'Letters'}");
  arrive("a.txt");
  arrive("b.txt");
  EXPECT_EQ(status().queued, 2);
  step.apply({preview({"a.txt"}).run_id}, run);
  EXPECT_EQ(status().queued, 1);
}

// Three runs in which no file goes to a folder of the model: no row chosen, a file for a rule
// only, and a folder that is refused. None of them may raise approved_batches, even where the run
// counts as applied.
TEST_F(Apply, WithoutAFileOfTheModelItUnlocksNothing) {
  model_says("{'*': 'Letters'}");
  EXPECT_EQ(step.apply({preview({"a.txt"}).run_id, Texts{"none"}}, run).status, AiStepRunStatus::kApplied);
  add_rule("pdf", {move_to("Invoices")});
  EXPECT_EQ(step.apply({preview({"i.pdf"}).run_id}, run).rule_files_processed, 1u);

  std::filesystem::create_directories(sandbox / "Outside");
  // The path of Letters lies below the root, but the link leads elsewhere. Comparing the text of
  // the paths would not show it.
  std::filesystem::create_directory_symlink(sandbox / "Outside", root + "/Letters");
  const AiStepApplyResult result = step.apply({preview({"a.txt"}).run_id}, run);
  EXPECT_EQ(result.status, AiStepRunStatus::kFailed);
  EXPECT_THAT(result.error.value().text, HasSubstr("leads out of"));
  EXPECT_THAT(on_disk(), ElementsAre("Invoices/i.pdf", "a.txt"));
  EXPECT_EQ(status().config.approved_batches, 0);
}

TEST_F(Apply, AFailedBackupIsKnownAsOneAlsoLater) {
  model_says("{'*': 'Letters'}");
  const std::string id = preview({"a.txt"}).run_id;
  // A plain file stands where a folder is needed, so the backup cannot be written, and without it
  // no file may be moved.
  sandbox.write(".quorva/backups", "Where the folder should be");
  EXPECT_EQ(step.apply({id}, run).status, AiStepRunStatus::kFailed);
  // Read from the database and not from the result of apply, to show that the code of the error is
  // stored along with its text.
  const Sentence error = load_ai_step_run(*db, id).result->error.value();
  EXPECT_EQ(error.code, kNoBackup.code);
  EXPECT_THAT(error.text, testing::StartsWith("pre-sort backup failed, nothing was moved: "));
  EXPECT_THAT(on_disk(), ElementsAre("a.txt"));
}

TEST_F(Apply, IsRefusedDuringAnUndoAndCanBeTriedAgain) {
  model_says("{'*': 'Letters'}");
  const std::string id = preview({"a.txt"}).run_id;
  {
    // The undo lasts as long as this object. The refusal leaves the run pending, which is why the
    // same id works after the block.
    const auto undo = begin_undo_run(*db, UndoKind::kSession, "undo", std::nullopt);
    EXPECT_REFUSED(step.apply({id}, run), "Nothing was changed.");
  }
  EXPECT_EQ(step.apply({id}, run).ai_files_moved, 1u);
}

TEST_F(Apply, ARunThatWasCutOffHasFailedAtTheNextStart) {
  model_says("{'*': 'Letters'}");
  const std::string cut_off = preview({"a.txt"}).run_id;
  preview({"b.txt"});
  // Leaves the run as a program would that ended in the middle of applying: claimed, but without a
  // result.
  claim_pending_run(*db, cut_off, AiStepRunStatus::kApplying);

  // Needed only for its constructor, which marks the claimed run as failed. The run for "b.txt"
  // was not yet claimed and must stay pending.
  const AiStep next(*db, models, spaces, {}, guards, events);
  EXPECT_EQ(load_ai_step_run(*db, cut_off).preview.status, AiStepRunStatus::kFailed);
  EXPECT_FALSE(load_ai_step_run(*db, cut_off).result);
  EXPECT_EQ(status().pending_reviews, 1u);
}

TEST_F(Apply, WhatItHasPlacedIsNotSortedAgainUntilItIsEdited) {
  model_says("{'*': 'Letters'}");
  step.apply({preview({"a.txt"}).run_id}, run);
  const std::string placed = root + "/Letters/a.txt";
  hand_over(placed);
  EXPECT_EQ(status().queued, 0);
  // Asking for the file by name does not help either: the preview skips it and counts it as the
  // step's own output.
  EXPECT_EQ(step.preview(space.id, {placed}, run).counts.skipped_ai_output, 1u);

  // New content at the same path makes it a file to be sorted again, so the mark does not hang on
  // the path alone.
  sandbox.write("Inbox/Letters/a.txt", "other");
  hand_over(placed);
  EXPECT_EQ(status().queued, 1);
}

}  // namespace
}  // namespace quorva::ai_step
