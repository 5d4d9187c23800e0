// What a rule sync does to one device's database, step by step.
#include "sync/rules/rule_store.h"

#include <gmock/gmock.h>

#include "db/rules.h"
#include "db/settings.h"
#include "knowledge/graph/edit_stamp.h"
#include "knowledge/graph/sync_status.h"
#include "net/endpoints.h"
#include "rules/run/moved_folders.h"
#include "rules/run/stored_rules.h"
#include "sync/line/counterpart.h"
#include "sync/line/failures.h"
#include "sync/rules/canonical_rules.h"
#include "sync/rules/failures.h"
#include "sync/status.h"
#include "tests/sandbox.h"

namespace quorva::sync {
namespace {

using namespace std::chrono_literals;
using enum RuleMergeOutcome;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pair;

constexpr const char* kNoon = "2024-05-01T12:00:00+00:00";
constexpr const char* kAnn = "ann@example.com";
constexpr const char* kBob = "bob@example.com";

// The two actions stand in the reverse of their order_index, and the condition uses the field name
// "ext", so a test can tell from a stored rule whether it was sorted and rewritten. Unless a test
// passes another time, each rule carries noon, which makes a second merge of it a tie.
SyncRulePayload remote(const char* id, std::optional<std::string> updated_at = kNoon) {
  auto rule = json::from_json<SyncRulePayload>(R"({"id": "", "name": "Invoices", "enabled": true,
    "conditions": {"conditions": [{"field": "ext", "op": "is", "value": ".pdf"}]},
    "actions": [{"type": "move", "params": {"to": "Second"}, "order_index": 2},
                {"type": "move", "params": {"to": "First"}, "order_index": 1}]})");
  rule.id = id;
  rule.updated_at = std::move(updated_at);
  return rule;
}

class RuleStore : public testing::Test {
 protected:
  int64_t pending(const char* account = kAnn) {
    return get_sync_status(db, account, std::nullopt, {}).rules_pending;
  }
  RuleMergeOutcome merge(const SyncRulePayload& rule, const char* account = kAnn) {
    return merge_remote_rule(db, account, rule);
  }

