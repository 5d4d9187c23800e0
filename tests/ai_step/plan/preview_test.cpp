/*
 * Previews of a Space with real rules, a real database and a scripted model. A test adds rules,
 * sets the model's answers, lets `preview` write the files, and compares the rows as short texts
 * such as "ai a.txt -> Letters". Rows of rules come before those of the model. Some tests then
 * apply the run by its id and look at the disk, since a preview by itself moves nothing.
 */
#include "ai_step/plan/preview.h"

#include "tests/ai_step/with_space.h"

namespace quorva::ai_step {
namespace {

using rules::move_to;
using Preview = WithSpace;

TEST_F(Preview, ShowsTheRulesFirstAndTheModelForTheRestAndMovesNothing) {
  add_rule("pdf", {move_to("{path.applied}/Invoices")});
  // It doesn't stop on a match, so `n.md` still goes to the model, under the name `old n.md`.
  add_rule("md", {rules::rename_to("old {file.stem}")}, false);
  add_rule("jpg", {rules::tag_with("photo")});
  // Each answer takes another way. `Inbox/Letters` loses the Space's own name. `invoices/2024` is
  // in a folder reserved for a rule, so `b.txt` goes to the fallback folder. `Needs Review/Old` is
  // already below that folder and is kept, but still counts as a fallback. `d.txt` isn't named at
  // all and goes to the fallback folder too.
  model_says(R"({"a.txt": "Inbox/Letters", "b.txt": "invoices/2024", "c.txt": "Needs Review/Old",
                 "e.txt": "already filed", "old n.md": "Notes"})");
  const Texts names{
      "Alpha/e.txt", "Invoices/f.txt", "Needs Review/g.txt", "a.txt", "b.txt", "c.txt", "d.txt", "i.pdf",
      "n.md",        "p.jpg"};
  const CombinedPreview shown = preview(names);

  EXPECT_THAT(rows_of(shown),
              ElementsAre("rule i.pdf -> Invoices", "rule p.jpg = ?", "ai a.txt -> Letters",
                          "fallback b.txt -> Needs Review", "fallback c.txt -> Needs Review/Old",
                          "ai n.md -> Notes", "ai e.txt = Alpha", "fallback d.txt -> Needs Review"));
  // Row 3 is `b.txt`, whose reason has to say why the model's folder was not taken. Row 5 is
  // `n.md`, whose rename is still to be done when the run is applied.
  EXPECT_THAT(shown.rows[3].reason->text, HasSubstr("Only its rule files into Invoices;"));
  EXPECT_TRUE(shown.rows[5].rules_pending);
  // `Invoices/f.txt` and `Needs Review/g.txt` lie where a rule or the fallback files things, so
  // they get no row. `Alpha/e.txt` is in a folder of neither and is sent.
  EXPECT_EQ(shown.counts.skipped_already_filed, 2u);
  EXPECT_THAT(question(), HasSubstr(R"(reserved for those rules: "Invoices".)"));
  EXPECT_THAT(question(), testing::ContainsRegex(R"("modifiedAt":"20..-..-..)"));
  EXPECT_EQ(on_disk(), names);
  // `apply` is given just the id of a run, so the stored preview must be the one that was shown.
  EXPECT_EQ(json::to_json_string(load_ai_step_run(*db, shown.run_id).preview), json::to_json_string(shown));
}

TEST_F(Preview, LeavesOutWhatItsRulesHaveFiledBefore) {
  add_rule("pdf", {move_to("{path.applied}/Invoices")});
  add_rule("md", {rules::rename_to("old {file.stem}")});
  model_says("{}");
  step.apply({preview({"n.md"}).run_id}, run);
  // Calls the step itself, as the helper would write the file anew. If the rule matched its own
  // result, the file would become `old old n.md`.
  EXPECT_THAT(rows_of(step.preview(space.id, {root + "/old n.md"}, run)), IsEmpty());
  const CombinedPreview shown = preview({"Invoices/old.pdf", "new.pdf"});
  EXPECT_THAT(rows_of(shown), ElementsAre("rule new.pdf -> Invoices"));
  EXPECT_EQ(shown.counts.skipped_already_filed, 1u);
}

// That it can't be read is no doubt of the model's.
TEST_F(Preview, LeavesWhatItsAnswerSaysInAWayThatNobodyCanRead) {
  const char* const kPlan = R"({"newFolders": [], "leftInPlace": [],
                                "sortingPlan": [{"file": "a.txt", "targetFolder": "Notes", "reason": "Why not"}]})";
  // The first request gets `kPlan`, which says nothing of `letter.txt`; later ones get prose. Had
  // the second answer been a readable plan that left the file out too, it would have gone to the
  // fallback folder, like `d.txt` in the first test.
  server.play(json::to_json_string(
      json::Value::Array{json::Value::Object{{"text", kPlan}},
                         json::Value::Object{{"text", "letter.txt is a letter."}, {"always", true}}}));
  // Nothing follows the `=` because the target is the root of the Space, an empty relative path. A
  // row without a target would show `?`.
  EXPECT_THAT(rows_of(preview({"a.txt", "letter.txt"})),
              ElementsAre("ai a.txt -> Notes", "ai letter.txt = "));
}

