// The rules that each account has. Packs are published from them and imported into them; rule sync carries
// them to and from the account's devices. Each change is noted with the time of the service's clock.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "db/engine/database.h"
#include "sync/protocol/rule_records.h"

namespace quorva::service {

using sync::SyncRulePayload;

void create_account_rules_table(const Connection& db);

std::optional<SyncRulePayload> account_rule(const Connection& db, const std::string& account,
                                            const std::string& id);
bool is_account_rule_deleted(const Connection& db, const std::string& account, const std::string& id);
// Of the rule or its deletion. Nothing when the account never had it.
std::optional<std::string> account_rule_change_time(const Connection& db, const std::string& account,
                                                    const std::string& id);

// Of one account's rules together, in bytes: a new device gets all of them in one answer.
inline constexpr int64_t kMostRuleBytes = 4 << 20;

// In bytes: of one rule, which may be deleted or unknown, and of all together.
int64_t account_rule_size(const Connection& db, const std::string& account, const std::string& id);
int64_t account_rules_size(const Connection& db, const std::string& account);

// The ids of the rules and deletions from that time on, the earliest change first; with no time, of all of
// them.
std::vector<std::string> changed_account_rules(const Connection& db, const std::string& account,
                                               std::optional<WallTime> since);

void put_account_rule(const Connection& db, const std::string& account, const SyncRulePayload& rule);
// The same, but its `updated_at` becomes later than that of the copy which it replaces, if it is not. Devices
// that have that copy would keep it else.
void edit_account_rule(const Connection& db, const std::string& account, SyncRulePayload rule);
// Its id stays as a tombstone, for the devices that still have the rule. The first thousand stay also when
// the account never had such a rule: it may be on its way still, and was overtaken.
void delete_account_rule(const Connection& db, const std::string& account, const std::string& id);

}  // namespace quorva::service
