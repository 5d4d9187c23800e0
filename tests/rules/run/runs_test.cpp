/*
 * Runs rules on real files in a sandbox folder and compares what is left there with what each case
 * expects. A test puts files, stores a rule or keeps it as a draft, runs or previews it, and then
 * reads the folder back as sorted "path: content" lines. Beside the folder it looks at action
 * logs, History rows, backups and tags, and many cases run a second time, because a rule must know
 * its own output. The database is shared by the steps of a test, so earlier runs, edits and undos
 * decide what later ones do. HOME lies in the sandbox while a test runs. The last cases cover
 * damaged rules, several rules in order, moved folders and the guards that keep runs apart.
 */
#include <fcntl.h>
#include <fmt/format.h>
#include <gmock/gmock.h>
#include <sys/stat.h>

#include <future>

#include "db/index/file_index.h"
#include "db/ledger/session_history.h"
#include "db/rules.h"
#include "db/settings.h"
#include "documents/ocr/installation.h"
#include "files/backup/backup_restore.h"
#include "files/backup/backups.h"
#include "files/move/running_operations.h"
#include "history/ledger/recovery.h"
#include "history/undo/undo_session.h"
#include "json/sentence.h"
#include "knowledge/graph/write_card.h"
#include "knowledge/reading/begun_readings.h"
#include "os/file_tags.h"
#include "rules/run/automation_guard.h"
#include "rules/run/file_actions.h"
#include "rules/run/file_choice.h"
#include "rules/run/moved_folders.h"
#include "rules/run/preview.h"
#include "rules/run/preview_phrases.h"
#include "rules/run/preview_summary.h"
#include "rules/run/rule_run.h"
#include "rules/run/rules_in_order.h"
#include "rules/run/run_phrases.h"
#include "rules/run/stored_rules.h"
#include "tests/another_user.h"
#include "tests/documents/pdf/pdf_file.h"
#include "tests/history/folder_test_base.h"
#include "tests/rules/written.h"

namespace quorva::rules {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::IsSupersetOf;
using testing::Not;
using testing::StartsWith;
using testing::ThrowsMessage;
using Texts = std::vector<std::string>;

// Compares by the phrase that the error was made from and not by its text, so a new wording breaks
// no test. The matcher holds a reference, so the phrase must outlive it, as constants like
// kTurnedOff do.
auto refuses_with(const Phrase& phrase) {
  return testing::Throws<Error>(testing::Truly([&phrase](const Error& error) { return error.is(phrase); }));
}

// Every path that a test gives to put() is relative to the folder, and tree() gives one sorted
// line for each file, as "Old/a.txt: a". An empty folder shows as "Papers/", which is why many
// expectations name folders that a rule has emptied.
class Runs : public FolderTestBase {
 protected:
  // Destinations such as "~/Old" and the protected .config folder are looked up below HOME, so it
  // must point into the sandbox before a rule is stored or run. The last argument of setenv lets
  // it replace the value that is there.
  void SetUp() override {
    fs::create_directories(sandbox_ / "home/.config");
    setenv("HOME", (sandbox_ / "home").c_str(), 1);
  }
  void TearDown() override { setenv("HOME", real_home_.c_str(), 1); }

  // Hands back the id that the store gave the rule, or the one that the rule brought along. Tests
  // that edit a rule later must put this id into it, or update_rule would not know which one is
  // meant.
  std::string save(const Rule& rule) { return *create_rule(*db, rule).rule.id; }
  // A rule without conditions matches every file, so only its actions matter in such a test.
  std::string save_for_all(std::vector<Action> actions) { return save(rule_of({}, std::move(actions))); }

  // Looks at the disk anew at each call. A second run therefore gets the files under the names
  // that the first one gave them, which is what the tests of repeated runs depend on.
  RuleInput all_files() {
    RuleInput input{{}, folder};
    for (const auto& entry : fs::recursive_directory_iterator(folder)) {
      // is_directory() follows links, so the link is asked for first: a link to a folder is handed
      // over as a path of its own. Pipes and other special files come along, too.
      if (entry.is_symlink() || !entry.is_directory()) input.paths.push_back(entry.path());
    }
    // The iterator promises no order, but the order decides who gets a number. With "one/report
    // copy.pdf" before "two/report copy.pdf" the first keeps the plain name and the second gets "
    // (1)".
    std::ranges::sort(input.paths);
    return input;
  }
  // Takes the answer to the question about broad matches for granted. A test that wants the
  // question calls run_automation itself with kAskFirst.
  RuleRunResult run(const std::string& id, const RuleInput& input) {
    return run_automation(*db, id, input, IfBroad::kRun, Run());
  }
  RuleRunResult run(const std::string& id) { return run(id, all_files()); }

  void undo(const std::string& session) {
    UndoContext context;
    undo_session(*db, session, {}, context);
  }

  // Makes lines such as "MOVE success" out of the log. The status goes through JSON, so its word
  // is the one that pages get.
  static Texts log_of(const RuleRunResult& result) {
    Texts log;
    for (const RuleActionLog& entry : result.action_logs)
      log.push_back(entry.action_type + " " + *json::to_json_value(entry.status).get<std::string>());
    return log;
  }

  // Goes through the preview of several drafts with just one, and that gives one result for each
  // draft, so at(0) is there. Nothing is stored.
  RuleDryRunResult dry_run_draft(const Rule& draft, const RuleInput& input) {
    return dry_run_drafts(*db, {draft}, input, Run()).at(0);
  }

  using Run = quorva::Run;  // Tests have a function of that name.

