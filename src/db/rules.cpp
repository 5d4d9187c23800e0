/*
 * Keeps the rules, their tombstones and the log of their runs in the database. The reads of whole
 * rows share one column list and one reader that goes by position, and the writes of whole rows
 * share one numbering of parameters, so these must change together. Edits steer the sync through
 * `sync_status`: an edit whose time equals the stored `updated_at` marks the row 'never', and any
 * other marks it 'pending'. That makes rule_edit_time part of each edit, since it gives back the
 * stored time unchanged for somebody else's rule.
 */
#include "db/rules.h"

#include <tuple>

#include "base/bytes.h"
#include "base/clock.h"

namespace quorva {
namespace {

// read_rule takes these columns by their place, 0 to 17, so a new one goes at the end or shifts
// every number there.
const std::string kSelectRules =
    "SELECT id, name, description, enabled, priority, stop_on_match, scope_folder_path, scope_glob_pattern,"
    " trigger_type, conditions, actions, else_rule_id, is_public, is_template, schema_version, created_at,"
    " updated_at, last_executed_at FROM rules";

// Throws instead of cutting the number off: 2147483648 would otherwise become a negative priority
// and move the rule to the front.
int32_t small_integer(const Row& row, int column) {
  const int64_t value = row.integer(column);
  if (!std::in_range<int32_t>(value)) throw UnreadableValue(0, "A number of the rule is out of range");
  return static_cast<int32_t>(value);
}

RuleRow read_rule(const Row& row) {
  return {.id = row.maybe_text(0).value_or(""),
          .name = row.text(1),
          .description = row.maybe_text(2),
          .enabled = row.flag(3),
          .priority = small_integer(row, 4),
          .stop_on_match = row.flag(5),
          .scope_folder_path = row.maybe_text(6),
          .scope_glob_pattern = row.maybe_text(7),
          .trigger_type = row.text(8),
          .conditions = row.text(9),
          .actions = row.text(10),
          .else_rule_id = row.maybe_text(11),
          .is_public = row.flag(12),
          .is_template = row.flag(13),
          .schema_version = small_integer(row, 14),
          .created_at = row.maybe_text(15),
          .updated_at = row.maybe_text(16),
          .last_executed_at = row.maybe_text(17)};
}

// Runs a statement that takes all that a person can edit, in the order of the table, and then `more`.
template <class... More>
int64_t write_rule(const Connection& db, std::string_view sql, const RuleRow& rule, const More&... more) {
  // These are ?1 to ?16, and `more` begins at ?17. `created_at` and `last_executed_at` are not
  // passed on, so what a caller sets there is not written.
  return db.run(sql, rule.id, rule.name, rule.description, rule.enabled, rule.priority, rule.stop_on_match,
                rule.scope_folder_path, rule.scope_glob_pattern, rule.trigger_type, rule.conditions,
                rule.actions, rule.else_rule_id, rule.is_public, rule.is_template, rule.schema_version,
                rule.updated_at, more...);
}

}  // namespace

std::vector<RuleRow> rule_rows(const Connection& db) {
  // The lowest priority comes first. Creation time and then id settle ties, so that rules of equal
  // priority keep the same order on each read.
  return db.all(kSelectRules + " ORDER BY priority, created_at, id", read_rule);
}

std::optional<RuleRow> rule_row(const Connection& db, std::string_view id) {
  return db.first(kSelectRules + " WHERE id = ?1", read_rule, id);
}

std::vector<RuleRow> unsynced_rule_rows(const Connection& db, std::string_view account) {
  // Rows marked 'never' stay out. The account must match exactly, so a rule that belongs to nobody
  // isn't among those of a signed-in account.
  return db.all_readable(kSelectRules + " WHERE sync_status IN ('pending', 'local') AND account = ?",
                         read_rule, account);
}

std::string rule_edit_time(const Connection& db, std::string_view id, std::string_view account) {
  const std::string now = stored_now();
  // The second column tells whether the rule is this account's or nobody's; both count as its own.
  const auto replaced = db.first(
      "SELECT updated_at, account IN ('', ?2) FROM rules WHERE id = ?1",
      [](const Row& row) { return std::pair(row.text(0), row.flag(1)); }, id, account);
  if (!replaced) return now;
  const auto& [time, is_own] = *replaced;
  // The unchanged time is the signal for the updates below: they find it equal to the stored one
  // and write 'never'.
  if (!is_own) return time;
  const auto version = parse_time(time);
  // A stored time that can't be parsed compares as earlier, so now is taken. One equal to now is
  // also moved on, or the edit would look like somebody else's. With 12:00:05 stored and a clock
  // at 12:00:00, the result is one microsecond after 12:00:05.
  return version < parse_time(now) ? now : time_text(*version + std::chrono::microseconds(1));
}

void insert_rule_row(const Connection& db, const RuleRow& rule, std::string_view account) {
  // `created_at` and `updated_at` both get ?16, the rule's `updated_at`. A rule for one run starts
  // as 'never', so unsynced_rule_rows doesn't return it.
  write_rule(db, R"sql(
    INSERT INTO rules (id, name, description, enabled, priority, stop_on_match, scope_folder_path,
                       scope_glob_pattern, trigger_type, conditions, actions, else_rule_id, is_public,
                       is_template, schema_version, created_at, updated_at, sync_status, account)
    VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12, ?13, ?14, ?15, ?16, ?16,
            iif(?9 = 'once', 'never', 'pending'), ?17))sql",
             rule, account);
}

