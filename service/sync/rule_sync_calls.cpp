// Rule sync. For each rule the copy with the later `updated_at` stays (last writer wins), and a deletion
// beats every edit. A request may come twice, or late, and does no harm then.
#include <algorithm>
#include <iterator>
#include <set>
#include <utility>

#include "net/refusals.h"
#include "service/http/steps.h"
#include "service/packs/account_rules.h"
#include "service/sync/calls.h"

namespace quorva::service {
namespace {

using sync::rule_time;

// In bytes: the rules, and what else a device tells.
constexpr size_t kLargestSync = 2 * kMostRuleBytes;

struct Sent {
  sync::RuleSyncRequest request;  // Without its rules.
  std::vector<SyncRulePayload> rules;
  std::vector<std::string> deleted_ids;
};

Sent read_sent(const Request& request) {
  Sent sent{request.read<sync::RuleSyncRequest>(), {}, {}};
  for (const json::Value& entry : std::exchange(sent.request.rules, {})) {
    const json::Value* deleted = entry.find("deleted");
    const std::string* id = entry.text_at("/id");
    try {
      if (id && deleted && *deleted == true) {
        sent.deleted_ids.push_back(*id);
      } else {
        sent.rules.push_back(json::from_json<SyncRulePayload>(entry));
      }
    } catch (const json::ReadError& error) {
      throw Refusal(400, std::string("One of the rules cannot be read: ") + error.what());
    }
  }
  return sent;
}

// What a person wrote, without its times.
std::string content_of(SyncRulePayload rule) {
  rule.created_at = rule.updated_at = rule.last_executed_at = std::nullopt;
  return json::to_json_string(rule);
}

// Answers false when the account's copy, or its deletion, beats this one.
bool take_rule(const Connection& db, const std::string& account, SyncRulePayload sent) {
  if (is_account_rule_deleted(db, account, sent.id)) return false;
  if (const auto own = account_rule(db, account, sent.id)) {
    const auto age = rule_time(sent.updated_at) <=> rule_time(own->updated_at);
    if (age < 0) return false;
    if (age == 0 && content_of(sent) == content_of(*own)) return true;
    sent.last_executed_at = sync::later_rule_time(own->last_executed_at, sent.last_executed_at);
  }
  edit_account_rule(db, account, std::move(sent));
  return true;
}

// A device has had this rule confirmed. It is missing when this database comes from an earlier copy. What was
// deleted and has changed since has come back with a rule pack.
bool is_missing(const Connection& db, const std::string& account, const std::string& id,
                const std::string& updated_at) {
  if (is_account_rule_deleted(db, account, id)) return false;
  const auto own = account_rule(db, account, id);
  return !own || rule_time(own->updated_at) < rule_time(updated_at);
}

bool is_missing_deletion(const Connection& db, const std::string& account, const std::string& id,
                         const std::string& taken_at) {
  const auto changed_at = account_rule_change_time(db, account, id);
  return !changed_at || (*changed_at < taken_at && !is_account_rule_deleted(db, account, id));
}

// A device that hears of no answer sends the same again, so each step may stand for itself.
Steps<> sync_rules(Office& office, const Request& request) {
  const std::string account = office.caller(request).id;
  const Sent sent = co_await read_in_steps(request, [&] { return read_sent(request); });
  co_await others_go_first;

  const std::shared_ptr<Database>& database = office.database;
  const auto remove = [&](const Connection& db, const std::string& id) {
    delete_account_rule(db, account, id);
  };
  for (auto next = sent.deleted_ids.begin(); take_some(database, next, sent.deleted_ids.end(), remove);)
    co_await others_go_first;

  std::vector<std::string> beaten;
  int64_t size = account_rules_size(database, account);
  const auto take = [&](const Connection& db, const SyncRulePayload& rule) {
    size -= account_rule_size(db, account, rule.id);
    if (!take_rule(db, account, rule)) beaten.push_back(rule.id);
    size += account_rule_size(db, account, rule.id);
    if (size > kMostRuleBytes) throw Refusal(413, refusals::kRulesTooLarge);
  };
  for (auto next = sent.rules.begin(); take_some(database, next, sent.rules.end(), take);)
    co_await others_go_first;

  sync::SyncResponse reply{.rules = {}, .deleted_ids = {}, .sync_timestamp = stored_now(), .missing_ids = {}};
  std::vector<std::string> changed =
      changed_account_rules(database, account, parse_time(sent.request.last_sync_at.value_or("")));
  // Its sender must hear of a rule that was beaten, however long ago it changed.
  std::set<std::string> told(changed.begin(), changed.end());
  std::ranges::copy_if(beaten, std::back_inserter(changed),
                       [&](const std::string& id) { return told.insert(id).second; });
  const auto tell = [&](const Connection& db, const std::string& id) {
    if (auto rule = account_rule(db, account, id)) {
      reply.rules.push_back(std::move(*rule));
    } else {
      reply.deleted_ids.push_back(id);
    }
  };
  for (auto next = changed.begin(); take_some(database, next, changed.end(), tell);) co_await others_go_first;

  const auto check = [&](auto is_lost) {
    return [&reply, &account, is_lost](const Connection& db, const auto& confirmed) {
      if (is_lost(db, account, confirmed.first, confirmed.second))
        reply.missing_ids.push_back(confirmed.first);
    };
  };
  for (auto next = sent.request.confirmed.begin();
       take_some(database, next, sent.request.confirmed.end(), check(is_missing));)
    co_await others_go_first;
  for (auto next = sent.request.confirmed_deletions.begin();
       take_some(database, next, sent.request.confirmed_deletions.end(), check(is_missing_deletion));)
    co_await others_go_first;
  co_await others_go_first;
  co_return json_reply(reply);
}

}  // namespace

void add_rule_sync_calls(Server& server, Office& office) {
  create_account_rules_table(office.database);
  server.post_in_steps(
      "/api/rules/sync/", [&](const Request& request) { return sync_rules(office, request); }, kLargestSync);
}

}  // namespace quorva::service
