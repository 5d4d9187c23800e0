// The automations that a person has written, and the log of their runs. Conditions and actions are kept as
// JSON text, which the room of rules reads. Every write of a rule marks its row for the next sync.
//
// Several people may sign in on one computer. All rules run there, but each belongs to one account, by its
// address in lower case, and so does its deletion: only that account's syncs take them. An edit changes no
// owner. What somebody else does with a rule holds on this computer alone: no sync takes that version, and
// its owner's next edit replaces it, here or elsewhere. What was made while nobody was signed in belongs to
// nobody (an empty address).
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "db/engine/database.h"

namespace quorva {

struct RuleRow {
  std::string id;
  std::string name;
  std::optional<std::string> description;
  bool enabled = true;
  int32_t priority = 0;
  bool stop_on_match = true;
  std::optional<std::string> scope_folder_path;
  std::optional<std::string> scope_glob_pattern;
  std::string trigger_type;  // "once" for one that is only there as long as it runs. No sync takes it.
  std::string conditions;
  std::string actions;
  std::optional<std::string> else_rule_id;
  bool is_public = false;
  bool is_template = false;
  int32_t schema_version = 1;
  std::optional<std::string> created_at;
  std::optional<std::string> updated_at;
  std::optional<std::string> last_executed_at;  // Only a run sets it.
};

std::vector<RuleRow> rule_rows(const Connection& db);  // In the order in which they run.
std::optional<RuleRow> rule_row(const Connection& db, std::string_view id);
// Of this account's, those that it lacks, or whose last edit it lacks.
std::vector<RuleRow> unsynced_rule_rows(const Connection& db, std::string_view account);

// The `updated_at` for this account's edit of the rule: now, but later than the one that it replaces. That
// one may come from a device whose clock is ahead, and the later one wins a sync. Another's rule keeps its
// own.
std::string rule_edit_time(const Connection& db, std::string_view id, std::string_view account);

void insert_rule_row(const Connection& db, const RuleRow& rule, std::string_view account);
inline constexpr Phrase kRuleDeletionNotKept{
    "rules.deletion_not_kept",
    "The rule may come back from your other computers, because its deletion could not be recorded: {cause}",
    Fixed("Record deletion failed: {cause}")};

// These three answer whether there is such a rule. `account` is whoever does it.
[[nodiscard]] bool update_rule_row(const Connection& db, const RuleRow& rule);  // With its new time.
[[nodiscard]] bool set_rule_row_enabled(const Connection& db, std::string_view id, bool enabled,
                                        std::string_view account);
// Leaves a tombstone, without which the next sync would bring the rule back. But not for another's.
[[nodiscard]] bool delete_rule_row(const Connection& db, std::string_view id, std::string_view account);
// Of runs that the end of the program has cut off: each run deletes its own.
void delete_rules_of_one_run(const Connection& db);
void forget_rule_deletion(const Connection& db, std::string_view id);  // The rule may come back.

struct RuleExecution {
  std::string rule_id;
  std::string status;
  int64_t files_evaluated = 0;
  int64_t files_matched = 0;
  int64_t files_processed = 0;
  int64_t files_failed = 0;
  int64_t duration_ms = 0;
};
// A run is no edit: `updated_at` stays, or sync would take this row for newer than a real edit elsewhere.
void record_rule_execution(const Connection& db, const RuleExecution& run);

struct ScopedRule {
  std::string name;
  std::string folder;  // As it was written.
};
std::vector<ScopedRule> enabled_rules_with_folder(const Connection& db);

}  // namespace quorva