// Of two levels that a row tells apart, only one would be read.
TEST_F(Preview, PutsNoFileHalfWay) {
  settings.prompt = "Customers into Customers, a folder for each customer.";
  save();
  const char* const kApart = R"([{"file": "order.txt", "category": "Customers", "customer": "Ann Lee"},
                                 {"file": "pads.txt", "targetFolder": "Suppliers"}])";
  const char* const kPlan = R"({"newFolders": [], "leftInPlace": [], "sortingPlan": [
      {"file": "order.txt", "targetFolder": "Customers/Ann Lee"}, {"file": "pads.txt", "targetFolder": "Suppliers"}]})";
  // The first answer splits the path of `order.txt` over `category` and `customer`. If the next
  // one gives it whole, it is used. If it is split again, the file stays, as `Customers` alone
  // would lose the folder of the customer. `pads.txt` is clear both times and must not suffer from
  // the other row.
  for (const char* again : {kPlan, kApart}) {
    server.play(json::to_json_string(json::Value::Array{
        json::Value::Object{{"text", kApart}}, json::Value::Object{{"text", again}, {"always", true}}}));
    EXPECT_THAT(rows_of(preview({"order.txt", "pads.txt"})),
                testing::UnorderedElementsAre(
                    again == kPlan ? "ai order.txt -> Customers/Ann Lee" : "ai order.txt = ",
                    "ai pads.txt -> Suppliers"));
  }
}

// By a rule that lets others go on. The model gets them as the rule will call them.
TEST_F(Preview, ShowsAndDoesWhatRulesOnlyRename) {
  add_rule("md", {rules::rename_to("old {file.stem}")}, false);
  // The answer uses the new name, while the row below shows the name on disk.
  model_says("{ 'old a.md': 'Notes' }");
  const CombinedPreview shown = preview({"a.md", "b.txt"});
  EXPECT_THAT(rows_of(shown), ElementsAre("ai a.md -> Notes", "fallback b.txt -> Needs Review"));
  // One apply does both: the rule renames `a.md`, then the file moves to the model's folder.
  step.apply({shown.run_id}, run);
  EXPECT_THAT(on_disk(), ElementsAre("Needs Review/b.txt", "Notes/old a.md"));

  // With the model failing, `c.txt` gets no row, but the rename of `c.md` is still shown. It has
  // no target folder, hence the `?`.
  server.play(R"([{"status": 400, "always": true}])");
  EXPECT_THAT(rows_of(preview({"c.md", "c.txt"})), ElementsAre("rule c.md = ?"));
  settings.enabled = false;
  save();
  const CombinedPreview without_model = preview({"c.md", "c.txt"});
  EXPECT_THAT(rows_of(without_model), ElementsAre("rule c.md = ?"));
  // It counts although it doesn't move, because there is a rename to apply.
  EXPECT_EQ(without_model.counts.rule_rows, 1u);
  step.apply({without_model.run_id}, run);
  EXPECT_THAT(on_disk(), ElementsAre("Needs Review/b.txt", "Notes/old a.md", "c.txt", "old c.md"));
  EXPECT_THAT(rows_of(step.preview(space.id, {root + "/old c.md"}, run)), IsEmpty());
}

