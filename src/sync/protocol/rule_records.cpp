/*
 * Binds the records of the rule sync to their JSON names, and compares the times of rules. Those
 * times travel and are stored as texts, and are parsed only to be compared.
 */
#include "sync/protocol/rule_records.h"

namespace quorva::sync {

const json::Record SyncRulePayload::record{
    "SyncRulePayload",
    json::field("id", &SyncRulePayload::id),
    json::field("name", &SyncRulePayload::name),
    json::field("description", &SyncRulePayload::description).defaulted(),
    json::field("enabled", &SyncRulePayload::enabled),
    json::field("priority", &SyncRulePayload::priority).defaulted(),
    json::field("stop_on_match", &SyncRulePayload::stop_on_match).defaulted(),
    json::field("scope_folder_path", &SyncRulePayload::scope_folder_path).defaulted(),
    json::field("scope_glob_pattern", &SyncRulePayload::scope_glob_pattern).defaulted(),
    json::field("trigger_type", &SyncRulePayload::trigger_type).defaulted(),
    json::field("conditions", &SyncRulePayload::conditions),
    json::field("actions", &SyncRulePayload::actions),
    json::field("else_rule_id", &SyncRulePayload::else_rule_id).defaulted(),
    json::field("is_public", &SyncRulePayload::is_public).defaulted(),
    json::field("is_template", &SyncRulePayload::is_template).defaulted(),
    json::field("schema_version", &SyncRulePayload::schema_version).defaulted(),
    json::field("created_at", &SyncRulePayload::created_at).defaulted(),
    json::field("updated_at", &SyncRulePayload::updated_at).defaulted(),
    json::field("last_executed_at", &SyncRulePayload::last_executed_at).defaulted().omit_empty(),
};

// Absent and unreadable times both become the default WallTime, so two such times are equal and
// neither is later than the other.
WallTime rule_time(const std::optional<std::string>& text) {
  return parse_time(text.value_or("")).value_or(WallTime());
}

// The answer is one of the two texts as it was given, not a time formatted anew. On a tie the
// first stays: if both are absent or unreadable, the answer is the first, and if only the second
// can be read, it is the second.
std::optional<std::string> later_rule_time(const std::optional<std::string>& one,
                                           const std::optional<std::string>& other) {
  return rule_time(other) > rule_time(one) ? other : one;
}

const json::Record RuleSyncRequest::record{
    "RuleSyncRequest",
    json::field("rules", &RuleSyncRequest::rules),
    json::field("last_sync_at", &RuleSyncRequest::last_sync_at).omit_empty(),
    json::field("confirmed", &RuleSyncRequest::confirmed).defaulted(),
    json::field("confirmed_deletions", &RuleSyncRequest::confirmed_deletions).defaulted(),
};

const json::Record SyncResponse::record{
    "SyncResponse",
    json::field("rules", &SyncResponse::rules).defaulted(),
    json::field("deleted_ids", &SyncResponse::deleted_ids).defaulted(),
    json::field("sync_timestamp", &SyncResponse::sync_timestamp).defaulted(),
    json::field("missing_ids", &SyncResponse::missing_ids).defaulted(),
};

}  // namespace quorva::sync