 private:
  // Is filled when the fixture is made, before SetUp changes HOME. A std::string must not be made
  // from a null pointer, so an unset HOME is asked for first.
  const std::string real_home_ = getenv("HOME") ? getenv("HOME") : "";
};

// "a.pdf" becomes "paid a.pdf" in Bills, where another file has that name, so it ends as "paid a
// (1).pdf". Move and rename are one step on the disk, else the file would lie in Bills under its
// old name for a moment and History would need two rows.
TEST_F(Runs, MoveAndRenameInOneStepThatUndoTakesBackButForTags) {
  put("a.pdf", "a");
  put("b.txt", "b");
  put("Bills/paid a.pdf", "other");
  const Texts before = tree();
  const auto result = run(save(
      rule_of({{"name", "is", "a.pdf"}}, {move_to("Bills"), rename_to("paid {stem}"), tag_with("paid")})));

  EXPECT_THAT(tree(), ElementsAre("Bills/paid a (1).pdf: a", "Bills/paid a.pdf: other", "b.txt: b"));
  // Three actions succeeded, but there is one row: the tag has none, and the move and the rename
  // share theirs.
  EXPECT_THAT(rows(result.session_id), ElementsAre("a.pdf -> Bills/paid a (1).pdf"));
  ASSERT_THAT(log_of(result), ElementsAre("MOVE success", "RENAME success", "TAG success"));
  // The log must tell the name that the file really got, with its number, and not the one that the
  // pattern gave.
  EXPECT_EQ(*result.action_logs[1].details.text_at("/to"), "paid a (1).pdf");
  EXPECT_EQ(result.files.processed, 1);

  undo(result.session_id);
  EXPECT_EQ(tree(), before);
  // Tags are no part of History, so the undo brings the name and the folder back and leaves "paid"
  // on the file.
  EXPECT_THAT(read_file_tags(folder / "a.pdf"), ElementsAre("paid"));
}

// Many of these rules would change their own output if it were taken for a new file: "a" becomes
// "a_v2" and would then become "a_v2_v2", and "./Old" would nest in itself. The second run has to
// find nothing to do.
TEST_F(Runs, ChangeNothingTheSecondTime) {
  const std::vector<Action> kRules[] = {
      {rename_to("{stem}_v2")},
      {replace_in_name("a", "aa")},
      {move_to("./Old/2024")},
      {move_to("./Old")},
      {move_to("./{mime}")},
      {move_to("Old")},
      {move_to("Old/{ext}")},
      {move_to("By name/{stem}")},
      {move_to("{stem}"), rename_to("{size}")},
      {rename_to("Taken")},
      {move_to("Old"), rename_to("{size} {name}"), tag_with("old")},
  };
  // Without a root the runs get nothing but the paths, and still have to know their output.
  for (const bool has_root : {true, false}) {
    for (const auto& actions : kRules) {
      SCOPED_TRACE(json::to_json_string(actions) + (has_root ? "" : " without a root"));
      fs::remove_all(folder);
      put("a.txt", "one");
      put("sub/a.txt", "another");
      put("Taken.txt", "taken");
      // "taken" has five bytes, so Taken.txt matches no rule here. It is in the way of the rule
      // that renames to "Taken". The other two files have three and seven bytes, hence the two
      // processed files below.
      const std::string id = save(rule_of({{"size", "not_equals", 5}}, actions));
      const auto run_it = [&] {
        return run(id, {all_files().paths, has_root ? all_files().root : std::nullopt});
      };
      EXPECT_EQ(run_it().files.processed, 2);
      const Texts after_first = tree();
      const size_t backups = list_backups().backups.size();

      // An idle run must leave no trace: no entry in History, which would have nothing to undo,
      // and no further backup.
      const RuleRunResult second = run_it();
      EXPECT_EQ(tree(), after_first);
      EXPECT_EQ(second.status, RunStatus::kSkipped);
      EXPECT_EQ(second.session_id, "");
      EXPECT_EQ(list_backups().backups.size(), backups);

      delete_rule(*db, id);  // A model writes the same one again.
      // What counts as output can't hang on the stored rule alone, for that was deleted. The same
      // conditions and actions stored afresh must still leave the files as they are.
      const std::string again = save(rule_of({{"size", "not_equals", 5}}, actions));
      run(again, {all_files().paths, has_root ? all_files().root : std::nullopt});
      EXPECT_EQ(tree(), after_first);
    }
  }
}

// The undo makes a.txt a new file again, so the next run renames it to "a+.txt". Another rule then
// moves it to Old. The last run has to know it there by more than its path, or it would become
// "a++.txt".
TEST_F(Runs, KnowTheirOutputAfterOtherMovesButNotAfterAnUndo) {
  put("a.txt", "a");
  const std::string id = save_for_all({rename_to("{stem}+")});
  undo(run(id).session_id);
  run(id);
  run(save_for_all({move_to("Old")}));
  EXPECT_EQ(run(id).files.already_processed, 1);
  EXPECT_THAT(tree(), ElementsAre("Old/a+.txt: a"));
}

// The file has left Bills by another rule and then Archive by hand. The last move was a person's,
// so the first rule may take it once more. Had only the other rule moved it, it would stay, as
// CarryNoFileBackThatAnotherRuleHasTaken shows.
TEST_F(Runs, TakeAFileAgainThatAPersonHasBroughtBack) {
  put("a.txt", "a");
  const std::string id = save_for_all({move_to("Bills")});
  run(id);
  run(save_for_all({move_to("Archive")}));
  fs::create_directory(folder / "In");
  fs::rename(folder / "Archive/a.txt", folder / "In/a.txt");
  run(id);
  EXPECT_THAT(tree(), Contains("Bills/a.txt: a"));
}

TEST_F(Runs, TakeAnEditedFileAgainByTheNameThatItHadBeforeThem) {
  put("a.txt", "a");
  const std::string id = save_for_all({rename_to("{stem} {size}")});
  run(id);
  run(save_for_all({move_to("Old")}));
  // The content grows to two bytes, so the name has to become "a 2". It is built from the stem "a"
  // that the file had before the rule. Built from the present name it would be "a 1 2".
  put("Old/a 1.txt", "bb");
  run(id);
  EXPECT_THAT(tree(), ElementsAre("Old/a 2.txt: bb"));
  put("Old/a 2.txt", "ccc");
  run(id);
  EXPECT_THAT(tree(), ElementsAre("Old/a 3.txt: ccc"));

  run(save_for_all({rename_to("mine")}));  // From here on the name is another's.
  put("Old/mine.txt", "dddd");
  run(id);
  EXPECT_THAT(tree(), ElementsAre("Old/mine.txt: dddd"));
}

// "Take the (1) away" has nothing to do where the other file is still there.
TEST_F(Runs, LeaveAFileThatHasTheWantedNameWithANumber) {
  // Here ' (1)' is what the pattern takes away. The wanted name is taken, and the next free name
  // with a number would be the one that the file has already, so the file is skipped with a
  // reason. Preview and run must give the same one.
  put("report.pdf", "a");
  put("report (1).pdf", "b");
  const std::string id = save_for_all({replace_in_name(R"( \(\d\))", "")});
  const std::string reason = "There is already a file called report.pdf.";
  const auto preview = dry_run_rule_by_id(*db, id, all_files(), Run());
  EXPECT_EQ(preview.actions_preview.at(1).actions.at(0).description.text, "Skipped: " + reason);
  EXPECT_EQ(*run(id).action_logs.at(1).details.text_at("/reason"), reason);
  EXPECT_THAT(tree(), ElementsAre("report (1).pdf: b", "report.pdf: a"));
  // A skip is not remembered as output. As soon as the name is free, the same rule renames the
  // file.
  fs::remove(folder / "report.pdf");
  run(id);
  EXPECT_THAT(tree(), ElementsAre("report.pdf: b"));
}

// The old output is called "Photo IMG_1.jpg", which does not even match "starts with IMG". The
// edited rule still takes it, because it goes back to the name and the folder before its earlier
// run: the result is "IMG_1 (photo).jpg" in Done/2024, not something below Done/new.
TEST_F(Runs, OfAnEditedRuleBeginAtWhatWasBeforeIt) {
  put("IMG_1.jpg", "a");
  put("sub/IMG_2.jpg", "b");
  Rule rule = rule_of({{"name", "starts_with", "IMG"}}, {move_to("./Done/new"), rename_to("Photo {stem}")});
  rule.id = "photos";
  run(save(rule));
  ASSERT_THAT(tree(), ElementsAre("Done/new/Photo IMG_1.jpg: a", "sub/Done/new/Photo IMG_2.jpg: b"));

  rule.name = "Another name";  // That is no edit.
  rule.priority = 7;
  update_rule(*db, rule);
  EXPECT_EQ(run("photos").files.already_processed, 2);

  rule.actions = {move_to("./Done/2024"), rename_to("{stem} (photo)")};
  update_rule(*db, rule);
  // A run that nobody started must not redo finished files because of an edit. Only the run by
  // hand further down applies the new actions to them.
  RuleInput unattended = all_files();
  unattended.is_unattended = true;
  EXPECT_EQ(run("photos", unattended).files.already_processed, 2);
  fs::create_directories(folder / "mine");
  // From here on "./Done/2024" must be counted from "mine", where the person has put the folder,
  // and no longer from "sub".
  fs::rename(folder / "sub/Done", folder / "mine/Done");  // With what lies in it.
  run("photos");
  EXPECT_THAT(tree(), ElementsAre("Done/2024/IMG_1 (photo).jpg: a", "Done/new/",
                                  "mine/Done/2024/IMG_2 (photo).jpg: b", "mine/Done/new/", "sub/"));
}

TEST_F(Runs, OfAnEditedRuleKeepWhatAPersonHasChosenBetweenTwoRules) {
  // One round: the rule runs with "first", a person moves the result from found_at to put_to,
  // another rule runs, the rule is edited and runs again. In the first case scan.txt becomes "scan
  // x.txt", then Mary.txt, then T/Mary.txt, and at last "T/Mary y.txt": the name of the person and
  // the folder of the other rule both hold.
  struct Case {
    Action first;
    std::string found_at, put_to;  // By hand.
    Action other, edited;
    std::string last;
  };
  // In the last two cases "./Z" is counted from Mine. Where the person moved the folder S itself,
  // the S that the rule had made is taken off again, so the file lands in Mine/Z and not in
  // Mine/S/Z.
  const Case kCases[] = {
      {rename_to("{stem} x"), "scan x.txt", "Mary.txt", move_to("T"), rename_to("{stem} y"), "T/Mary y.txt"},
      {move_to("S"), "S/scan.txt", "S/Mary.txt", move_to("T"), rename_to("{stem} y"), "T/Mary y.txt"},
      {move_to("S"), "S/scan.txt", "Mine/scan.txt", rename_to("b"), move_to("./Z"), "Mine/Z/b.txt"},
      {move_to("./S"), "S", "Mine/S", rename_to("b"), move_to("./Z"), "Mine/Z/b.txt"},  // With its folder.
  };
  for (const Case& each : kCases) {
    SCOPED_TRACE(each.put_to + " -> " + each.last);
    fs::remove_all(folder);
    put("scan.txt", "a");
    Rule rule = rule_of({}, {each.first});
    rule.id = save(rule);
    run(*rule.id);
    // A rename on the disk makes no folders, so the one that the person moves the file into has to
    // be there first.
    fs::create_directories((folder / each.put_to).parent_path());
    fs::rename(folder / each.found_at, folder / each.put_to);
    run(save_for_all({each.other}));
    rule.actions = {each.edited};
    update_rule(*db, rule);
    run(*rule.id);
    EXPECT_THAT(tree(), Contains(each.last + ": a"));
  }
}

// By hand, or by another rule. Only a name that nobody else has changed begins anew.
TEST_F(Runs, OfAnEditedRuleKeepNamesThatOthersHaveChanged) {
  // The first case has no change by others, so " x" is taken off and " y" put on: "scan y". In the
  // other two somebody made "b scan x" of it, and that whole name is kept: "b scan x y".
  const struct {
    std::string by_hand, other, last;
  } kCases[] = {{"", "", "scan y"}, {"b scan x", "", "b scan x y"}, {"", "b {stem}", "b scan x y"}};
  for (const auto& [by_hand, other, last] : kCases) {
    SCOPED_TRACE(last);
    fs::remove_all(folder);
    put("scan.txt", "a");
    Rule rule = rule_of({}, {rename_to("{stem} x")});
    rule.id = save(rule);
    run(*rule.id);
    if (!by_hand.empty()) fs::rename(folder / "scan x.txt", folder / (by_hand + ".txt"));
    if (!other.empty()) run(save_for_all({rename_to(other)}));
    rule.actions = {rename_to("{stem} y")};
    update_rule(*db, rule);
    // The preview has to foretell the same start of the name as the run that follows.
    const auto preview = dry_run_rule_by_id(*db, *rule.id, all_files(), Run());
    EXPECT_THAT(preview.actions_preview.at(0).actions.at(0).description.text, HasSubstr(last));
    // The second time shows that the kept name does not grow with each run to "b scan x y y".
    for (int time = 0; time < 2; ++time) run(*rule.id);
    EXPECT_THAT(tree(), ElementsAre(last + ".txt: a"));
  }
}

// Each file ends where the last rule wants it, whatever the earlier ones did, and after an edit, too. Only a
// name that another rule has changed may grow by that.
TEST_F(Runs, OfSeveralRulesComeToAnEnd) {
  const Action kMarc = rename_to("{stem} - Marc");
  const Condition kBill{"name", "contains", "bill"};
  // The rules run as a pair. After they have come to rest, the actions of "edited" replace those
  // of the first rule, and "last" lists where the files must be then.
  struct Case {
    Rule first, second, edited;  // The edited one takes the place of the first.
    Texts last;
  };
  // In the second case "bill 1" becomes "bill 1 - Marc" and then "Photo 1 - Marc". As the second
  // rule has changed that name, the edited first rule keeps it and adds its part once more. "my
  // scan - Marc" was changed by nobody else, so it begins at "my scan" and gets the part only
  // once.
  const Case kCases[] = {
      {rule_of({}, {move_to("Papers")}),
       rule_of({kBill}, {move_to("Bills")}),
       rule_of({}, {move_to("Texts")}),
       {"Bills/bill 1.txt", "Bills/bill 2.txt", "Texts/my scan.txt"}},
      {rule_of({}, {move_to("Papers"), kMarc}),
       rule_of({}, {replace_in_name("^bill ", "Photo ")}),
       rule_of({}, {move_to("Sites"), kMarc}),
       {"Sites/Photo 1 - Marc - Marc.txt", "Sites/Photo 2 - Marc - Marc.txt", "Sites/my scan - Marc.txt"}},
      {rule_of({}, {replace_in_name(" ", "_")}),
       rule_of({}, {rename_to("2026-10-02 {stem}"), move_to("./Done/new")}),
       rule_of({}, {replace_in_name("_", "-")}),
       {"Done/new/2026-10-02 bill-1.txt", "Done/new/2026-10-02 my-scan.txt",
        "Papers/Done/new/2026-10-02 bill-2.txt"}},
  };
  for (const Case& each : kCases) {
    SCOPED_TRACE(each.last.front());
    fs::remove_all(folder);
    for (const char* file : {"bill 1.txt", "my scan.txt", "Papers/bill 2.txt"}) put(file, "a");
    Rule rule = each.first;
    // Without this the second rule would get none of the files that the first one matches. The
    // priority puts the first rule before the other.
    rule.stop_on_match = false;
    rule.priority = 1;
    rule.id = save(rule);
    const Texts ids = {*rule.id, save(each.second)};
    const auto run_both = [&] { return run_rules_in_order(*db, ids, all_files(), Run()).files_changed; };
    // Counts files and not moves: "bill 1.txt" goes through Papers to Bills in the first case, and
    // still it is one.
    EXPECT_EQ(run_both(), 3);
    const Texts after_first = tree();
    run_both();  // One lay where the first rule wants it before any run. Now that one takes it there and
                 // back.
    EXPECT_EQ(tree(), after_first);
    EXPECT_EQ(run_both(), 0);
    // Only the actions change. The id, the priority and the way files are handed on stay, so that
    // the run must see this as an edit of the same rule.
    rule.actions = each.edited.actions;
    update_rule(*db, rule);
    run_both();
    const Texts after_edit = tree();
    for (const std::string& file : each.last) EXPECT_THAT(after_edit, Contains(file + ": a"));
    EXPECT_EQ(run_both(), 0);
    EXPECT_EQ(tree(), after_edit);
  }
}

// The first rule alone would make "new a.txt" of both files in one folder, and one of them would
// need a number. The second rule adds their sizes, 1 and 2, so the names differ in the end, and no
// "(1)" may be left in them.
TEST_F(Runs, OfAnEditedRuleNumberNoFilesThatALaterOneTellsApart) {
  put("a.txt", "1");
  put("Papers/a.txt", "22");
  Rule rule = rule_of({}, {replace_in_name("_", " ")});
  rule.stop_on_match = false;
  rule.priority = 1;
  rule.id = save(rule);
  const Texts ids = {*rule.id, save_for_all({move_to("All"), rename_to("{stem} {file.size}")})};
  run_rules_in_order(*db, ids, all_files(), Run());
  EXPECT_THAT(tree(), ElementsAre("All/a 1.txt: 1", "All/a 2.txt: 22", "Papers/"));
  rule.actions = {rename_to("new {stem}")};
  update_rule(*db, rule);
  run_rules_in_order(*db, ids, all_files(), Run());
  EXPECT_THAT(tree(), ElementsAre("All/new a 1.txt: 1", "All/new a 2.txt: 22", "Papers/"));
}

TEST_F(Runs, CarryNoFileBackThatAnotherRuleHasTaken) {
  put("bill.pdf", "a");
  const std::string papers = save_for_all({move_to("Papers")}), bills = save_for_all({move_to("Bills")});
  // Each rule has had the file once. In the third run it lies in Bills through the other rule, and
  // Papers must not fetch it back, or the two would carry it to and fro for ever.
  for (const std::string& id : {papers, bills, papers, bills}) run(id);
  EXPECT_THAT(tree(), ElementsAre("Bills/bill.pdf: a", "Papers/"));
  // This rule wants the same as the first, but it was stored anew. That counts as a fresh wish, so
  // the file moves.
  run(save_for_all({move_to("Papers")}));  // Somebody wants it back.
  EXPECT_THAT(tree(), ElementsAre("Bills/", "Papers/bill.pdf: a"));

  // In one run, the second rule gets what the first one has made, also when it is no new rule.
  Rule away = rule_of({}, {move_to("Away")});
  away.priority = 1;
  away.stop_on_match = false;
  const Texts ids = {save(away), save_for_all({move_to("Old")})};
  for (const char* file : {"Old/1.txt", "Old/2.txt"}) {
    put(file, "c");
    // The file starts in Old, goes to Away by the first rule and back to Old by the second. Seen
    // from outside nothing moves, and the preview must count it so.
    EXPECT_EQ(dry_run_rules(*db, ids, {{folder / file}, folder}, Run()).files_moved, 0);
    run_rules_in_order(*db, ids, {{folder / file}, folder}, Run());
    EXPECT_THAT(tree(), Contains(std::string(file) + ": c"));
  }
}

// A file with two names (hard links) has no identity, as all files on memory sticks.
TEST_F(Runs, KnowAFileThatWasMovedByHandButNotAnEqualOne) {
  // With the second link the file can't be known by its number on the disk, so the runs need other
  // marks to tell it from an equal one.
  for (const bool has_identity : {true, false}) {
    fs::remove_all(folder);
    put("bill.pdf", "bill");
    if (!has_identity) fs::create_hard_link(folder / "bill.pdf", sandbox_ / "link");
    const std::string id = save_for_all({rename_to("2023 {stem}")});
    run(id);
    // Same name and same bytes as the file that was renamed a moment ago, yet a new file: it has
    // to be renamed too and gets " (1)".
    put("bill.pdf", "bill");  // Downloaded again.
    if (!has_identity) fs::create_hard_link(folder / "bill.pdf", sandbox_ / "other link");
    fs::create_directory(folder / "x");
    run(id);
    EXPECT_THAT(tree(), ElementsAre("2023 bill (1).pdf: bill", "2023 bill.pdf: bill", "x/"));
    // Moved by hand, the renamed file must be known as output in its new folder. Otherwise it
    // would become "2023 2023 bill.pdf".
    fs::rename(folder / "2023 bill.pdf", folder / "x/2023 bill.pdf");
    run(id);
    EXPECT_THAT(tree(), ElementsAre("2023 bill (1).pdf: bill", "x/2023 bill.pdf: bill"));
  }
}

// Each goes on from the name that the one before has made, and a preview says so.
TEST_F(Runs, RenameInSteps) {
  put("a copy.txt", "a");
  const std::string id =
      save_for_all({rename_to("{size} {stem}"), replace_in_name(" copy", ""), rename_to("{stem}!")});
  const auto described = [&] {
    const RuleDryRunResult preview = dry_run_rule_by_id(*db, id, all_files(), Run());
    Texts rows;
    for (const ActionDescription& row : preview.actions_preview.at(0).actions)
      rows.push_back(row.description.text);
    return rows;
  };
  EXPECT_THAT(described(), ElementsAre("Rename a copy.txt to 1 a copy.txt", "Rename 1 a copy.txt to 1 a.txt",
                                       "Rename 1 a.txt to 1 a!.txt"));
  run(id);
  EXPECT_THAT(tree(), ElementsAre("1 a!.txt: a"));
  // The new content is as long as the old, so the size in the name stays right and none of the
  // three steps has anything to do.
  put("1 a!.txt", "b");  // Edited.
  EXPECT_THAT(described(), testing::Each(StartsWith("Skipped: ")));
  EXPECT_EQ(run(id).status, RunStatus::kSkipped);
  EXPECT_THAT(tree(), ElementsAre("1 a!.txt: b"));
}

// Both rules use the stem, so each could feed on the work of the other. From "x" the first makes
// "By name/x/2023 x" and the second "2023 x_paid". Neither a second folder, nor a second year, nor
// a second "_paid" may appear.
TEST_F(Runs, OfTwoRulesThatRenameComeToAnEnd) {
  put("x.txt", "a");
  Rule dated = rule_of({}, {move_to("By name/{stem}"), rename_to("2023 {stem}")});
  Rule paid = rule_of({}, {rename_to("{stem}_paid")});
  dated.priority = 1;
  dated.stop_on_match = paid.stop_on_match = false;
  const Texts ids = {save(dated), save(paid)};
  const auto run_both = [&](const Texts& rules) { run_rules_in_order(*db, rules, all_files(), Run()); };
  run_both(ids);
  const char* place = "By name/x/2023 x_paid.txt";
  EXPECT_THAT(tree(), ElementsAre(std::string(place) + ": a"));
  // The file is edited before each round, and the rounds use both rules or just one of them. The
  // content differs between rounds, so only the start of the line is compared.
  for (const Texts& rules : {ids, {ids[1]}, {ids[0]}, ids}) {
    put(place, "edited " + std::to_string(rules.size()));
    run_both(rules);
    EXPECT_THAT(tree(), ElementsAre(StartsWith(place)));
  }
}

// A person may well edit a file that was renamed. A run by hand takes such a file again, by its
// earlier name, but one that nobody started must leave it, or "new a.txt" would change with every
// time it is saved.
TEST_F(Runs, ThatNobodyStartedKnowTheirOutputAlsoAfterAnEdit) {
  const auto run_unattended = [&](const std::string& id) {
    RuleInput input = all_files();
    input.is_unattended = true;
    return run(id, input);
  };
  put("a.txt", "a");
  const std::string id = save_for_all({rename_to("new {stem}")});
  const std::string session = run_unattended(id).session_id;
  put("new a.txt", "edited");
  EXPECT_EQ(run_unattended(id).files.already_processed, 1);
  EXPECT_THAT(tree(), ElementsAre("new a.txt: edited"));

  // The undo takes the file out of what the rule has done. From then on it is new, also for a run
  // that nobody started.
  undo(session);
  put("a.txt", "edited again");
  EXPECT_EQ(run_unattended(id).files.processed, 1);
}

// As for all of them at once.
TEST_F(Runs, OfFilesThatComeOneByOneGiveNoNameToThoseThatHadOthers) {
  const std::string id = save_for_all({move_to("Done"), rename_to("report")});
  for (const bool is_unattended : {true, false}) {
    fs::remove_all(folder);
    // No rule has made this file, so scan.pdf may stand beside it with a number.
    put("Done/report.pdf", "the person's own");
    // All become "report". The first a.txt gets "report.txt". b.txt had another name, so a number
    // would hide that two different names became one, and it stays. The second a.txt had the same
    // name as the first and gets " (1)". "scan 2.pdf" stays for the same reason as b.txt.
    for (const char* name : {"a.txt", "b.txt", "scan.pdf", "a.txt", "scan 2.pdf"}) {
      put(name, name);
      const RuleInput input{.paths = {folder / name}, .root = folder, .is_unattended = is_unattended};
      const auto preview = dry_run_rule_by_id(*db, id, input, Run());
      run(id, input);
      // The second action is the rename. Where the preview calls it skipped, the file must still
      // lie in its old place after the run, and nowhere else.
      EXPECT_EQ(preview.actions_preview.at(0).actions.at(1).skipped, fs::exists(folder / name)) << name;
    }
    EXPECT_THAT(tree(), ElementsAre("Done/report (1).pdf: scan.pdf", "Done/report (1).txt: a.txt",
                                    "Done/report.pdf: the person's own", "Done/report.txt: a.txt",
                                    "b.txt: b.txt", "scan 2.pdf: scan 2.pdf"));
  }
}

// All four are stopped before the first file is touched: an unknown rule, one that is turned off,
// one that would give two files one name, and one whose pattern takes too long.
TEST_F(Runs, AreRefusedBeforeAnythingChanges) {
  put("a.txt", "a");
  // Sixty times "a" and then "!" is the worst text for "(a+)+$": the end never fits, and the
  // search tries each way to split the letters before it gives up.
  put(std::string(60, 'a') + "!.txt", "b");
  const Texts before = tree();
  Rule off = rule_of({}, {move_to("Old")});
  off.enabled = false;
  const std::pair<std::string, const char*> kCases[] = {
      {"nobody", "Rule not found: nobody"},
      {save(off), "'Tidy' is turned off."},
      {save_for_all({rename_to("Same")}), "rename 2 files in the same folder to 'Same.txt'"},
      {save(rule_of({{"name", "regex", "(a+)+$", {}, true}}, {move_to("Old")})), "takes too long"},
  };
  for (const auto& each : kCases)
    EXPECT_THAT([&] { run(each.first); }, ThrowsMessage<Error>(HasSubstr(each.second)));
  EXPECT_EQ(tree(), before);
  // Not even a backup is made, so the checks come before it.
  EXPECT_THAT(list_backups().backups, IsEmpty());
}

// 199 files run without a question and 200 lead to one, though the rule takes the whole folder
// both times.
TEST_F(Runs, AskBeforeTheyChangeMostOfManyFiles) {
  for (int i = 0; i < 199; ++i) put(fmt::format("{}.txt", i), "x");
  const std::string id = save_for_all({move_to("Old")});
  const auto ask = [&] { return run_automation(*db, id, all_files(), IfBroad::kAskFirst, Run()); };
  // The undo shows that the run really took place, since an answer with a question would have no
  // session. It also puts the files back, so that the next run finds all of them at the start.
  undo(ask().session_id);

  put("one more.txt", "x");
  const RuleRunResult question = ask();
  EXPECT_EQ(question.status, RunStatus::kNeedsConfirmation);
  EXPECT_EQ(question.broad_match.value().files_to_change, 200);
  // The question has to come before the first change, and it carries the figure that the person is
  // asked about.
  EXPECT_FALSE(fs::exists(folder / "Old"));
  EXPECT_EQ(run(id).files.processed, 200);
}

// a.txt is given twice and moves once. The link, the pipe and the name that is no valid UTF-8 fail
// with a log line each. The path where nothing lies is no failure and is listed as missing. As one
// file moved and others failed, the status is "partial".
TEST_F(Runs, TakeOnlyRegularFilesAndEachOnce) {
  put("a.txt", "a");
  put("bad\xff.txt", "b");
  fs::create_symlink("a.txt", folder / "link");
  mkfifo((folder / "pipe").c_str(), 0600);
  const auto result =
      run(save_for_all({move_to("Old")}), {{folder / "a.txt", folder / "a.txt", folder / "link",
                                            folder / "pipe", folder / "bad\uFFFD.txt", folder / "gone"},
                                           folder});
  EXPECT_THAT(log_of(result),
              ElementsAre("METADATA failed", "METADATA failed", "METADATA failed", "MOVE success"));
  EXPECT_THAT(result.missing_paths, ElementsAre((folder / "gone").native()));
  EXPECT_EQ(result.status, RunStatus::kPartial);
}

// The file can't be handled, but that is only worth a failure where the rule might have taken it.
// A rule for PDFs is no match for ".txt" whatever the size is. Where the name says "bad" or only
// the size decides, it may match, so it fails.
TEST_F(Runs, TellOfAFileWithAnInvalidNameOnlyWhereItMayMatch) {
  put("bad\xff.txt", "b");
  const RuleInput input{{folder / "bad\uFFFD.txt"}, folder};
  const std::pair<std::vector<Condition>, int> kCases[] = {
      {{{"ext", "is", "pdf"}}, 0},
      {{{"ext", "is", "pdf"}, {"size", "gt", "1 KB"}}, 0},
      {{{"name", "contains", "bad"}}, 1},
      {{{"size", "gt", "1 KB"}}, 1},
  };
  for (const auto& [conditions, failed] : kCases) {
    const RuleRunResult result = run(save(rule_of(conditions, {move_to("Old")})), input);
    EXPECT_EQ(result.files.failed, failed) << json::to_json_string(conditions);
    EXPECT_EQ(result.files.evaluated, 1);
  }
}

// Four paths are given, but b.xmp goes along with b.jpg, which makes five. a.xmp is both given and
// taken along, and must not be counted a second time.
TEST_F(Runs, CountWhatGoesAlongWithAFileOnce) {
  for (const char* name : {"a.jpg", "a.xmp", "b.jpg", "b.xmp", "c.txt"}) put(name, name);
  const std::string rule = save(rule_of({{"ext", "is", "jpg"}}, {move_to("Photos")}));
  const RuleRunResult result =
      run(rule, {{folder / "a.jpg", folder / "a.xmp", folder / "b.jpg", folder / "c.txt"}, folder});
  EXPECT_EQ(result.files.evaluated, 5);
  EXPECT_TRUE(fs::exists(folder / "Photos/b.xmp"));
}

// As when all photos of a card are copied first, or an editor saves later.
TEST_F(Runs, BringFilmsToTheirOwnSubtitlesThatWentAhead) {
  // Gives each kind of file a rule of its own to the same folder, so that the subtitles can go
  // first and the films must find them.
  const auto rule_for = [&](const char* extension) {
    return save(rule_of({{"ext", "is", extension}}, {move_to("Video")}));
  };
  const std::string films = rule_for("mp4");
  for (const std::string kind : {"srt", "sha256"}) {
    // a/film.mp4 has no subtitles. It comes first in the order of paths and would take the name
    // "film". Then the subtitles of b would lie beside the wrong film, so b takes "film", c takes
    // "film (1)" with both of its files, and a has to go to "film (2)".
    const Texts names{"a/film.mp4", "b/film.mp4",     "b/film." + kind,
                      "c/film.mp4", "c/film." + kind, "c/film.en." + kind};
    // The content is the letter of the folder, so the lines of tree() show where each file came
    // from after the names have become alike.
    for (const std::string& name : names) put(name, name.substr(0, 1));
    const auto first = run(rule_for(kind.c_str())), second = run(films);
    EXPECT_THAT(tree(), IsSupersetOf(Texts{"Video/film (1).en." + kind + ": c", "Video/film (1).mp4: c",
                                           "Video/film (1)." + kind + ": c", "Video/film (2).mp4: a",
                                           "Video/film.mp4: b", "Video/film." + kind + ": b"}));
    // The later run is undone first, for it built on the names of the earlier one.
    undo(second.session_id);
    undo(first.session_id);
    // Removing succeeds only where the file is, so this proves the undo and also clears the folder
    // for the next kind.
    for (const std::string& name : names) EXPECT_TRUE(fs::remove(folder / name)) << name;
  }
}

TEST_F(Runs, LeaveOutOfANameWhatItHasAlready) {
  // The size of each file is 1. A part of the pattern that already stands at its place is not
  // added again: "1 a" becomes "1 a 1", "b 1" becomes "1 b 1", and "1 c 1" stays.
  const auto id = save_for_all({rename_to("{file.size} {stem} {file.size}")});
  for (const char* name : {"1 a.txt", "b 1.txt", "1 c 1.txt", "d.txt"}) put(name, "x");
  run(id);
  EXPECT_THAT(tree(), ElementsAre("1 a 1.txt: x", "1 b 1.txt: x", "1 c 1.txt: x", "1 d 1.txt: x"));
}

TEST_F(Runs, BringEditsThatComeLateToTheirPhoto) {
  // Both rules ask for ".jpg" only. An edit moves because it belongs to a photo, and one that
  // belongs to none has to stay.
  Rule renames = rule_of({{"ext", "is", "jpg"}}, {rename_to("my {stem}")});
  renames.stop_on_match = false;
  const Texts rules{save(renames), save(rule_of({{"ext", "is", "jpg"}}, {move_to("Photos")}))};
  // Takes the name "my 5.jpg" before the first photo comes. That one is numbered " (1)", and its
  // edits must follow to the number and not to this older photo.
  put("Photos/my 5.jpg", "old");
  const auto arrive = [&](const std::string& name, const std::string& content) {
    put(name, content);
    run_rules_in_order(*db, rules, {.paths = {folder / name}, .root = folder, .is_unattended = true}, Run());
  };
  arrive("5.jpg", "1st");
  arrive("5.xmp", "of the 1st");
  // Has the name of the first photo again and gets " (2)". The edits of the first one are not
  // drawn to it.
  arrive("5.jpg", "2nd");
  arrive("6.xmp", "of nobody");
  arrive("7.jpg", "1st");
  // Here the edits and their photo come in one run, while an older "my 7.jpg" already lies in
  // Photos. What arrives together belongs together, so both get " (1)".
  put("7.xmp", "of the 2nd");
  put("7.jpg", "2nd");
  run_rules_in_order(*db, rules, {{folder / "7.jpg", folder / "7.xmp"}, folder}, Run());
  const Texts all{"6.xmp: of nobody",
                  "Photos/my 5 (1).jpg: 1st",
                  "Photos/my 5 (1).xmp: of the 1st",
                  "Photos/my 5 (2).jpg: 2nd",
                  "Photos/my 5.jpg: old",
                  "Photos/my 7 (1).jpg: 2nd",
                  "Photos/my 7 (1).xmp: of the 2nd",
                  "Photos/my 7.jpg: 1st"};
  EXPECT_EQ(tree(), all);
  // Edits alone, one without a photo and one beside its photo, give the rules nothing to do.
  run_rules_in_order(*db, rules, {{folder / "6.xmp", folder / "Photos/my 5 (1).xmp"}, folder}, Run());
  EXPECT_EQ(tree(), all);
}

TEST_F(Runs, NumberWhatComesLateWhereItsFileHasTheLikeByNow) {
  put("film.mp4", "film");
  // The list is given as a JSON array here. Elsewhere in these tests it is text with commas, such
  // as "txt, pdf", and both must work.
  Rule rule = rule_of({{"ext", "in", json::Value::Array{"mp4", "srt"}}}, {move_to("Video")});
  const std::string id = save(rule);
  run(id);
  // The subtitles come after their film has moved, and a file of their new name already lies in
  // Films. They must get a number there, for the other file may not be replaced.
  put("film.srt", "late");
  put("Films/film.srt", "other");
  rule.id = id;
  rule.actions = {move_to("Films")};
  update_rule(*db, rule);
  const RuleInput both{{folder / "film.srt", folder / "Video/film.mp4"}, folder};
  // The preview has to name the numbered place, too, since the person decides by it.
  const RuleDryRunResult preview = dry_run_rule_by_id(*db, id, both, Run());
  EXPECT_EQ(*preview.actions_preview.at(1).actions.at(0).details.text_at("/to"),
            folder / "Films/film (1).srt");
  run(id, both);
  EXPECT_THAT(tree(), IsSupersetOf(Texts{"Films/film (1).srt: late", "Films/film.srt: other"}));
}

// Both had one name before, so their numbers cost them nothing.
TEST_F(Runs, NumberFilesOfOneNameAlsoAfterAnEdit) {
  // The sizes are 3 and 5, so the first run makes "3 IMG_1" and "5 IMG_1" in Photos. After the
  // edit both start from "IMG_1" again and become "IMG_1 new". That is no loss of a name, so one
  // gets " (1)" and the run is not refused.
  put("IMG_1.jpg", "ann");
  put("Ben/IMG_1.jpg", "other");
  Rule renames = rule_of({{"ext", "is", "jpg"}}, {rename_to("{file.size} {stem}")});
  renames.stop_on_match = false;
  renames.id = save(renames);
  const Texts rules{*renames.id, save(rule_of({{"ext", "is", "jpg"}}, {move_to("Photos")}))};
  const auto run_all = [&] { run_rules_in_order(*db, rules, all_files(), Run()); };
  run_all();
  renames.actions = {rename_to("{stem} new")};
  update_rule(*db, renames);
  run_all();
  EXPECT_THAT(tree(), IsSupersetOf(Texts{"Photos/IMG_1 new (1).jpg: other", "Photos/IMG_1 new.jpg: ann"}));
}

TEST_F(Runs, FetchWhatAKillHasLeftBehind) {
  // Edits are named in two ways: ".xmp" takes the place of the extension, and ".md5" is put after
  // it. Both have to be found.
  for (const auto& [file, edits] : {std::pair("5.jpg", "5.xmp"), {"film.jpg", "film.jpg.md5"}}) {
    put(file, "photo");
    put(edits, "edits");
    const auto rule = save(rule_of({{"ext", "is", "jpg"}}, {move_to("Photos")}));
    run(rule);
    // Makes the state that a kill leaves between the two moves: the photo has arrived, its edits
    // still lie at home, and the session is open.
    fs::rename(folder / "Photos" / edits, folder / edits);
    Connection(*db).batch("UPDATE sort_sessions SET status = 'in_progress'");
    EXPECT_THAT(recover_interrupted_runs(*db), IsEmpty());
    // The photo is finished output by now, so a run that looked only for new photos would pass the
    // edits by.
    run(rule);
    EXPECT_TRUE(fs::exists(folder / "Photos" / edits)) << edits;
  }
}

TEST_F(Runs, TakeNoFileForWhatTheyCouldNotReadInIt) {
  for (const char* name : {"damaged.docx", "hay.txt", "photo.jpg"}) put(name, "hay");
  put("latin.txt", "caf\xE9");
  put("large.pdf", "");
  fs::resize_file(folder / "large.pdf", 51 * 1024 * 1024);
  // The other user has to get through to the files. Only the photo is closed to them, as its owner
  // alone may read it.
  fs::permissions(sandbox_.path(), fs::perms(0755));
  fs::permissions(folder / "photo.jpg", fs::perms::owner_read);

  // Lists the matched names and then, with "! " before them, the files that the rule could not
  // judge. A file that stands in neither list is simply no match.
  const auto names_for = [&](const Rule& rule) {
    const FileChoice choice = as_another_user([&] {
      PatternBudget budget;
      return choose_files(rule, all_files().paths, budget, Run());
    });
    Texts names;
    for (const FileMetadata& file : choice.matched) names.push_back(file.name);
    for (const auto& file : choice.untaken) names.push_back("! " + short_path(file.path));
    return names;
  };
  const Action move = move_to("Old");
  Rule not_secret = rule_of({{"content", "contains", "secret"}}, {move});
  // "None of these" is where it matters: a file that can't be read does not show the word either,
  // and must not be taken because of that.
  not_secret.conditions.op = "NONE";
  EXPECT_THAT(names_for(not_secret), ElementsAre("hay.txt", "latin.txt", "! photo.jpg"));
  // A photo that can't be opened shows no camera, which is not the same as having none. In the
  // next case it is the placeholder that needs the photo, so it may not fall back to "Undated".
  // The last rule needs only the extension and takes the file.
  EXPECT_THAT(names_for(rule_of({{"ext", "is", "jpg"}, {"camera_make", "not_exists"}}, {move})),
              ElementsAre("! photo.jpg"));
  EXPECT_THAT(names_for(rule_of({{"ext", "is", "jpg"}}, {move_to("{exif_year|Undated}")})),
              ElementsAre("! photo.jpg"));
  EXPECT_THAT(names_for(rule_of({{"ext", "is", "jpg"}}, {move})), ElementsAre("photo.jpg"));
}

TEST_F(Runs, CallNoFileUndatedThatTheyCouldNotRead) {
  put("damaged.docx", "hay");
  put("letter.txt", "Written on 03.05.2024");
  put("note.txt", "hay");
  // Both placeholders have a word for when nothing is found. letter.txt has a date, note.txt has
  // none and goes to Undated. damaged.docx may have one that nobody could read, so it stays and
  // fails in the log.
  const std::string id = save_for_all({move_to("{entity.date.year|Undated}/{entity.sender|Unknown}")});
  const RuleDryRunResult preview = dry_run_rule_by_id(*db, id, all_files(), Run());
  const RuleRunResult result = run(id);
  EXPECT_THAT(tree(), ElementsAre("2024/Unknown/letter.txt: Written on 03.05.2024",
                                  "Undated/Unknown/note.txt: hay", "damaged.docx: hay"));
  EXPECT_THAT(log_of(result), ElementsAre("METADATA failed", "MOVE success", "MOVE success"));
  // The unreadable file does not count as matched. The preview tells of it in a warning of its
  // own.
  EXPECT_EQ(preview.files_matched, 2);
  EXPECT_THAT(
      preview.warnings,
      Contains(testing::Field(&Sentence::text, HasSubstr("damaged.docx: It can't be read, so it stays"))));
  EXPECT_THAT(preview.warnings, Contains(testing::Field(&Sentence::text, HasSubstr("2 of 2 files"))));
}

TEST_F(Runs, FollowNoLinkIntoOrOutOfAProtectedFolder) {
  put("a.txt", "a");
  sandbox_.write("home/.config/settings", "mine");
  // The rule and the paths show only "Link", so the check has to look at where the link leads.
  fs::create_directory_symlink(sandbox_ / "home/.config", folder / "Link");
  // A destination behind the link makes this one move fail, while a file that comes from behind
  // the link stops the whole run, as the second half shows.
  const auto result = run(save_for_all({move_to("Link/new")}), {{folder / "a.txt"}, folder});
  ASSERT_THAT(log_of(result), ElementsAre("MOVE failed"));
  EXPECT_THAT(*result.action_logs[0].details.text_at("/error"), HasSubstr("refusing to move files there"));
  EXPECT_EQ(read("a.txt"), "a");

  const RuleInput behind_link{{folder / "Link/settings"}, folder};
  EXPECT_THAT([&] { run(save_for_all({move_to("Old")}), behind_link); },
              ThrowsMessage<Error>(HasSubstr("Refusing to run this automation")));
}

// A rule may come from a stranger: a file that it names "authorized_keys" would let them in.
TEST_F(Runs, PutNoFileIntoAHiddenFolderAtHome) {
  put("authorized_keys", "theirs");
  fs::create_directories(sandbox_ / "home/.ssh");
  fs::create_directory_symlink(sandbox_ / "home/.ssh", folder / "Keys");
  const RuleInput file{{folder / "authorized_keys"}, folder};
  const std::string home = (sandbox_ / "home").native();
  // Covers the ways to write such a folder: from home, one that is not there yet, one behind "..",
  // a link to it, and a new folder below that link.
  for (const std::string& destination : {std::string("~/.ssh"), home + "/.new/deep", home + "/Old/../.ssh",
                                         std::string("Keys"), std::string("Keys/new")}) {
    const std::string id = save_for_all({move_to(destination)});
    const RuleDryRunResult preview = dry_run_rule_by_id(*db, id, file, Run());
    EXPECT_THAT(preview.actions_preview.at(0).actions.at(0).description.text, HasSubstr("hidden folder"))
        << destination;
    EXPECT_THAT(log_of(run(id, file)), ElementsAre("MOVE failed")) << destination;
  }
  EXPECT_EQ(read("authorized_keys"), "theirs");
  // Only hidden folders that lie directly in home are closed. One below an ordinary folder may be
  // used.
  EXPECT_THAT(log_of(run(save_for_all({move_to("~/Old/.kept")}), file)), ElementsAre("MOVE success"));
}

TEST_F(Runs, GoOnAfterAFailedMoveOnlyWhenTheRuleSaysSo) {
  put("a.txt", "a");
  // A file called "Old" keeps the folder of that name from being made. The condition on the
  // extension leaves this file itself out of the rule.
  put("Old", "in the way");
  Rule rule = rule_of({{"ext", "is", "txt"}}, {move_to("Old"), rename_to("new {stem}")});
  const RuleRunResult stopped = run(save(rule));
  // The rename is not even logged, since the failed move ended the work on this file. As nothing
  // changed, there is neither an entry nor a backup.
  EXPECT_THAT(log_of(stopped), ElementsAre("MOVE failed"));
  EXPECT_EQ(stopped.session_id, "");
  EXPECT_THAT(list_backups().backups, IsEmpty());

  // The flag belongs to the action that fails, not to the one after it. The rename then happens in
  // the folder where the file still lies.
  rule.actions[0].continue_on_error = true;
  EXPECT_THAT(log_of(run(save(rule))), ElementsAre("MOVE failed", "RENAME success"));
  EXPECT_THAT(tree(), ElementsAre("Old: in the way", "new a.txt: a"));
}

// Pages say each line in the person's language, by its code and facts.
TEST_F(Runs, AreForetoldLineByLineInPhrases) {
  put("a.txt", "a");
  put("notes", "in the way");
  // The tag is there for the lines further down: adding "Blue" has nothing to do, because tags
  // that differ only in capitals are the same.
  replace_file_tags(folder / "a.txt", {"blue"});
  struct {
    Action action;
    std::string phrase;
    std::string text;
  } const kLines[] = {
      {move_to("Old"),
       R"({"code":"rules.would_move","facts":{"name":"a.txt","folder":")" + folder.native() + R"(/Old"}})",
       "Move a.txt to " + folder.native() + "/Old"},
      {rename_to("b"), R"({"code":"rules.would_rename","facts":{"name":"a.txt","new_name":"b.txt"}})",
       "Rename a.txt to b.txt"},
      {tag_with("red, blue", "remove"),
       R"({"code":"rules.would_remove_tags","facts":{"count":2,"tags":)"
       R"({"code":"rules.more_tags","facts":{"tags":"red","tag":"blue"}},"name":"a.txt"}})",
       "Remove tags red, blue on a.txt"},
      {tag_with("red"), R"({"code":"rules.would_add_tags","facts":{"count":1,"tags":"red","name":"a.txt"}})",
       "Add tag red on a.txt"},
      {tag_with("", "replace"), R"({"code":"rules.would_drop_tags","facts":{"name":"a.txt"}})",
       "Replace tags with on a.txt"},
      {tag_with("Blue"), R"({"code":"rules.skipped_same_tags","facts":{}})",
       "Skipped: the tags of this file stay as they are"},
      {replace_in_name("z", "y"), R"({"code":"rules.skipped_nothing_found","facts":{}})",
       "Skipped: the text to find is not in this name"},
      {move_to("notes"),
       R"({"code":"rules.skipped","facts":{"reason":{"code":"rules.file_in_the_way","facts":{"name":"notes"}}}})",
       "Skipped: There is already a file called notes."},
  };
  for (const auto& [action, phrase, text] : kLines) {
    const RuleDryRunResult preview = dry_run_draft(rule_of({}, {action}), {{folder / "a.txt"}, folder});
    const Sentence& line = preview.actions_preview.at(0).actions.at(0).description;
    // The phrase is compared as parsed JSON and the sentence as text. Both come from one
    // description, so a page in another language says the same as the English line.
    EXPECT_EQ(json::phrase_value(line), json::from_json<json::Value>(phrase));
    EXPECT_EQ(line.text, text);
  }
}

TEST_F(Runs, AreForetoldWithTheCountOfEachCondition) {
  put("a.txt", "a");
  put("b.txt", "b");
  Rule rule =
      rule_of({{.field = "name", .comparator = "contains", .value = "a", .negate = true}}, {move_to("Old")});
  // A condition in a child group is counted as well, and its line names the group it stands in.
  rule.conditions.children = {{.conditions = {{"tags", "is", "red"}}}};
  const auto stats = dry_run_draft(rule, all_files()).condition_stats;
  ASSERT_EQ(stats.size(), 2);
  EXPECT_EQ(std::tuple(stats[0].negate, stats[0].matched, stats[0].total), std::tuple(true, 1, 2));
  EXPECT_EQ(std::tuple(stats[1].group.text, stats[1].group.code),
            std::tuple("Group 1", kConditionGroup.code));
  // A file without tags has no value that could be shown as a sample, so a phrase stands in its
  // place.
  EXPECT_THAT(stats[1].sample_values, ElementsAre(testing::Field(&Sentence::code, kNoTags.code)));
}

TEST_F(Runs, AreForetoldWithNotesThatNameTheirFigures) {
  put("a.txt", "a");
  put("b.txt", "b");
  // The names are a.txt and b.txt. "z" is in neither, "a" in one of two, "{stem}" gives back the
  // same names, and "c" gives both one name. Each note has to carry these figures.
  const std::pair<Action, std::string> kNotes[] = {
      {replace_in_name("z", "y"), "none of the 2 matched files contain the text it looks for."},
      {rename_to("{stem}"), "each of the 2 matched files would keep the name it has."},
      {replace_in_name("a", "c"), "1 of 2 files do not contain the text this rename looks for"},
      {rename_to("c"), "would rename 2 files in the same folder to 'c.txt'. "},
      {move_to("/usr/bin"), "INVALID action MOVE on " + (folder / "a.txt").native() + ": MOVE destination"},
  };
  for (const auto& [action, note] : kNotes) {
    const RuleDryRunResult preview = dry_run_draft(rule_of({}, {action}), all_files());
    EXPECT_THAT(preview.warnings, Contains(testing::Field(&Sentence::text, HasSubstr(note))));
  }
}

TEST_F(Runs, AndPreviewsTellOfAFileInTheWayOfAFolder) {
  put("notes", "a");
  // The file has no extension, so the stem is its whole name, and the rule asks for a folder
  // exactly where the file lies. Preview and run must both give this as the reason.
  const std::string id = save_for_all({move_to("{file.stem}")});
  const RuleDryRunResult preview = dry_run_rule_by_id(*db, id, all_files(), Run());
  EXPECT_EQ(preview.actions_preview.at(0).actions.at(0).description.text,
            "Skipped: There is already a file called notes.");
  EXPECT_EQ(*run(id).action_logs.at(0).details.text_at("/error"), "There is already a file called notes.");
}

TEST_F(Runs, TellOfAFailedMoveInOneSentence) {
  put("a.txt", "a");
  // A name on Linux may have 255 bytes, so making this folder fails in the system itself. The
  // message must name only the folder that failed, not the whole path.
  const std::string long_name(300, 'x');
  const RuleActionLog failed = run(save_for_all({move_to("Old/" + long_name)})).action_logs.at(0);
  EXPECT_EQ(*failed.details.text_at("/error"),
            "The folder " + long_name + " could not be made: File name too long");
  // The code is kept beside the text, so that a page can say the error in another language.
  EXPECT_EQ(*failed.details.text_at("/errorPhrase/code"), "rules.folder_not_made");
}

// The braces of a name are no placeholder.
TEST_F(Runs, MoveIntoAFolderThatIsCalledLikeAVariable) {
  put("a.txt", "a");
  const Action move = move_to((folder / "Mc {Donald}/{stem}").native());
  // As long as no such folder exists, "{Donald}" is an unknown placeholder, and storing the rule
  // fails. Once the folder is there, the same text is taken as its name, while {stem} behind it is
  // still filled in.
  EXPECT_THAT([&] { save_for_all({move}); }, ThrowsMessage<Error>(HasSubstr("{Donald}")));
  fs::create_directory(folder / "Mc {Donald}");
  run(save_for_all({move}));
  EXPECT_THAT(tree(), ElementsAre("Mc {Donald}/a/a.txt: a"));
}

// Two files of one name can lie in one folder with a number. Different names that become one are lost.
TEST_F(Runs, NumberEqualNamesAndRefuseToMakeThem) {
  put("one/report copy.pdf", "1");
  put("two/report copy.pdf", "2");
  // Takes away " copy" or a last digit. The end of the pattern means the end of the stem and not
  // of the whole name, so "scan 1.pdf" would become "scan.pdf".
  const std::string id = save_for_all({move_to("All"), replace_in_name(" copy| \\d$", "")});
  run(id);
  EXPECT_THAT(tree(), ElementsAre("All/report (1).pdf: 2", "All/report.pdf: 1", "one/", "two/"));

  put("one/scan 1.pdf", "3");
  put("one/scan 2.pdf", "4");
  // "scan 1" and "scan 2" would both become "scan", and nobody could tell them apart afterwards.
  // Replacing and renaming have a phrase of their own for it.
  EXPECT_THAT([&] { run(id); }, refuses_with(kReplacedNamesCollide));
  EXPECT_THAT([&] { run(save_for_all({rename_to("scan")})); }, refuses_with(kNamesCollide));
}

// Those numbers keep nobody from another name.
TEST_F(Runs, OfAnEditedRuleTakeFilesThatGotNumbers) {
  Rule rule = rule_of({}, {rename_to("{stem} x")});
  rule.id = save(rule);
  // The first file becomes "scan x.txt" and the second "scan x (1).txt".
  for (const char* text : {"1", "2"}) {
    put("scan.txt", text);
    run(*rule.id);
  }
  rule.actions = {rename_to("x {stem}")};
  update_rule(*db, rule);
  // Both go back to "scan" and get " (1)" only as a number again. If the number were taken for a
  // part of the name, the second would be "x scan (1)" by accident or even "x scan x (1)".
  run(*rule.id);
  EXPECT_THAT(tree(), ElementsAre("x scan (1).txt: 2", "x scan.txt: 1"));
}

TEST_F(Runs, OfAnEditedRuleLeaveEachFileItsNumber) {
  // Twelve files of one name give numbers up to 11. In the order of text " (10)" comes before "
  // (2)", so numbers that were dealt out anew in that order would change hands.
  for (char name = 'a'; name <= 'l'; ++name) put(std::string(1, name) + "/scan.tar.gz", std::string(1, name));
  Rule rule = rule_of({}, {move_to("All")});
  rule.id = save(rule);
  run(*rule.id);
  Texts names = tree();
  // Makes sure that the numbers have reached two digits, and that they stand before the whole
  // ".tar.gz".
  EXPECT_THAT(names, Contains("All/scan (10).tar.gz: k"));
  rule.actions = {move_to("New")};
  update_rule(*db, rule);
  run(*rule.id);
  for (std::string& name : names) {
    // Only the folder may differ after the edit. Number and content of each line have to stay
    // together.
    if (name.starts_with("All/")) name.replace(0, 3, "New");
  }
  EXPECT_THAT(tree(), IsSupersetOf(names));
}

// Two files would get the name "c.txt", so the run is refused as a whole. The preview must
// therefore show the tag as skipped, too, though it would do no harm by itself.
TEST_F(Runs, ThatAreRefusedForetellNoChange) {
  for (const char* name : {"a.txt", "b.txt"}) put(name, name);
  const auto preview = dry_run_draft(rule_of({}, {rename_to("c"), tag_with("x")}), all_files());
  for (const FileActionPreview& file : preview.actions_preview)
    EXPECT_EQ(std::ranges::count(file.actions, true, &ActionDescription::skipped), 2);
}

TEST_F(Runs, ForetellNoTagsThatFilesHave) {
  put("a.txt", "a");
  put("b.txt", "b");
  replace_file_tags(folder / "a.txt", {"Paid"});
  const std::string id = save_for_all({tag_with("paid")});
  // a.txt has "Paid" already, which is the same tag, so only b.txt would change.
  EXPECT_EQ(dry_run_rules(*db, {id}, all_files(), Run()).files_changed_in_place, 1);
  run(id);
  EXPECT_EQ(dry_run_rules(*db, {id}, all_files(), Run()).files_changed_in_place, 0);
}

TEST_F(Runs, DoNothingToAFileWhenOneActionCannotBePrepared) {
  put("a.txt", "a");
  // A text file has no city, and the placeholder has no word to fall back to. The tag stands first
  // in the rule, so this shows that all actions are prepared before the first is carried out.
  const std::string id = save_for_all({tag_with("x"), move_to("Old"), rename_to("{city}")});
  const RuleDryRunResult preview = dry_run_rule_by_id(*db, id, all_files(), Run());
  EXPECT_EQ(std::ranges::count(preview.actions_preview.at(0).actions, true, &ActionDescription::skipped), 3);
  EXPECT_THAT(log_of(run(id)), ElementsAre("RENAME failed"));
  EXPECT_THAT(tree(), ElementsAre("a.txt: a"));
  EXPECT_THAT(read_file_tags(folder / "a.txt"), IsEmpty());
}

TEST_F(Runs, SetTagsWithoutHistoryAndAskForThem) {
  put("a.txt", "a");
  put("b.txt", "b");
  replace_file_tags(folder / "a.txt", {"Tax", "Home"});
  // The steps build on one another. "new, tax" adds only "new", as "Tax" is there and keeps its
  // capital. "New" then adds nothing. The last step takes "Tax" away, so it must be the last: the
  // condition would no longer match.
  const std::tuple<Action, const char*, Texts> kSteps[] = {
      {tag_with("new, tax"), "TAG success", {"Tax", "Home", "new"}},
      {tag_with("New"), "TAG skipped", {"Tax", "Home", "new"}},
      {tag_with("home", "remove"), "TAG success", {"Tax", "new"}},
      {tag_with("Done", "replace"), "TAG success", {"Done"}},
  };
  for (const auto& [action, entry, tags] : kSteps) {
    const auto result = run(save(rule_of({{"tags", "is", "tax"}}, {action})));
    EXPECT_THAT(log_of(result), ElementsAre(entry));
    EXPECT_EQ(read_file_tags(folder / "a.txt"), tags);
    // A run that only sets tags has no move to undo, so it makes no entry and no backup.
    EXPECT_EQ(result.session_id, "");
  }
  EXPECT_THAT(list_backups().backups, IsEmpty());
}

TEST_F(Runs, LeaveAZipThatRestoresNamesTimesRightsAndTags) {
  // The names hold a control character, a letter beyond ASCII and a backslash at the end, and one
  // file lies in a subfolder. With the empty and the large file there are six.
  for (const char* name : {"manifest.json", "bell\a é", "ends with\\", "sub/deep.txt"}) put(name, name);
  put("empty", "");
  put("large", std::string(512 * 1024, 'x'));
  // The times are compared for equality later, so the part below a microsecond is cut off before
  // the file gets its time.
  const auto time =
      std::chrono::floor<std::chrono::microseconds>(fs::last_write_time(folder / "large") - 999h);
  fs::last_write_time(folder / "large", time);
  const Texts tagged = {"large", "manifest.json", "bell\a é"};
  for (const std::string& name : tagged) replace_file_tags(folder / name, {"Tax", name});
  fs::permissions(folder / "large", fs::perms::owner_read);
  const Texts before = tree();

  const auto result = run(save_for_all({move_to("Old")}));
  ASSERT_EQ(result.files.processed, 6);
  // With the folder gone, whatever is there afterwards has come out of the backup.
  fs::remove_all(folder);
  EXPECT_THAT(restore_from_backup(result.session_id).errors, IsEmpty());
  // EXPECT_EQ would print both sides when it fails, with half a megabyte of "x" in them.
  EXPECT_TRUE(tree() == before);
  EXPECT_TRUE(fs::last_write_time(folder / "large") == time);
  EXPECT_EQ(fs::status(folder / "large").permissions(), fs::perms::owner_read);
  for (const std::string& name : tagged) EXPECT_THAT(read_file_tags(folder / name), ElementsAre("Tax", name));
  EXPECT_THAT(read_file_tags(folder / "empty"), IsEmpty());
}

TEST_F(Runs, GoOnWithAnEntryAndItsBackup) {
  const std::string id = save_for_all({move_to("Old")});
  put("a", "a");
  const std::string entry = run(id).session_id;
  for (const std::string name : {"b", "c"}) {
    put(name, name);
    // The map gives the entry that each rule should go on with. Files that come one by one in a
    // watched folder thus share one line in History and one backup.
    EXPECT_EQ(
        run(id, {.paths = {folder / name}, .root = folder, .continued_entries = {{id, entry}}}).session_id,
        entry);
  }
  EXPECT_THAT(rows(entry), ElementsAre("a -> Old/a", "b -> Old/b", "c -> Old/c"));
  const auto idle = run(id, {.paths = {folder / "gone"}, .root = folder, .continued_entries = {{id, entry}}});
  // A run that changes nothing gives no session back, even if it was told to go on with one.
  EXPECT_EQ(idle.session_id, "");

  fs::remove_all(folder);
  // The backup was extended with each run, so it holds the files of all three.
  EXPECT_EQ(restore_from_backup(entry).files_restored, 3u);
  EXPECT_THAT(tree(), ElementsAre("a: a", "b: b", "c: c"));
}

// Does by hand what a run does, so that the file can vanish between the plan and the move.
TEST_F(Runs, TakeAFileThatIsRenamedMeanwhileForMissing) {
  put("a", "a");
  const Rule rule = load_rule(*db, save_for_all({tag_with("new"), move_to("Old")}));
  const RulePlan plan = plan_rule(*db, rule, all_files(), Run());
  FileActions actions(plan, plan.files.front());
  // The move is handed out first, although the tag stands before it in the rule. The tag waits for
  // the result.
  const auto move = actions.wanted_move();
  fs::rename(folder / "a", folder / "by hand");
  actions.take_result(LedgerRun(*db, {.id = "run", .folder = folder}).move(*move));

  RuleRunResult result;
  actions.add_to(result);
  // Nothing is left to do for a file that is gone: the tag is not tried, and the file counts as
  // missing and not as failed.
  EXPECT_TRUE(actions.is_done());
  EXPECT_EQ(result.files.failed, 0);
  EXPECT_THAT(result.missing_paths, ElementsAre(folder / "a"));
}

TEST_F(Runs, StopBetweenTwoFilesAndTellWhatMoved) {
  // More files than are moved at once, so that there is a point in the middle of the work where
  // the run can stop.
  constexpr int kFiles = 2 * LedgerRun::kMovesAtOnce;
  for (int i = 0; i < kFiles; ++i) put(fmt::format("{}.txt", i), "x");
  const Texts before = tree();
  const Run stoppable;
  const std::string id = save_for_all({move_to("Old"), rename_to("old {stem}")});
  auto running = std::async([&] { return run_automation(*db, id, all_files(), IfBroad::kRun, stoppable); });
  // Waits until the first move has made the folder. If the run is over before that is seen, the
  // loop must end as well.
  while (!fs::exists(folder / "Old") && running.wait_for(100us) != std::future_status::ready) {
  }
  stoppable.stop("enough");
  const RuleRunResult result = running.get();

  // However far it came:
  const auto moved = std::ranges::count_if(tree(), [](auto& file) { return file.starts_with("Old/old "); });
  EXPECT_EQ(std::ssize(tree()), kFiles);
  // The figures in the result and the rows in History have to agree with the disk at whatever
  // point the stop came, or an undo would leave files behind.
  EXPECT_EQ(result.files.processed, moved);
  EXPECT_EQ(result.files.failed, 0);
  EXPECT_EQ(std::ssize(rows(result.session_id)), moved);
  // Either the stop came too late and all files moved, or the result says that it was cut short.
  EXPECT_TRUE(moved == kFiles || result.error_message);
  if (moved > 0) {
    EXPECT_EQ(list_sort_history(*db, {}).at(0).was_cut_off, result.error_message.has_value());
    undo(result.session_id);
  }
  EXPECT_TRUE(tree() == before);
}

TEST_F(Runs, PreviewWithoutChangingOrOpeningAnything) {
  // The word stands behind 12,000 blanks, so it is found only if the search reads on that far.
  put("a.txt", std::string(12'000, ' ') + "needle");
  put("b.txt", "hay");
  // The first time is that of the last access, far in the past. UTIME_OMIT leaves the time of the
  // last change as it is.
  const timespec long_ago[] = {{1'000'000'000, 0}, {0, UTIME_OMIT}};
  utimensat(AT_FDCWD, (folder / "a.txt").c_str(), long_ago, 0);
  const Rule draft =
      rule_of({{"content", "contains", "needle"}, {"mime", "exists"}, {"opened", "older_than", 30}},
              {move_to("Old")});
  // The rule asks for files that were not opened for a while. If the first preview left a trace of
  // its reading, the second would no longer match.
  for (int time = 0; time < 2; ++time) {
    const RuleDryRunResult preview = dry_run_draft(draft, all_files());
    ASSERT_EQ(preview.files_matched, 1);
    EXPECT_EQ(preview.actions_preview[0].actions.at(0).target_path, (folder / "Old").native());
  }
  EXPECT_FALSE(fs::exists(folder / "Old"));
}

TEST_F(Runs, FillInTheSurestEntityThatAFileMentions) {
  // Writes an entity and its mention straight into the tables and then the file. The time serves
  // as id, too: the first gets 2024-01-30, the next 2024-01-29. Deleted entities are counted as
  // well, so the ids stay unique, and a test may have up to 30 of them.
  const auto mention = [&](const char* file, const char* kind, const std::string& name,
                           const char* properties = "{}", bool is_deleted = false) {
    const Connection connection(*db);
    const int64_t before =
        connection.first("SELECT count(*) FROM entities", [](const Row& row) { return row.integer(0); })
            .value();
    const std::string time = fmt::format("2024-01-{:02}", 30 - before);  // Each is older than the one before.
    connection.run(
        "INSERT INTO entities (id, kind, name, properties, tombstone, created_at, updated_at)"
        " VALUES (?1, ?2, ?3, ?4, ?5, ?1, ?1)",
        time, kind, name, properties, is_deleted);
    connection.run(
        "INSERT INTO entity_mentions (entity_id, source_file_path, created_at) VALUES (?1, ?2, ?1)", time,
        (folder / file).native());
    put(file, "x");
  };
  // In a.txt "Sure" wins by its confidence over "Likely", and "Deleted" does not count in spite of
  // its own. In b.txt "First" and "Second" are equally sure, and the older one wins. "Doubtful" is
  // older still, but its confidence is low.
  mention("a.txt", "organization", "Sure", R"({"confidence": "high"})");
  mention("a.txt", "organization", "Likely");
  mention("a.txt", "organization", "Deleted", R"({"confidence": "high"})", true);
  mention("a.txt", "date", "9 June", R"({"normalized_value": "2024-06-09"})");
  mention("b.txt", "organization", "Second");
  mention("b.txt", "Organization", "First", "not JSON");
  mention("b.txt", "organization", "Doubtful", R"({"confidence": "low"})");
  // "June" has no value as a date. It can name a folder, but it gives neither a year nor a month,
  // so both fall back to "-".
  mention("b.txt", "date", "June");
  mention("c.txt", "person", "Ann");
  // These three have a full date as their value, but the text says how exact it is: "Oktober 2026"
  // gives 2026-10, the first of October gives the day, and "2025" gives only the year.
  mention("month.txt", "date", "Oktober 2026", R"({"normalized_value": "2026-10-01"})");
  mention("day.txt", "date", "1. Oktober 2026", R"({"normalized_value": "2026-10-01"})");
  mention("year.txt", "date", "2025", R"({"normalized_value": "2025-01-01"})");
  mention("d.txt", "organization", "Company of a file that was replaced");
  // The index now knows a newer state of the file than the one that the company was found in, so
  // that company must not be used.
  upsert_indexed_file(*db, (folder / "d.txt").native(), "", 1, 1000, 4);
  std::string long_name;
  // Each "é" takes two bytes, so the name has 400. A folder name may have 255, and cutting there
  // would split a letter, so 254 remain.
  for (int i = 0; i < 200; ++i) long_name += "é";
  mention("z.txt", "organization", long_name);
  // No entities are known for these two, so the dates come from the text. 2099 is not chosen for
  // text.txt, and 03.05.2024 is the third of May. In "03/04/2025" day and month can't be told
  // apart, so only the year is used.
  put("text.txt", "Due 2099-01-31. Written on 03.05.2024, paid in June 2024");
  put("unclear.txt", "03/04/2025");
  for (int i = 0; i < 500; ++i) put(fmt::format("more {}.txt", i), "x");  // "z.txt" is in the next batch.

  run(save_for_all({move_to(
      "{entity.company|Unsorted}/{entity.date|Undated}/{entity.date.year|-}{entity.Date.month|-}")}));
  EXPECT_THAT(
      tree(),
      IsSupersetOf(Texts{
          "Sure/2024-06-09/202406/a.txt: x", "First/June/--/b.txt: x", "Unsorted/Undated/--/c.txt: x",
          "Unsorted/Undated/--/d.txt: x", "Unsorted/2026-10/202610/month.txt: x",
          "Unsorted/2026-10-01/202610/day.txt: x", "Unsorted/2025/2025-/year.txt: x",
          "Unsorted/2024-05-03/202405/text.txt: Due 2099-01-31. Written on 03.05.2024, paid in June 2024",
          "Unsorted/2025/2025-/unclear.txt: 03/04/2025", long_name.substr(0, 254) + "/Undated/--/z.txt: x"}));
}

TEST_F(Runs, NameTheSenderNeverTheRecipient) {
  // Stores what a reading of the file would have found: who is named in it, and how they relate to
  // each other.
  const auto read = [&](const char* file, std::vector<std::pair<const char*, const char*>> entities,
                        std::vector<std::array<const char*, 3>> relationships) {
    ExtractionCard card;
    for (const auto& [name, kind] : entities) card.entities.push_back({.name = name, .kind = kind});
    for (const auto& [source, kind, target] : relationships)
      card.relationships.push_back({.source = source, .target = target, .kind = kind});
    write_card_to_graph(Connection(*db), (folder / file).native(), card,
                        {"local", "0:0:local", stored_now()});
    put(file, "x");
  };
  const std::pair ann("Ann Lee", "person"), letter("Letter", "document"),
      water("Yorkshire Water", "organization");
  // The water company is the sender once as author and once because it sends the invoice. In
  // signed.pdf the letter goes to Ann, so the other person is the sender. unsigned.pdf names only
  // its recipient, and that must give "Unknown" rather than Ann.
  read("issued.pdf", {ann, {"Tom Hill", "person"}, letter, water},
       {{"Letter", "addressed_to", "Ann Lee"}, {"Letter", "authored_by", "Yorkshire Water"}});
  read("billed.pdf", {ann, letter, water}, {{"Yorkshire Water", "invoices", "Ann Lee"}});
  read("signed.pdf", {ann, {"Zoe Park", "person"}, letter}, {{"Letter", "addressed_to", "Ann Lee"}});
  read("from Ann.pdf", {ann, letter, water}, {{"Letter", "addressed_to", "Yorkshire Water"}});
  read("unsigned.pdf", {ann, letter}, {{"Letter", "addressed_to", "Ann Lee"}});
  read("lease.pdf", {{"Karin Blum", "person"}, ann}, {{"Ann Lee", "party_to", "Karin Blum"}});

  run(save_for_all({move_to("{entity.sender|Unknown}")}));
  EXPECT_THAT(tree(), ElementsAre("Ann Lee/from Ann.pdf: x", "Karin Blum/lease.pdf: x",
                                  "Unknown/unsigned.pdf: x", "Yorkshire Water/billed.pdf: x",
                                  "Yorkshire Water/issued.pdf: x", "Zoe Park/signed.pdf: x"));
  // The other side of the same relationships. A lease has two parties and no customer, so it goes
  // to Nobody.
  run(save_for_all({move_to("For {entity.customer|Nobody}")}));
  EXPECT_THAT(tree(), IsSupersetOf({"For Ann Lee/billed.pdf: x", "For Ann Lee/issued.pdf: x",
                                    "For Nobody/lease.pdf: x", "For Yorkshire Water/from Ann.pdf: x"}));
}

TEST_F(Runs, FillInWhatTheFileItselfIsAbout) {
  const auto read = [&](const char* file, std::vector<std::pair<const char*, const char*>> dates) {
    ExtractionCard card;
    for (const auto& [date, confidence] : dates)
      card.entities.push_back({.name = date, .kind = "date", .confidence = confidence});
    write_card_to_graph(Connection(*db), (folder / file).native(), card,
                        {"local", "0:0:local", stored_now()});
    put(file, "x");
  };
  read("accident.pdf", {{"2026-09-02", "high"}});
  // Names two dates, its own and that of the accident. The one with the higher confidence is
  // taken, else the letter would be filed with the accident.
  read("letter.pdf", {{"2026-10-19", "high"}, {"2026-09-02", "medium"}});
  read("answer.pdf", {{"2026-11-03", "medium"}, {"2026-10-19", "medium"}});
  // Has its date in common with accident.pdf. That is no reason to pass it over, since it is the
  // only one it has.
  read("again.pdf", {{"2026-09-02", "high"}});
  run(save_for_all({move_to("{entity.date}")}));
  EXPECT_THAT(tree(), ElementsAre("2026-09-02/accident.pdf: x", "2026-09-02/again.pdf: x",
                                  "2026-10-19/letter.pdf: x", "2026-11-03/answer.pdf: x"));
}

TEST_F(Runs, TellHowToHaveFilesReadOnlyUntilThatWasDone) {
  put("read.txt", "x");
  const Rule rule = rule_of({}, {move_to("{entity.sender|Unknown}")});
  const auto codes = [](const std::vector<Sentence>& notes) {
    Texts codes;
    for (const Sentence& note : notes) codes.push_back(note.code);
    return codes;
  };
  const auto of_preview = [&] { return codes(dry_run_draft(rule, all_files()).warnings); };
  // Storing the rule and previewing it warn with different codes, since a preview can look at the
  // files.
  EXPECT_THAT(codes(create_rule(*db, rule).warnings), Contains("rules.uses_entities"));
  EXPECT_THAT(of_preview(), Contains("rules.without_entities"));
  // While a reading is under way, the advice to start one would be wrong, so the note changes to
  // the one that asks for patience.
  remember_begun_reading(*db, folder);
  EXPECT_THAT(of_preview(), Contains("rules.still_reading"));
  EXPECT_THAT(of_preview(), Not(Contains("rules.without_entities")));
  forget_begun_reading(*db, folder);

  // With the setting on and the file read, neither the rule nor its preview may say anything about
  // entities.
  write_setting(*db, "content_analysis_enabled", "true");
  write_card_to_graph(Connection(*db), (folder / "read.txt").native(),
                      {.entities = {{.name = "Ann Lee", .kind = "person"}}},
                      {"local", "0:0:local", stored_now()});
  EXPECT_THAT(codes(create_rule(*db, rule).warnings), Not(Contains("rules.uses_entities")));
  EXPECT_THAT(of_preview(), Not(Contains(HasSubstr("entities"))));
}

TEST_F(Runs, MoveNothingWhenTheEntitiesCannotBeRead) {
  put("a.txt", "a");
  const std::string id = save_for_all({move_to("{entity.company|Unsorted}")});
  // Makes the query fail. If that were taken for "no entities", each file would land in Unsorted,
  // so the whole run has to fail.
  Connection(*db).run("ALTER TABLE entity_mentions RENAME TO elsewhere");
  EXPECT_THROW(run(id), Error);
  EXPECT_THAT(tree(), ElementsAre("a.txt: a"));
}

// --- Stored rules ---

TEST_F(Runs, NeverTakeAStoredRuleThatCannotBeRead) {
  put("a.txt", "a");
  // Text that breaks off, a condition without a field, "null", nothing at all, and an object where
  // a list belongs. A rule without conditions matches every file, so none of these may be read as
  // "no conditions".
  const std::pair<const char*, const char*> kDamages[] = {
      {"conditions", R"({"conditions": [{"field": "file.na)"},
      {"conditions", R"({"conditions": [{"value": "pdf"}]})"},
      {"conditions", "null"},
      {"conditions", ""},
      {"actions", "{}"},
  };
  const std::string sound = save(rule_of({{"ext", "is", "pdf"}}, {move_to("Old")}));
  for (const auto& [column, text] : kDamages) {
    SCOPED_TRACE(text);
    const std::string id = save(rule_of({{"ext", "is", "pdf"}}, {move_to("Old")}));
    Connection(*db).run(fmt::format("UPDATE rules SET {} = ?1 WHERE id = ?2", column), text, id);
    // Turning it on again must not help as long as the rule can't be read.
    set_rule_enabled(*db, id, true);

    const std::vector<Rule> listed = list_rules(*db);
    // The damaged rule stays in the list, where a person can find and delete it, but it shows as
    // turned off.
    ASSERT_EQ(listed.size(), 2u);
    for (const Rule& rule : listed) EXPECT_EQ(rule.enabled, rule.id == sound);
    EXPECT_THAT([&] { run(id); }, refuses_with(kTurnedOff));
    // Among several rules the damaged one is passed over, and the sound one still runs. That one
    // asks for PDFs, so a.txt stays.
    EXPECT_EQ(run_rules_in_order(*db, {id, sound}, all_files(), Run()).rules_run, 1);
    EXPECT_THAT(tree(), ElementsAre("a.txt: a"));
    delete_rule(*db, id);
  }
}

TEST_F(Runs, KeepARuleWhoseDeletionCannotBeRecordedForSync) {
  const std::string id = save_for_all({move_to("Old")});
  // Without this table the deletion can't be recorded. Other devices would then not learn of it,
  // so the rule itself must stay as well.
  Connection(*db).run("DROP TABLE rule_deletions");
  EXPECT_THAT([&] { delete_rule(*db, id); }, ThrowsMessage<Error>(StartsWith("Record deletion failed: ")));
  EXPECT_EQ(load_rule(*db, id).id, id);
}

// --- Several rules ---

TEST_F(Runs, GoInOneOrderOnEachDevice) {
  Texts ids;
  for (int i = 0; i < 4; ++i) {
    Rule rule = rule_of({}, {move_to("Old")});
    rule.id = "rule " + std::to_string(i);
    // Rule 3 comes first by its priority. Of the rest, rules 1 and 2 are older than rule 0, and as
    // both have the same time, their ids decide. No tie is left over, so the order can't differ
    // between devices.
    rule.priority = i == 3 ? 1 : 2;
    ids.push_back(save(rule));
  }
  Connection(*db).run(
      "UPDATE rules SET created_at = CASE id WHEN 'rule 0' THEN '2026-02' ELSE '2026-01' END");
  const auto id = [](const Rule& rule) { return *rule.id; };
  for (const std::vector<Rule>& rules : {list_rules(*db), load_rules_in_order(*db, ids).rules}) {
    Texts order;
    std::ranges::transform(rules, std::back_inserter(order), id);
    EXPECT_THAT(order, ElementsAre("rule 3", "rule 1", "rule 2", "rule 0"));
  }
}

TEST_F(Runs, HandFilesOnByPriorityUnlessARuleStopsOnItsMatch) {
  put("a.txt", "a");
  put("b.pdf", "b");
  put("c.doc", "c");
  // Moves a file to where it is, so nothing changes. But the rule matches and stops, and that
  // keeps b.pdf from both later rules.
  Rule keep = rule_of({{"ext", "is", "pdf"}}, {move_to(".")});
  keep.priority = 1;
  Rule move = rule_of({{"ext", "in", "txt, pdf"}}, {move_to("Texts")});
  move.priority = 2;
  move.stop_on_match = false;
  // The ids are given against their priority, and one of them belongs to no rule. Neither the
  // order of this list nor the unknown one may change what happens to the files.
  const Texts ids = {save(rule_of({{"ext", "not_equals", "doc"}}, {rename_to("old {stem}")})), save(move),
                     "nobody", save(keep)};
  RuleInput input = all_files();
  input.paths.push_back(folder / "gone");

  const RulesDryRunSummary summary = dry_run_rules(*db, ids, input, Run());
  // a.txt is moved and renamed by two rules. It counts as one moved file and not as one changed in
  // place, too.
  EXPECT_EQ(summary.files_moved, 1);
  EXPECT_EQ(summary.files_changed_in_place, 0);

  const RulesRunResult ran = run_rules_in_order(*db, ids, input, Run());
  EXPECT_THAT(tree(), ElementsAre("Texts/old a.txt: a", "b.pdf: b", "c.doc: c"));
  EXPECT_EQ(ran.rules_run, 3);
  EXPECT_EQ(ran.files.missing, 1);
  EXPECT_EQ(std::pair(ran.files.processed, ran.files_changed), std::pair(2, 1));
  EXPECT_EQ(ran.error_message->text, "Rule not found: nobody");
  // For each path that was given this tells where the file is now. a.txt has been through two
  // rules, so its way is followed to the end, and the path that was missing leads nowhere.
  EXPECT_EQ(leftover_paths(input.paths, ran), (LeftoverPaths{{folder / "a.txt", folder / "Texts/old a.txt"},
                                                             {folder / "b.pdf", folder / "b.pdf"},
                                                             {folder / "c.doc", folder / "c.doc"},
                                                             {folder / "gone", std::nullopt}}));
}

TEST_F(Runs, AreForetoldWithTheFoldersOfTheirFilesAndTwoOfOneNameSideBySide) {
  for (int i = 0; i < 200; ++i) put(fmt::format("bill {}.pdf", i), "");
  put("Old/a.pdf", "other");
  put("a.pdf", "a");
  const Texts ids = {save_for_all({move_to("Car")})};
  const DryRunDestination car = dry_run_rules(*db, ids, all_files(), Run()).destinations.at(0);
  // The count is that of all files, 200 bills and two called a.pdf, while the list of paths ends
  // at 200. The two of one name come first, so that the cut can't hide that one will get a number.
  EXPECT_EQ(car.file_count, 202);
  ASSERT_EQ(car.file_paths.size(), 200u);
  EXPECT_EQ(car.file_paths[0], folder / "Old/a.pdf");
  EXPECT_EQ(car.file_paths[1], folder / "a.pdf");
}

TEST_F(Runs, AreForetoldOnWhatEarlierRulesLeave) {
  put("a.pdf", "a");
  put("b.pdf", "b");
  // The next rule needs both the new name and the new tag. A preview changes neither on the disk,
  // so it has to carry them along in its own picture of the folder.
  Rule mark = rule_of({{"name", "is", "a.pdf"}}, {rename_to("bill"), tag_with("paid")});
  mark.priority = 1;
  mark.stop_on_match = false;
  Rule bills = rule_of({{"name", "is", "bill.pdf"}, {"tags", "is", "paid"}}, {move_to("Bills")});
  bills.priority = 2;
  const Texts ids = {save(mark), save(bills), save_for_all({move_to("Rest")})};
  std::map<std::string, int> folders;
  for (const DryRunDestination& each : dry_run_rules(*db, ids, all_files(), Run()).destinations)
    folders[each.path] = each.file_count;
  EXPECT_EQ(folders, (std::map<std::string, int>{{folder / "Bills", 1}, {folder / "Rest", 1}}));
  run_rules_in_order(*db, ids, all_files(), Run());
  EXPECT_THAT(tree(), ElementsAre("Bills/bill.pdf: a", "Rest/b.pdf: b"));
}

// So a kill between two rules shows as one.
TEST_F(Runs, OfSeveralRulesStayOpenUntilTheLastOne) {
  // Each time a rule is logged, the trigger writes down how the session stood at that moment. Both
  // rules that moved something must find it open. The third had no files left and leaves no row.
  Connection(*db).batch(
      "CREATE TRIGGER look AFTER INSERT ON rule_execution_logs BEGIN "
      "UPDATE rule_execution_logs SET status = (SELECT status FROM sort_sessions) WHERE id = NEW.id; END");
  for (const char* name : {"a.pdf", "b.txt"}) put(name, name);
  const Texts ids = {save(rule_of({{"extension", "is", "pdf"}}, {move_to("Bills")})),
                     save(rule_of({{"extension", "is", "txt"}}, {move_to("Texts")})),
                     save_for_all({move_to("Rest")})};
  const RulesRunResult ran = run_rules_in_order(*db, ids, all_files(), Run());
  EXPECT_THAT(Connection(*db).all("SELECT status FROM rule_execution_logs",
                                  [](const Row& row) { return row.text(0); }),
              ElementsAre("in_progress", "in_progress"));
  EXPECT_EQ(get_session_status(*db, ran.results.at(0).session_id), "completed");
  // The session of the second rule is also that of the first, so one undo brings both files back.
  undo(ran.results.at(1).session_id);
  EXPECT_THAT(tree(), ElementsAre("a.pdf: a.pdf", "b.txt: b.txt"));
}

TEST_F(Runs, FindWordsOnScansAsTheirPreviewsDo) {
  // Stands in for the text recognition: it drops the byte \xff and the first three characters, so
  // "P1 Electricity for Ann Smith" is read as "Electricity for Ann Smith", and the photo gives no
  // words.
  write_script(sandbox_, "tesseract", "tr -d '\\377' | cut -c4-");  // It reads what the picture spells.
  OcrService ocr(*db, {.assets = sandbox_.path()});
  put("letter.png", "P1 Electricity for Ann Smith\xff");
  put("photo.png", "P1 \xff");
  const Rule rule = rule_of({{"content", "contains", "electricity"}}, {move_to("Power")});
  const auto found = [&](OcrService* reader) {
    RuleInput input = all_files();
    input.ocr = reader;
    return dry_run_drafts(*db, {rule}, input, Run()).at(0).files_matched;
  };
  // Without a reader the picture has no text, and with one that is turned off it has none either.
  // After a single reading the stored text is found, even while recognition is still off.
  EXPECT_EQ(found(nullptr), 0);
  write_setting(db, "ocr_enabled", "false");
  EXPECT_EQ(found(&ocr), 0);
  ocr.text_of(folder / "letter.png", OcrLabel::kOther, quorva::Run());
  EXPECT_EQ(found(&ocr), 1);  // It was read before.
  // This run is given no reader. It still finds the word in the stored text, so it agrees with the
  // preview before it.
  run(save(rule), all_files());
  EXPECT_THAT(tree(),
              ElementsAre("Power/letter.png: P1 Electricity for Ann Smith\xff", "photo.png: P1 \xff"));
}

TEST_F(Runs, TryADamagedPictureTwiceForAllTheirPreviews) {
  set_ocr_assets_dir(pdf_program().parent_path() / "ocr-assets");  // Else text recognition is off.
  // Adds an empty line to "starts" at each call and then fails, so the number of lines tells how
  // often it was tried.
  write_script(sandbox_, "tesseract", "echo >>starts; exit 1");
  OcrService ocr(*db, {.assets = sandbox_.path()});
  put("photo.png", "P1 cut o");
  const std::string id = save_for_all({move_to("{entity.date.year|Undated}")});
  RuleInput input = all_files();
  input.ocr = &ocr;
  // Four previews may start the program only twice in all. The file stays matched each time, as
  // the placeholder has a word to fall back to.
  for (int i = 0; i < 4; ++i) EXPECT_EQ(dry_run_rule_by_id(*db, id, input, Run()).files_matched, 1);
  EXPECT_EQ(sandbox_.read("starts"), "\n\n");
}

TEST_F(Runs, KeepTheirFilesFromLaterRulesAlsoWhenTheyFail) {
  // Both rules fail, but differently. "same" knows its two files and would give them one name.
  // "slow" gives up in its pattern, so it can't say which files it would have matched.
  Rule slow = rule_of({{"name", "regex", "(a+)+$", {}, true}}, {move_to("Slow")});
  Rule same = rule_of({{"name", "contains", "bill"}}, {rename_to("Bill"), move_to("Bills")});
  const Texts all_stay = {std::string(60, 'a') + "!.txt: c", "bill 1.pdf: a", "bill 2.pdf: b", "saw.pdf: d"};
  // What a failed rule matched is still its own if it stops on a match, so the bills stay and the
  // rest moves on. With "slow" any file might have been its match, so all stay. A rule that does
  // not stop holds back nothing.
  const Texts bills_stay = {"All/" + all_stay[0], "All/saw.pdf: d", all_stay[1], all_stay[2]};
  const Texts none_stay = {"All/" + all_stay[0], "All/bill 1.pdf: a", "All/bill 2.pdf: b", "All/saw.pdf: d"};
  const std::tuple<Rule, bool, Texts> kCases[] = {
      {same, true, bills_stay}, {same, false, none_stay}, {slow, true, all_stay}, {slow, false, none_stay}};
  // A copy, because the loop sets the priority and the flag in it.
  for (auto [first, stops, last] : kCases) {
    SCOPED_TRACE(first.actions.size() + stops);
    fs::remove_all(folder);
    for (const std::string& file : all_stay)
      put(file.substr(0, file.size() - 3), file.substr(file.size() - 1));
    first.stop_on_match = stops;
    first.priority = 1;
    const Texts ids = {save(first), save_for_all({move_to("All")})};
    const RulesDryRunSummary summary = dry_run_rules(*db, ids, all_files(), Run());
    EXPECT_EQ(summary.files_moved,
              std::ranges::count_if(last, [](const std::string& file) { return file.starts_with("All/"); }));
    EXPECT_EQ(summary.warnings.size(), 1);
    const RulesRunResult ran = run_rules_in_order(*db, ids, all_files(), Run());
    EXPECT_EQ(tree(), last);
    // The person must read the same reason before and after the run.
    EXPECT_EQ(ran.error_message->code, summary.warnings.at(0).code);
  }
  // The editor shows each draft on what the earlier ones leave.
  fs::remove_all(folder);
  for (const char* name : {"bill 1.pdf", "bill 2.pdf", "saw.pdf"}) put(name, name);
  same.priority = 1;
  const auto previews = dry_run_drafts(*db, {same, rule_of({}, {move_to("All")})}, all_files(), Run());
  EXPECT_EQ(previews.at(1).files_matched, 1);
}

// The editor may hold several rules of which none is stored yet.
TEST_F(Runs, AreForetoldRowByRowWhenSeveralDraftsFollowOneAnother) {
  put("a.txt", "a");
  put("b.txt", "b");
  // a.txt goes through the first two: "A/new a.txt", then "All/new a!.txt". The second draft stops
  // on its match and matches everything, so the third gets no file.
  std::vector<Rule> drafts = {rule_of({{"name", "is", "a.txt"}}, {rename_to("new {stem}"), move_to("A")}),
                              rule_of({}, {rename_to("{stem}!"), move_to("All")}),
                              rule_of({}, {rename_to("{stem}?")})};
  drafts[0].stop_on_match = false;
  const auto rows = [&](const RuleDryRunResult& preview) {
    Texts rows;
    for (const FileActionPreview& file : preview.actions_preview)
      rows.push_back(short_path(file.file_path) + " -> " + *file.actions.back().details.text_at("/to"));
    return rows;
  };
  const auto previews = dry_run_drafts(*db, drafts, all_files(), Run());
  ASSERT_EQ(previews.size(), 3);
  EXPECT_THAT(rows(previews[0]), ElementsAre("a.txt -> " + (folder / "A/new a.txt").native()));
  // The second preview starts at the place where the first draft would have put the file, though
  // nothing lies there yet.
  EXPECT_THAT(rows(previews[1]), ElementsAre("A/new a.txt -> " + (folder / "All/new a!.txt").native(),
                                             "b.txt -> " + (folder / "All/b!.txt").native()));
  EXPECT_THAT(previews[2].actions_preview, IsEmpty());

  Texts ids;
  for (const Rule& draft : drafts) ids.push_back(save(draft));
  const RulesRunResult ran = run_rules_in_order(*db, ids, all_files(), Run());
  EXPECT_THAT(tree(), ElementsAre("A/", "All/b!.txt: b", "All/new a!.txt: a"));

  // One press, one undo.
  ASSERT_EQ(ran.results.at(0).session_id, ran.results.at(1).session_id);
  undo(ran.results.at(0).session_id);
  EXPECT_THAT(tree(), ElementsAre("a.txt: a", "b.txt: b"));
}

// However a destination is written.
TEST_F(Runs, FileIntoAFolderThatWasRenamed) {
  const std::string home = sandbox_ / "home";
  // The first four mean the renamed folder and have to change, with their placeholders kept.
  // "Bills 2" only begins with its name, and in the last row "Bills" is a word to fall back to and
  // no folder, so both stay.
  const struct {
    const char* written;
    std::string then;
  } rows[] = {{"{DOCUMENTS}/Bills/{file.modified.year}", "{DOCUMENTS}/Papers/{file.modified.year}"},
              {"~/Documents/Bills", "~/Documents/Papers"},
              {"{path.applied}/Bills", "{path.applied}/Papers"},
              {"Bills/New", "Papers/New"},
              {"{DOCUMENTS}/Bills 2", "{DOCUMENTS}/Bills 2"},
              {"{entity.organization|Bills}", "{entity.organization|Bills}"}};
  for (const auto& [written, then] : rows) {
    const std::string id = save_for_all({move_to(written)});
    // The last argument tells which folder each rule is applied to. Without it nobody could say
    // where "Bills/New" or "{path.applied}" lie.
    follow_moved_folder(*db, home + "/Documents/Bills", home + "/Documents/Papers", Follow::kForGood,
                        {{id, home + "/Documents"}});
    // The quotation marks make sure that the whole destination is compared and not just a part of
    // it.
    EXPECT_THAT(rule_row(Connection(*db), id)->actions, HasSubstr('"' + then + '"'));
  }
  const std::string id = save_for_all({move_to("{DOCUMENTS}/Bills")});
  // Now the documents folder itself has moved. Its placeholder would still mean the old place, so
  // the destination has to be written from home.
  follow_moved_folder(*db, home + "/Documents", home + "/Old", Follow::kForGood);
  EXPECT_THAT(rule_row(Connection(*db), id)->actions, HasSubstr("~/Old/Bills"));
}

// "Bills" becomes "Bills 2025" at the end of the year.
TEST_F(Runs, FileIntoANewFolderOfTheOldName) {
  const std::string id = save_for_all({move_to("Bills/{file.extension}")});
  const auto destination = [&] { return *load_rule(*db, id).actions.at(0).params.text_at("/destination"); };
  // First the folder moves on the disk and then the rules are told, so the old name is free at
  // that moment.
  const auto move = [&](const char* from, const char* to) {
    fs::create_directories((folder / to).parent_path());
    fs::rename(folder / from, folder / to);
    follow_moved_folder(*db, folder / from, folder / to, Follow::kWhileOldNameIsFree, {{id, folder}});
  };
  put("Bills/a.txt", "a");
  move("Bills", "Bills 2025");
  // The folder moves twice, and the rule follows to the second place. It also has to remember
  // "Bills" as the name it was written with.
  move("Bills 2025", "Old/Bills 2025");
  EXPECT_EQ(destination(), "Old/Bills 2025/{file.extension}");

  // The rule is saved with another name and condition while it points to the old folder. That must
  // not make its present destination a chosen one: when a new "Bills" appears, the rule goes back
  // to it, and both edits hold.
  Rule rule = load_rule(*db, id);
  rule.name = "Bills";
  rule.conditions.conditions = {{"file.extension", "equals", "pdf"}};
  update_rule(*db, rule);
  fs::create_directory(folder / "Bills");
  EXPECT_EQ(destination(), "Bills/{file.extension}");
  EXPECT_EQ(load_rule(*db, id).name, "Bills");
  EXPECT_EQ(load_rule(*db, id).conditions.conditions.size(), 1);

  // What a person has written since then holds.
  move("Bills", "Bills 2026");
  // This destination was written by a person, so the memory of "Bills" ends here. A new folder of
  // that name no longer changes the rule.
  rule.actions = {move_to("Bills 2026/Paid")};
  update_rule(*db, rule);
  fs::create_directory(folder / "Bills");
  EXPECT_EQ(destination(), "Bills 2026/Paid");
}

// A rule may run only once at a time, wherever that is. Two rules may run at once if neither
// folder lies in the other.
TEST_F(Runs, KeepApartByRuleAndFolder) {
  AutomationGuards guards;
  const auto enter = [&](const char* rule, const char* place) {
    return guards.acquire_automation_run_guard(*db, {rule}, place);
  };
  auto first = enter("a", "/data/In");
  EXPECT_THAT([&] { enter("a", "/other"); }, refuses_with(kRuleRuns));
  // Above, the same, the same with a slash at the end, and below. "/data/Inbox" merely begins with
  // the same letters and is free, so whole folder names have to be compared.
  for (const char* place : {"/data", "/data/In", "/data/In/", "/data/In/sub"})
    EXPECT_THAT([&] { enter("b", place); }, refuses_with(kFolderIsBusy)) << place;
  EXPECT_NO_THROW(enter("b", "/data/Inbox"));
  // Giving up the guard ends the run for the others. After that the rule may start again, even in
  // a folder around the first one.
  first.reset();
  EXPECT_FALSE(are_files_moving());
  EXPECT_NO_THROW(enter("a", "/data"));
}

TEST_F(Runs, ThatStartByThemselvesWaitForAnUndoAndForOtherRuns) {
  AutomationGuards guards;
  // Gives back an empty guard when the time of the run is over before the way is free.
  const auto wait = [&](const Run& run) {
    return guards.wait_for_undo_then_guard(*db, {"a"}, "/data", run).guard;
  };
  // Takes the obstacle by value, and the callers hand over the only owner, so that the reset below
  // really removes it.
  const auto expect_waiting_for = [&](std::shared_ptr<void> obstacle) {
    EXPECT_FALSE(wait(Run().child(20ms)));
    auto waiting = std::async(std::launch::async, wait, Run());
    EXPECT_EQ(waiting.wait_for(20ms), std::future_status::timeout);
    // A run that a person starts does not wait. It is refused at once by the same obstacle.
    EXPECT_THROW((void)guards.acquire_automation_run_guard(*db, {"a"}, "/data"), Error);
    obstacle.reset();
    EXPECT_TRUE(waiting.get());
  };
  expect_waiting_for(begin_undo_run(*db, UndoKind::kSession, "undo", std::nullopt));
  // The second obstacle is a run of another rule in a folder below, and it must hold up the
  // waiting run just like the undo.
  expect_waiting_for(guards.acquire_automation_run_guard(*db, {"b"}, "/data/In"));
}

}  // namespace
}  // namespace quorva::rules
