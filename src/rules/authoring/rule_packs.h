// The service's catalogue of rules that people share. Each function is one call with the person's token, and
// throws Error with a sentence for them. A json::Value is the service's answer as it came.
#pragma once

#include <string>
#include <vector>

#include "db/engine/database.h"
#include "rules/authoring/pack_records.h"

namespace quorva::rules {

std::vector<RulePackSummary> get_rule_packs(const std::string& token);
RulePack get_rule_pack(const std::string& token, const std::string& pack_id);
json::Value vote_rule_pack(const std::string& token, const std::string& pack_id);
json::Value unvote_rule_pack(const std::string& token, const std::string& pack_id);

// Into the account; rule sync brings the rules here. Those that the person had deleted lose their tombstones.
json::Value import_rule_pack(Database& db, const std::string& token, const std::string& pack_id);
json::Value publish_rule_pack(const std::string& token, const json::Value& data);

std::vector<DiscoveryNotification> get_discovery_notifications(const std::string& token);
PackCreator get_creator(const std::string& token, const std::string& creator_id);

}  // namespace quorva::rules