TEST_F(Preview, WaitsForNobodyOnceItsFilesHaveMoved) {
  add_rule("pdf", {move_to("Invoices")});
  preview({"a.pdf", "b.pdf"});
  // Whether a run still waits depends on the files at the time of listing: one of the two PDFs is
  // enough to keep it pending.
  const auto waiting = [&] { return list_ai_step_runs(*db, space.id, "pending", 10).size(); };
  std::filesystem::remove(root + "/a.pdf");
  EXPECT_EQ(waiting(), 1u);
  std::filesystem::remove(root + "/b.pdf");
  EXPECT_EQ(waiting(), 0u);

  // No organization is known for `stays.md` and the destination has no fallback, so its row
  // doesn't move. Such a row must not hold the run open once `c.pdf` is gone.
  add_rule("md", {move_to("{entity.organization}")});
  preview({"c.pdf", "stays.md"});
  EXPECT_EQ(waiting(), 1u);
  std::filesystem::remove(root + "/c.pdf");
  EXPECT_EQ(waiting(), 0u) << "nothing was to become of the other";
}

TEST_F(Preview, SaysWhyARuleCannotFileWhatItMatches) {
  add_rule("pdf", {move_to("{entity.organization}")});
  const CombinedPreview shown = preview({"a.pdf"});
  EXPECT_THAT(rows_of(shown), ElementsAre("rule a.pdf = ?"));
  // Unlike a rename that is still to come, this rule has nothing it could do on apply, so it is
  // neither pending nor counted in `rule_rows`.
  EXPECT_FALSE(shown.rows[0].rules_pending);
  EXPECT_THAT(shown.rows[0].reason->text, HasSubstr("no fallback"));
  EXPECT_EQ(shown.counts.rule_rows, 0u);
}

// Their new names would be the same, so the rule does nothing. They are still not the model's.
TEST_F(Preview, LeavesToARefusedRuleWhatItMatches) {
  // Both PDFs would become `Bill` in `Bills`, so the rule is refused with one warning. `'*'` would
  // give them a folder, yet `c.txt` is the one leftover.
  add_rule("pdf", {rules::rename_to("Bill"), rules::move_to("Bills")});
  model_says("{ '*': 'Texts' }");
  const CombinedPreview shown = preview({"a.pdf", "b.pdf", "c.txt"});
  EXPECT_EQ(shown.counts.leftovers, 1);
  EXPECT_THAT(shown.warnings, SizeIs(1));
  for (const PreviewRow& row : shown.rows) EXPECT_EQ(row.moves, row.source_path.ends_with("c.txt"));
}

TEST_F(Preview, JoinsTheFoldersThatAreThere) {
  model_says(R"({"a.txt": "letters", "e.txt": "already filed"})");
  // The answer `letters` takes the spelling of the folder on disk, so no second folder appears
  // that differs in case alone.
  EXPECT_THAT(rows_of(preview({"Letters/e.txt", "a.txt"})),
              ElementsAre("ai a.txt -> Letters", "ai e.txt = Letters"));
  EXPECT_THAT(question(), HasSubstr("\n  \"Letters\""));
}