bool update_rule_row(const Connection& db, const RuleRow& rule) {
  // The expressions of an UPDATE see the row as it was, so `updated_at = ?16` compares the old
  // time with the new one, although the same statement replaces it. The owner isn't among the
  // columns set.
  constexpr std::string_view kSql = R"sql(
    UPDATE rules SET name = ?2, description = ?3, enabled = ?4, priority = ?5, stop_on_match = ?6,
                     scope_folder_path = ?7, scope_glob_pattern = ?8, trigger_type = ?9, conditions = ?10,
                     actions = ?11, else_rule_id = ?12, is_public = ?13, is_template = ?14,
                     schema_version = ?15, updated_at = ?16,
                     sync_status = iif(?9 = 'once' OR updated_at = ?16, 'never', 'pending')
    WHERE id = ?1)sql";
  return write_rule(db, kSql, rule) > 0;
}

bool set_rule_row_enabled(const Connection& db, std::string_view id, bool enabled, std::string_view account) {
  return db.run(
             "UPDATE rules SET enabled = ?1, updated_at = ?2,"
             " sync_status = iif(updated_at = ?2, 'never', 'pending') WHERE id = ?3",
             enabled, rule_edit_time(db, id, account), id) > 0;
}

bool delete_rule_row(const Connection& db, std::string_view id, std::string_view account) {
  // The tombstone has to come first, because its SELECT copies id and owner from the row that is
  // deleted next. For another's rule the SELECT finds nothing: no tombstone is written, but the
  // rule is still deleted here.
  return db.transaction([&] {
    try {
      db.run(
          "INSERT OR REPLACE INTO rule_deletions (rule_id, deleted_at, account)"
          " SELECT id, ?2, account FROM rules WHERE id = ?1 AND account IN ('', ?3)",
          id, stored_now(), account);
    } catch (const DatabaseError& error) {
      // Thrown before the DELETE is reached, so a rule whose tombstone fails is not deleted.
      throw Error(kRuleDeletionNotKept, {{"cause", error.sentence()}});
    }
    return db.run("DELETE FROM rules WHERE id = ?1", id) > 0;
  });
}

void delete_rules_of_one_run(const Connection& db) {
  // The list is complete before the first deletion, so no row is removed from under a running
  // SELECT. Passing each rule's own account as the one who deletes makes the owner check in
  // delete_rule_row hold.
  const auto rules = db.all("SELECT id, account FROM rules WHERE trigger_type = 'once'",
                            [](const Row& row) { return std::pair(row.text(0), row.text(1)); });
  for (const auto& [id, owner] : rules) std::ignore = delete_rule_row(db, id, owner);
}

void forget_rule_deletion(const Connection& db, std::string_view id) {
  db.run("DELETE FROM rule_deletions WHERE rule_id = ?1", id);
  db.run("DELETE FROM taken_rule_deletions WHERE rule_id = ?1", id);
}

void record_rule_execution(const Connection& db, const RuleExecution& run) {
  const std::string now = stored_now();
  // The log entry and the rule's `last_executed_at` are written together and share one time.
  // `started_at` and `completed_at` both hold that moment of recording; how long the run took is
  // in `duration_ms` alone.
  db.transaction([&] {
    db.run(R"sql(
      INSERT INTO rule_execution_logs (id, rule_id, started_at, completed_at, status, files_evaluated,
                                       files_matched, files_processed, files_failed, duration_ms)
      VALUES (?1, ?2, ?3, ?3, ?4, ?5, ?6, ?7, ?8, ?9))sql",
           random_uuid(), run.rule_id, now, run.status, run.files_evaluated, run.files_matched,
           run.files_processed, run.files_failed, run.duration_ms);
    db.run("UPDATE rules SET last_executed_at = ?1 WHERE id = ?2", now, run.rule_id);
  });
}

std::vector<ScopedRule> enabled_rules_with_folder(const Connection& db) {
  // A folder that is null or only spaces counts as none. The trimming serves the test alone: the
  // text returned keeps its spaces.
  return db.all_readable(
      "SELECT name, scope_folder_path FROM rules"
      " WHERE enabled = 1 AND trim(coalesce(scope_folder_path, '')) <> ''",
      [](const Row& row) {
        return ScopedRule{row.text(0), row.text(1)};
      });
}

}  // namespace quorva