  // The clock stands an hour before kNoon, so an edit made here happens earlier, by this clock,
  // than the change it replaces. Members are built in this order and destroyed in reverse: the
  // clock is set before the database opens, and the fixture lets go of the database before the
  // sandbox that holds its file.
  FixedClock clock{*parse_time("2024-05-01T11:00:00Z")};
  Sandbox sandbox;
  std::shared_ptr<Database> db = Database::open(sandbox / "quorva.db", {});
};

TEST_F(RuleStore, OnlyALaterTimeReplacesARule) {
  EXPECT_EQ(merge(remote("r")), kInserted);
  // None of these is later than the stored noon: the first is the same instant in another
  // spelling, 13:30 at +02:00 is 11:30 UTC although its text sorts after noon, and "soon" is no
  // time at all.
  for (const char* time : {"2024-05-01T12:00:00Z", "2024-05-01T13:30:00+02:00", "soon"}) {
    EXPECT_EQ(merge(remote("r", time)), kSkipped) << time;
  }
  EXPECT_EQ(merge(remote("r", std::nullopt)), kSkipped);

  record_rule_execution(db, {.rule_id = "r", .status = "success"});
  const auto ran_here = rule_row(db, "r")->last_executed_at;
  // 08:00:00.5 at -04:00 is half a second past noon UTC, so it wins although its text sorts before
  // the stored one. Times have to be compared as instants, with their fractions.
  SyncRulePayload later = remote("r", "2024-05-01T08:00:00.5-04:00");
  // This is 10:30 UTC, before the run recorded here with the clock at 11:00, so the merge must
  // keep the local time of execution while it replaces the rest.
  later.last_executed_at = "2024-05-01T12:30:00+02:00";
  EXPECT_EQ(merge(later), kUpdated);
  EXPECT_EQ(rule_row(db, "r")->last_executed_at, ran_here);
  // The log of runs belongs to this device and has to outlive an update that comes from elsewhere.
  EXPECT_TRUE(Connection(db).exists("SELECT 1 FROM rule_execution_logs"));
  EXPECT_EQ(pending(), 0);

  rules::delete_rule(*db, "r", kAnn);
  // A deletion made here holds against a remote copy of the rule, even one dated years later.
  // Without that, a rule the user removed would come back with the next sync.
  EXPECT_EQ(merge(remote("r", "2030-01-01T00:00:00Z")), kSkipped);
}

TEST_F(RuleStore, AnEditOnASlowClockIsLaterThanWhatItReplacesAndWaitsThoughTheOlderWasSent) {
  merge(remote("r"));
  // The clock says 11:00, but the rule is from 12:00. The edit is therefore stamped one
  // microsecond after the time it replaces, as other devices would skip it with the clock's own
  // time.
  rules::set_rule_enabled(*db, "r", false, kAnn);
  const UnsentRules sent = unsent_rules(db, kAnn);
  EXPECT_EQ(sent.rules.at(0).updated_at, "2024-05-01T12:00:00.000001+00:00");

  EXPECT_EQ(rules::update_rule(*db, rules::load_rule(*db, "r"), kAnn).rule.updated_at,
            "2024-05-01T12:00:00.000002+00:00");
  // The batch was read before the second edit and holds the stamp ending in .000001, while the row
  // now has .000002. Marking must compare the two, or the newer edit would count as sent and never
  // leave this device.
  mark_as_sent(db, sent, kNoon);
  EXPECT_EQ(pending(), 1);
  mark_as_sent(db, unsent_rules(db, kAnn), kNoon);
  EXPECT_EQ(pending(), 0);
}

TEST_F(RuleStore, APersonsEditElsewhereWinsOverARuleThatFollowedItsFolder) {
  SyncRulePayload rule = remote("r");
  rule.scope_folder_path = "/data/Bills";
  merge(rule);
  clock.advance(3h);
  // The clock is at 14:00 by now. The new path has to be sent, yet it must not count as an edit
  // made at 14:00, because then the person's edit of 12:30 merged below would be skipped.
  rules::follow_moved_folder(*db, "/data/Bills", "/data/Papers", rules::Follow::kForGood);
  EXPECT_EQ(unsent_rules(db, kAnn).rules.at(0).scope_folder_path, "/data/Papers");
  EXPECT_EQ(merge(remote("r", "2024-05-01T12:30:00Z")), kUpdated);
}

TEST_F(RuleStore, ARuleOfOneRunIsSentToNobody) {
  merge(remote("r"));
  rules::Rule rule = rules::load_rule(*db, "r");
  rule.trigger_type = "once";
  rules::update_rule(*db, rule, kAnn);
  // Without an id the same rule is stored as a second one. The test thus covers both a synced rule
  // that turned into a rule of one run and one that was created so; neither is sent, and both are
  // removed at the end.
  rule.id.reset();
  rules::create_rule(*db, rule, kAnn);
  EXPECT_EQ(pending(), 0);
  EXPECT_THAT(unsent_rules(db, kAnn).rules, testing::IsEmpty());

  delete_rules_of_one_run(db);
  EXPECT_THAT(rule_rows(db), testing::IsEmpty());
}

TEST_F(RuleStore, ARuleThatCannotBeReadIsOffHereAndElsewhere) {
  SyncRulePayload strange = remote("strange");
  // A bare string is valid JSON but no set of conditions. The merge stores it as it came, quotes
  // included, and loading turns the rule off although the payload says enabled.
  strange.conditions = "everything";
  merge(strange);
  EXPECT_EQ(rule_row(db, "strange")->conditions, R"("everything")");
  EXPECT_FALSE(rules::load_rule(*db, "strange").enabled);

  // Here the text is not even JSON. The status 'local' puts the row among the unsent rules, and it
  // has to go out disabled so that no other device runs a rule this one can't read.
  Connection(db).run("UPDATE rules SET conditions = '{broken', sync_status = 'local'");
  EXPECT_FALSE(unsent_rules(db, kAnn).rules.at(0).enabled);
}

TEST_F(RuleStore, StoredRulesBecomeCanonicalOnceAndThatIsNoEdit) {
  const SyncRulePayload written = remote("old");
  // Plain SQL goes around the store and puts the old form back into both rows, leaving their times
  // and sync status alone. The rule "unreadable" gets the actions '7', which is JSON but no list.
  const auto write_old_form = [&] {
    Connection(db).run("UPDATE rules SET conditions = ?, actions = iif(id = 'old', ?, '7')",
                       json::to_json_string(written.conditions), json::to_json_string(written.actions));
  };
  merge(remote("unreadable"));
  merge(written);
  write_old_form();
  canonicalize_stored_rules_once(*db);

  EXPECT_THAT(rule_row(db, "old")->conditions, HasSubstr("file.extension"));
  // "First" has order_index 1 but comes second in the payload, so this shows both the sorting and
  // the renaming of "to" to "destination".
  EXPECT_EQ(*rules::load_rule(*db, "old").actions.at(0).params.text_at("/destination"), "First");
  // The rewrite keeps the time and leaves nothing pending. Otherwise each device would send its
  // rewritten rules as edits and could override real ones.
  EXPECT_EQ(rule_row(db, "old")->updated_at, kNoon);
  EXPECT_EQ(rule_row(db, "unreadable")->actions, "7");
  EXPECT_EQ(pending(), 0);

  // The old form is written once more to show that a second call does nothing: "ext" stays.
  write_old_form();
  canonicalize_stored_rules_once(*db);
  EXPECT_THAT(rule_row(db, "old")->conditions, HasSubstr(R"("ext")"));
}

TEST_F(RuleStore, RetriesAreDueLaterAndLater) {
  merge(remote("r"));
  for (int failure = 0; failure < 7; ++failure) record_sync_failure(db, "r", Sentence("offline"));
  // The wait starts at two minutes and doubles with each failure up to one hour: the sixth would
  // be 120 * 32 = 3840 seconds and is cut to 3600.
  EXPECT_THAT(Connection(db).all("SELECT strftime('%s', next_retry_at) - strftime('%s', failed_at)"
                                 " FROM sync_failures ORDER BY retry_count",
                                 [](const Row& row) { return row.integer(0); }),
              ElementsAre(120, 240, 480, 960, 1920, 3600, 3600));
  // Only the first failure, with its 120 seconds, falls due here, and it does so at exactly 120,
  // not one second before. Taking it makes the rule pending again.
  clock.advance(119s);
  EXPECT_FALSE(take_due_failures(db));
  clock.advance(1s);
  EXPECT_TRUE(take_due_failures(db));
  EXPECT_EQ(pending(), 1);
}

TEST_F(RuleStore, StatusAndHistoryTellOfEventsAndFailures) {
  EXPECT_EQ(
      json::to_json_string(get_sync_status(db, kAnn, std::nullopt, {})),
      R"({"rulesPending":0,"rulesFailed":0,"rulesSynced":0,"kgEventsCount":0,"lastSyncAt":null,)"
      R"("lastFailureAt":null,"lastFailureError":null,"correctionsPending":0,"correctionsElsewhere":{}})");
  record_sync_failure(db, "r", Sentence("first"));
  clock.advance(1s);
  record_sync_failure(db, "r", Sentence("second"));
  record_sync_event(db, make_edit_stamp(db, "me"), "", {"delete", "entity", "x", std::nullopt});
  clock.advance(1s);
  record_sync_failure(db, kNoRule, {kRuleNotMerged, {{"id", "r"}, {"cause", "third"}}});

  const SyncStatus status = get_sync_status(db, kAnn, "me", {});
  // Two failures of "r" count as one failed rule, and the one without a rule makes it 2. The last
  // sync is the time of the event, one second in, not that of the failure after it.
  EXPECT_EQ(std::tuple(status.rules_failed, status.kg_events_count, status.last_sync_at),
            std::tuple(2, 1, "2024-05-01T11:00:01+00:00"));
  EXPECT_THAT(
      json::to_json_string(status),
      HasSubstr(R"("lastFailureErrorPhrase":{"code":"sync.rule_not_merged","facts":{"cause":"third")"));
  EXPECT_EQ(get_sync_status(db, kAnn, "", {}).kg_events_count, 0);
  std::vector<std::string> told;
  for (const auto& entry : get_sync_history(db, 3))
    told.push_back(entry.error ? entry.error->text : entry.target_id);
  // Newest first, with a limit of 3, so "first" is cut off. The event and "second" share one time,
  // and the one recorded later comes first.
  EXPECT_THAT(told, ElementsAre("Failed to merge remote rule r: third", "x", "second"));
  // A negative limit is raised to 1 rather than giving nothing or everything.
  EXPECT_EQ(get_sync_history(db, -5).size(), 1);
}

TEST_F(RuleStore, EachAccountSyncsOnlyItsOwnRulesAndDeletions) {
  // Besides listing what an account has to send, this marks it as sent, so a second call for the
  // same account is empty unless something changed in between.
  const auto sent_by = [&](const char* account) {
    const UnsentRules unsent = unsent_rules(db, account);
    std::vector<std::string> told;
    for (const SyncRulePayload& rule : unsent.rules) told.push_back("edited " + rule.id);
    for (const std::string& id : unsent.deleted_ids) told.push_back("deleted " + id);
    mark_as_sent(db, unsent, kNoon);
    return told;
  };
  for (const char* id : {"edited", "deleted", "kept"}) merge(remote(id));
  merge(remote("his"), kBob);

  rules::set_rule_enabled(*db, "edited", false, kAnn);
  rules::delete_rule(*db, "deleted", kAnn);
  // Ann owns both the rule and the deletion, so Bob's copies are skipped although their times are
  // far later. Ownership is decided before time.
  EXPECT_EQ(merge(remote("kept", "2030-01-01T00:00:00Z"), kBob), kSkipped);
  EXPECT_EQ(merge(remote("deleted", "2030-01-01T00:00:00Z"), kBob), kSkipped);
  EXPECT_FALSE(remove_remote_rule(db, kBob, "kept"));
  EXPECT_EQ(std::tuple(pending(), pending(kBob)), std::tuple(2, 0));
  EXPECT_THAT(sent_by(kBob), ElementsAre());
  EXPECT_THAT(confirmed_rules(db, kBob), ElementsAre(Pair("his", kNoon)));

  EXPECT_THAT(sent_by(kAnn), ElementsAre("edited edited", "deleted deleted"));
  EXPECT_THAT(confirmed_deletions(db, kAnn), ElementsAre(Pair("deleted", kNoon)));
  EXPECT_THAT(confirmed_deletions(db, kBob), ElementsAre());
  // The deletion goes back to waiting for Ann alone; Bob, who never owned the rule, still has
  // nothing to send.
  send_again(db, {"deleted"});
  EXPECT_THAT(sent_by(kBob), ElementsAre());
  EXPECT_THAT(sent_by(kAnn), ElementsAre("deleted deleted"));
  EXPECT_TRUE(remove_remote_rule(db, kAnn, "kept"));
}

TEST_F(RuleStore, WhatSomebodyElseDoesWithARuleStaysOnThisComputer) {
  for (const char* id : {"edited", "switched", "deleted", "waiting"}) merge(remote(id));
  rules::set_rule_enabled(*db, "waiting", false, kAnn);
  rules::Rule rule = rules::load_rule(*db, "edited");
  rule.name = "Mine";
  EXPECT_EQ(rules::update_rule(*db, rule, kBob).rule.updated_at, kNoon);
  // "waiting" already held an unsent edit by Ann. Bob's change on top withdraws it from sending,
  // which is why her count below is 0 and not 1.
  for (const char* id : {"switched", "waiting"}) rules::set_rule_enabled(*db, id, false, kBob);
  rules::delete_rule(*db, "deleted", kBob);
  EXPECT_EQ(std::tuple(pending(), pending(kBob)), std::tuple(0, 0));

  // Bob's changes left the time at noon, so a remote copy of noon is a tie and they stay. One
  // second later is enough to replace them, and the rule he deleted comes back because no deletion
  // was noted for Ann.
  for (const char* id : {"edited", "switched"}) EXPECT_EQ(merge(remote(id)), kSkipped) << id;
  EXPECT_EQ(rule_row(db, "edited")->name, "Mine");
  EXPECT_EQ(merge(remote("deleted")), kInserted);
  EXPECT_EQ(merge(remote("edited", "2024-05-01T12:00:01Z")), kUpdated);
  rules::set_rule_enabled(*db, "switched", true, kAnn);
  EXPECT_EQ(pending(), 1);

  replace_endpoints("service=http://127.0.0.1:1");  // It has none of them.
  claim_rules(db, kAnn);
  replace_endpoints("service=http://127.0.0.1:2");
  claim_rules(db, kAnn);
  // All four rules count: the new service has none of them, so even "waiting" and the reinserted
  // "deleted" have to be sent.
  EXPECT_EQ(pending(), 4);
}

TEST_F(RuleStore, WhatHasNoOwnerGoesToTheFirstThatSignsIn) {
  for (const char* id : {"edited", "deleted"}) merge(remote(id), "");
  rules::set_rule_enabled(*db, "edited", false);
  rules::delete_rule(*db, "deleted");
  claim_rules(db, "");
  // Ann claims before Bob and gets both the edit and the deletion, so nothing is left for him.
  for (const char* account : {kAnn, kBob}) claim_rules(db, account);
  EXPECT_EQ(std::tuple(pending(), pending(kBob)), std::tuple(2, 0));
}

TEST_F(RuleStore, WhatWasNotedForOneAccountOrServiceDoesNotHoldForAnother) {
  // Everything is marked as sent before the service and account change, so whatever is pending
  // afterwards comes from that change alone. The last value tells whether the watermark survived
  // it.
  const auto left_after_sync_with = [&](const char* service, const char* account) {
    for (const char* known : {kAnn, kBob}) mark_as_sent(db, unsent_rules(db, known), kNoon);
    write_setting(db, kWatermarkKey, kNoon);
    replace_endpoints(std::string("service=http://127.0.0.1:") + service);
    follow_account(db, account);
    return std::tuple(pending(), pending(kBob), read_setting(db, kWatermarkKey).has_value());
  };
  merge(remote("r"));
  // The result is dropped: this call only sets the service and account that the next one repeats.
  left_after_sync_with("1", kAnn);
  EXPECT_EQ(left_after_sync_with("1", kAnn), std::tuple(0, 0, true));
  // Another account on the same service loses the watermark, but the rule stays noted as sent.
  EXPECT_EQ(left_after_sync_with("1", kBob), std::tuple(0, 0, false));
  // A new service has received nothing, so the rule is pending again, now for Bob, the account
  // being followed.
  EXPECT_EQ(left_after_sync_with("2", kBob), std::tuple(0, 1, false));
  merge(remote("hers"));
  EXPECT_EQ(left_after_sync_with("3", "cid@example.com"), std::tuple(1, 1, false));
}

}  // namespace
}  // namespace quorva::sync
