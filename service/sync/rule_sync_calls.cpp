// Rule sync. For each rule the copy with the later `updated_at` stays (last writer wins), and a deletion
// beats every edit. A request may come twice, or late, and does no harm then.
#include <algorithm>

#include "net/refusals.h"
#include "service/packs/account_rules.h"
#include "service/sync/calls.h"

namespace quorva::service {
namespace {

using sync::rule_time;

// Of one account's rules together. While they are read and written, everybody else waits for the database.
constexpr int64_t kMostBytes = 4 * 1024 * 1024;

void check_size(int64_t bytes) {
  if (bytes <= kMostBytes) return;
  throw Refusal(413, refusals::kRulesTooLarge);
}

struct Sent {
  std::vector<SyncRulePayload> rules;
  std::vector<std::string> deleted_ids;
};

Sent read_entries(const std::vector<json::Value>& entries) {
  Sent sent;
  for (const json::Value& entry : entries) {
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

// Its sender must hear of it, however long ago it changed.
void add_own_copy(const Connection& db, const std::string& account, const std::string& id,
                  sync::SyncResponse& reply) {
  if (const auto own = account_rule(db, account, id)) {
    if (std::ranges::count(reply.rules, id, &SyncRulePayload::id) == 0) reply.rules.push_back(*own);
  } else if (std::ranges::count(reply.deleted_ids, id) == 0) {
    reply.deleted_ids.push_back(id);
  }
}

// A device has had these confirmed. They are missing when this database comes from an earlier copy. What was
// deleted and has changed since has come back with a rule pack.
std::vector<std::string> missing_ids(const Connection& db, const std::string& account,
                                     const sync::RuleSyncRequest& request) {
  std::vector<std::string> missing;
  for (const auto& [id, updated_at] : request.confirmed) {
    if (is_account_rule_deleted(db, account, id)) continue;
    const auto own = account_rule(db, account, id);
    if (!own || rule_time(own->updated_at) < rule_time(updated_at)) missing.push_back(id);
  }
  for (const auto& [id, taken_at] : request.confirmed_deletions) {
    const auto changed_at = account_rule_change_time(db, account, id);
    if (!changed_at || (*changed_at < taken_at && !is_account_rule_deleted(db, account, id)))
      missing.push_back(id);
  }
  return missing;
}

sync::SyncResponse sync_rules(const Connection& db, const std::string& account, const Sent& sent,
                              const sync::RuleSyncRequest& request) {
  return db.transaction([&] {
    std::vector<std::string> beaten;
    for (const SyncRulePayload& rule : sent.rules) {
      if (!take_rule(db, account, rule)) beaten.push_back(rule.id);
    }
    for (const std::string& id : sent.deleted_ids) delete_account_rule(db, account, id);
    if (!sent.rules.empty()) check_size(account_rules_size(db, account));

    auto reply = account_rule_changes(db, account, parse_time(request.last_sync_at.value_or("")));
    for (const std::string& id : beaten) add_own_copy(db, account, id, reply);
    reply.sync_timestamp = stored_now();
    reply.missing_ids = missing_ids(db, account, request);
    return reply;
  });
}

}  // namespace

void add_rule_sync_calls(Server& server, Office& office) {
  create_account_rules_table(office.database);
  server.post("/api/rules/sync/", [&](const Request& request) {
    const std::string account = office.caller(request).id;
    check_size(static_cast<int64_t>(request.body.size()));
    const auto asked = request.read<sync::RuleSyncRequest>();
    const Sent sent = read_entries(asked.rules);
    const sync::SyncResponse reply = sync_rules(office.database, account, sent, asked);
    return json_reply(reply);
  });
}

}  // namespace quorva::service
