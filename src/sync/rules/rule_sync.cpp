/*
 * Gathers what waits here and what the account has confirmed, posts both, and merges the reply
 * into the local rules. The account is read once from the line's token and handed through the
 * whole run. A failed call is recorded and told as an error, and a rule that cannot be merged
 * holds back the marks and the watermark, so the next run covers the same ground again. When the
 * service names ids that it has lost, a clean first exchange is followed by a second one, and the
 * two results are added up.
 */
#include "sync/rules/rule_sync.h"

#include "base/log.h"
#include "db/settings.h"
#include "json/sentence.h"
#include "json/web_token.h"
#include "sync/line/counterpart.h"
#include "sync/line/failures.h"
#include "sync/rules/failures.h"
#include "sync/rules/rule_store.h"

namespace quorva::sync {
namespace {

constexpr CallTexts kTexts{"Rule sync failed: {why}", "Rule sync failed: {why}", "Rule sync failed: {why}"};
constexpr std::chrono::minutes kOverlap{5};  // Better to get a rule twice than to miss it.

// The account that the service takes this token for. Somebody else may have signed in here meanwhile.
std::string owner_of(const std::string& access_token) {
  const auto token = json::read_web_token(access_token);
  return token ? token->claim("email") : "";
}

RuleSyncRequest request_for(const Connection& db, const std::string& account, const UnsentRules& unsent) {
  // `last_sync_at` goes out as stored: the overlap was already taken off when the watermark was
  // written.
  RuleSyncRequest request{.rules = {},
                          .last_sync_at = read_setting(db, kWatermarkKey),
                          .confirmed = confirmed_rules(db, account),
                          .confirmed_deletions = confirmed_deletions(db, account)};
  for (const SyncRulePayload& rule : unsent.rules) request.rules.push_back(json::to_json_value(rule));
  // Deletions travel in the same list as the rules, as objects with just the mark and the id. Two
  // rules and one deletion make three entries.
  for (const std::string& id : unsent.deleted_ids) {
    request.rules.emplace_back(json::Value::Object{{"deleted", true}, {"id", id}});
  }
  return request;
}

// Each unsent rule gets the same failure. When no rule waited, even if deletions did, the failure
// goes under kNoRule, so that the failed call still leaves a record.
void record_failed_push(const Connection& db, const UnsentRules& unsent, const Sentence& error) {
  db.transaction([&] {
    if (unsent.rules.empty()) record_sync_failure(db, kNoRule, error);
    for (const SyncRulePayload& rule : unsent.rules) record_sync_failure(db, rule.id, error);
  });
}

void merge_rules(const Connection& db, const std::string& account, const std::vector<SyncRulePayload>& rules,
                 RuleSyncResult& result) {
  // These point into `rules`, which must stay unchanged until the links are set.
  std::vector<const SyncRulePayload*> written;
  for (const SyncRulePayload& rule : rules) {
    try {
      const RuleMergeOutcome outcome = merge_remote_rule(db, account, rule);
      // The local copy stayed, so its link must stay too and not be set from the account's copy.
      if (outcome == RuleMergeOutcome::kSkipped) continue;
      ++(outcome == RuleMergeOutcome::kInserted ? result.pulled : result.conflicts);
      written.push_back(&rule);
    } catch (const DatabaseError& error) {
      // Kept instead of thrown, so that one bad rule does not stop the others. store_reply sees it
      // and leaves the watermark alone.
      result.errors.emplace_back(kRuleNotMerged,
                                 Sentence::Facts{{"id", rule.id}, {"cause", error.sentence()}});
      log_warn("{}", result.errors.back().text);
    }
  }
  // A second pass, because a rule may name one that comes after it: if A points to B and B follows
  // A, then B is not here yet when A is merged. A DatabaseError from here is not caught per rule,
  // but leaves store_reply's transaction.
  for (const SyncRulePayload* rule : written) link_else_rule(db, *rule);
}

void store_rule_sync_watermark(const Connection& db, const std::string& sync_timestamp) {
  // A service time of 12:00 is stored as 11:55. A time that cannot be parsed leaves the old
  // watermark standing, so the next sync asks from further back.
  if (const auto time = parse_time(sync_timestamp))
    return write_setting(db, kWatermarkKey, time_text(*time - kOverlap));
  log_warn("Failed to store last rule sync timestamp: server sent an unusable sync_timestamp {}",
           json::json_quote_text(sync_timestamp));
}

RuleSyncResult store_reply(const Connection& db, const std::string& account, const UnsentRules& sent,
                           const SyncResponse& reply) {
  return db.transaction([&] {
    RuleSyncResult result;
    result.pushed = sent.rules.size();
    result.deleted = sent.deleted_ids.size();
    send_again(db, reply.missing_ids);  // Before the merge, which would bring back what was deleted here.
    merge_rules(db, account, reply.rules, result);
    // Adds 0 or 1: a rule that was already gone here is not counted.
    for (const std::string& id : reply.deleted_ids) result.removed += remove_remote_rule(db, account, id);
    // A normal return, so the rules that did merge stay. Nothing is marked as sent, the watermark
    // stands and the recorded failures remain, which makes the next run send and ask for the same
    // again.
    if (!result.errors.empty()) {
      log_warn("Leaving the deletion window where it was: {} error(s) this run", result.errors.size());
      return result;
    }
    // Without a time from the service the marks take this device's clock, but the watermark is not
    // moved by it.
    mark_as_sent(db, sent, reply.sync_timestamp.value_or(stored_now()));
    if (reply.sync_timestamp) store_rule_sync_watermark(db, *reply.sync_timestamp);
    clear_sync_failures(db);
    write_setting(db, kLastCleanRuleSyncKey, time_text(wall_now()));
    return result;
  });
}

void add(RuleSyncResult& sum, const RuleSyncResult& more) {
  // A new counter of RuleSyncResult has to be listed here as well, or the second exchange's share
  // of it is lost.
  for (const auto count : {&RuleSyncResult::pushed, &RuleSyncResult::pulled, &RuleSyncResult::conflicts,
                           &RuleSyncResult::deleted, &RuleSyncResult::removed}) {
    sum.*count += more.*count;
  }
  sum.errors.insert(sum.errors.end(), more.errors.begin(), more.errors.end());
}

// `is_complete` tells whether the account has all that it had confirmed before.
RuleSyncResult sync_once(Database& database, const ServiceLine& line, const std::string& account,
                         bool& is_complete) {
  // Read once and used for the request, the failure record and the marks, so that an edit made
  // during the call is not taken for something that was sent.
  const UnsentRules unsent = unsent_rules(database, account);
  const RuleSyncRequest request = request_for(database, account, unsent);
  SyncResponse reply;
  try {
    reply = line.post<SyncResponse>("/api/rules/sync/", request, kTexts);
  } catch (const Error& error) {
    log_warn("{}", error.what());
    record_failed_push(database, unsent, error.sentence());
    return {.errors = {error.sentence()}};
  }
  // Set only once a reply has come. After a failed call it keeps the caller's value.
  is_complete = reply.missing_ids.empty();
  return store_reply(database, account, unsent, reply);
}

}  // namespace

RuleSyncResult sync_rules(Database& database, const ServiceLine& line) {
  const std::string account = owner_of(line.token);
  follow_account(database, account);
  bool is_complete = true;
  RuleSyncResult result = sync_once(database, line, account, is_complete);
  // The first exchange has put the lost rules back among the unsent ones, so the second sends
  // them. With 2 rules pushed first and 3 lost ones after, `pushed` says 5. There is no third
  // exchange, even if the second reply names missing ids again.
  if (!is_complete && result.errors.empty()) {
    log_warn("The service was restored from a copy, and gets again what it has lost");
    add(result, sync_once(database, line, account, is_complete));
  }
  return result;
}

// `errorPhrases` is made from the same member as `errors`, so nothing has to keep the two in step.
const json::Record RuleSyncResult::record{
    "RuleSyncResult",
    json::field("pushed", &RuleSyncResult::pushed),
    json::field("pulled", &RuleSyncResult::pulled),
    json::field("conflicts", &RuleSyncResult::conflicts),
    json::field("deleted", &RuleSyncResult::deleted),
    json::field("removed", &RuleSyncResult::removed),
    json::field("errors", &RuleSyncResult::errors),
    json::phrase_field("errorPhrases", &RuleSyncResult::errors),
};

}  // namespace quorva::sync