TEST_F(Preview, EachRunCountsOnlyItsOwnTokens) {
  model_says("{'*': 'Letters'}");
  // Usage from before on the same Run. The preview must report just what it added itself, far
  // below these four million.
  run.add_usage(4'000'000);
  const uint64_t tokens = preview({"a.txt"}).ai_step.tokens;
  EXPECT_THAT(tokens, testing::AllOf(testing::Gt(0u), testing::Lt(100'000u)));
  // The same question costs the same again, so the day's total is twice that for two runs of one
  // file each.
  EXPECT_EQ(preview({"a.txt"}).ai_step.tokens, tokens);
  EXPECT_EQ(json::to_json_string(status().usage_today),
            fmt::format(R"({{"files":2,"tokens":{},"runs":2}})", 2 * tokens));
}

TEST_F(Preview, KeepsToTheAllowedFoldersAndToThoseOfRules) {
  settings.allowed_folders = {"Bills"};
  settings.refine_rule_folders = true;
  save();
  add_rule("pdf", {move_to("Clients/Birch")});
  model_says(
      R"({"a.txt": "Bills", "b.txt": "Secrets", "c.txt": "?: You asked to leave offers", "x.pdf": "Contracts", "y.pdf": "Finance/2024"})");
  // The allowed folders bind the model's own choices, not the rule's: `Clients/Birch` isn't among
  // them and still holds. `Contracts` goes below it, while `Finance/2024` leads out of it and
  // leaves the plain rule row.
  const CombinedPreview shown = preview({"a.txt", "b.txt", "c.txt", "x.pdf", "y.pdf"});
  EXPECT_THAT(rows_of(shown),
              ElementsAre("rule+ai x.pdf -> Clients/Birch/Contracts", "rule y.pdf -> Clients/Birch",
                          "ai a.txt -> Bills", "fallback b.txt -> Needs Review", "ai c.txt = "));
  EXPECT_EQ(shown.rows[4].reason->text, "?: You asked to leave offers");
}

// The folder for what is unsure isn't for what the model leaves alone.
TEST_F(Preview, LeavesAloneWhatTheModelLeaves) {
  // Three ways to name no folder: null, `N/A`, and a row with a reason alone. Each means that the
  // file stays.
  for (const char* left :
       {R"({"file":"b.txt","targetFolder":null})", R"({"file":"b.txt","targetFolder":"N/A"})",
        R"({"file":"b.txt","reason":"It may stay."})"}) {
    const std::string reply =
        fmt::format(R"({{"sortingPlan":[{{"file":"a.txt","targetFolder":"Garden"}},{}]}})", left);
    server.play(
        json::to_json_string(json::Value::Array{json::Value::Object{{"always", true}, {"text", reply}}}));
    EXPECT_THAT(rows_of(preview({"a.txt", "b.txt"})), ElementsAre("ai a.txt -> Garden", "ai b.txt = "))
        << left;
  }
}

TEST_F(Preview, SendsAHundredFilesAtMostAndNoMoreThanTheDayAllows) {
  settings.daily_file_cap = 130;
  save();
  model_says("{'*': 'Letters'}");
  Texts names;
  for (int i = 0; i < 150; ++i) names.push_back(fmt::format("{}.txt", i));
  const auto sent_carried_capped = [&] {
    const CombinedPreview shown = preview(names);
    return std::vector{shown.ai_step.files_sent, shown.counts.carried_over, shown.counts.capped_by_daily};
  };
  // Of 150 files, 100 go in the first run and 50 are carried over. That leaves 30 of the day's
  // 130, so the second run caps 120 and the third all 150. Previews use up the day's allowance
  // though nothing is applied.
  EXPECT_THAT(sent_carried_capped(), ElementsAre(100, 50, 0));
  EXPECT_THAT(sent_carried_capped(), ElementsAre(30, 0, 120));
  EXPECT_THAT(sent_carried_capped(), ElementsAre(0, 0, 150));
  EXPECT_EQ(preview(names).ai_step.skipped_reason, AiStepSkipReason::kDailyCapFiles);
}

TEST_F(Preview, WithoutAUsableAnswerTheRulesStillShow) {
  add_rule("pdf", {move_to("Invoices")});
  // A refused request, prose, JSON without a plan, and JSON of another shape. In each case `a.txt`
  // gets no row and the rule's row remains.
  for (const char* script : {R"([{"status": 400, "always": true}])", R"([{"text": "Sure!", "always": true}])",
                             R"([{"text": "{\"answer\": 42}", "always": true}])",
                             R"([{"text": "{\"Bills\": [\"a.txt\"]}", "always": true}])"}) {
    server.play(script);
    const CombinedPreview shown = preview({"a.txt", "i.pdf"});
    EXPECT_THAT(rows_of(shown), ElementsAre("rule i.pdf -> Invoices")) << script;
    EXPECT_THAT(shown.warnings, ElementsAre(testing::Field(&Sentence::code, kModelDidNotRun.code)));
    EXPECT_EQ(shown.warnings[0].text, "The AI step did not run: " + shown.ai_step.error->text);
  }
  // A failed preview counts neither towards turning the step off nor as a run of the day.
  EXPECT_EQ(status().config.consecutive_failures, 0);
  EXPECT_EQ(status().usage_today.runs, 0);
}

}  // namespace
}  // namespace quorva::ai_step
