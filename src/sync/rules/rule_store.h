// The device's side of a rule sync: what waits to be sent, and how the account's rules are merged in. For
// each rule the copy with the later `updated_at` stays. Rules and deletions of other accounts, which have
// signed in here as well, are left alone. All of these throw DatabaseError.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "db/engine/database.h"
#include "sync/protocol/rule_records.h"

namespace quorva::sync {

struct UnsentRules {
  std::vector<SyncRulePayload> rules;
  std::vector<std::string> deleted_ids;  // The oldest deletion first.
};
UnsentRules unsent_rules(const Connection& db, const std::string& account);
// The account has them now, by the service's time. A rule that was edited meanwhile goes on waiting.
void mark_as_sent(const Connection& db, const UnsentRules& sent, const std::string& time);

// What the account has confirmed, as RuleSyncRequest tells it.
std::map<std::string, std::string> confirmed_rules(const Connection& db, const std::string& account);
std::map<std::string, std::string> confirmed_deletions(const Connection& db, const std::string& account);
void send_again(const Connection& db, const std::vector<std::string>& ids);  // It has lost these.

enum class RuleMergeOutcome { kInserted, kUpdated, kSkipped };
// Leaves the rule without its `else_rule_id`, whose rule may come later in the same reply.
RuleMergeOutcome merge_remote_rule(const Connection& db, const std::string& account,
                                   const SyncRulePayload& rule);
void link_else_rule(const Connection& db, const SyncRulePayload& rule);  // To none when that one is gone.

// The account has deleted it. Answers whether it was still here.
bool remove_remote_rule(const Connection& db, const std::string& account, const std::string& id);

}  // namespace quorva::sync
