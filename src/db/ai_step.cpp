/*
 * Stores the AI step's state in four tables: settings, daily usage, queue and runs. The functions
 * work on the caller's connection, so the caller can join several of them in one transaction.
 * Counters are raised inside SQL, and contested changes are decided by the WHERE clause of a
 * single UPDATE, whose count of changed rows tells a caller whether it won. A queued file is
 * loaded, then marked as flushed, and its row stays to be counted until it is purged.
 */
#include "db/ai_step.h"

#include <chrono>

#include "base/local_date.h"
#include "json/words.h"

namespace quorva {

constexpr auto kTripReasons = json::words("failures", "leftover_rate");
const json::Record AiStepConfig::record{
    "AiStepConfig",
    json::field("spaceId", &AiStepConfig::space_id),
    json::field("enabled", &AiStepConfig::enabled),
    json::field("prompt", &AiStepConfig::prompt),
    json::field("allowedFolders", &AiStepConfig::allowed_folders),
    json::field("fallbackFolder", &AiStepConfig::fallback_folder),
    json::field("autoApply", &AiStepConfig::auto_apply),
    json::field("refineRuleFolders", &AiStepConfig::refine_rule_folders),
    json::field("ruleFoldersExclusive", &AiStepConfig::rule_folders_exclusive),
    json::field("dailyFileCap", &AiStepConfig::daily_file_cap),
    json::field("dailyTokenCap", &AiStepConfig::daily_token_cap),
    json::field("approvedBatches", &AiStepConfig::approved_batches),
    json::field("consecutiveFailures", &AiStepConfig::consecutive_failures),
    json::word_field<kTripReasons>("trippedReason", &AiStepConfig::tripped_reason),
    json::field("trippedAt", &AiStepConfig::tripped_at),
    json::field("updatedAt", &AiStepConfig::updated_at),
};

const json::Record AiStepUsage::record{
    "AiStepUsage",
    json::field("files", &AiStepUsage::files),
    json::field("tokens", &AiStepUsage::tokens),
    json::field("runs", &AiStepUsage::runs),
};

namespace {

// The order is shared: read_config takes these columns by index, 0 to 14, and write_ai_step_config
// binds ?1 to ?15 in the same order. A new column has to be added at the same position in all
// three.
const std::string kConfigColumns =
    "space_id, enabled, prompt, allowed_folders, fallback_folder, auto_apply, refine_rule_folders,"
    " rule_folders_exclusive, daily_file_cap, daily_token_cap, approved_batches, consecutive_failures,"
    " tripped_reason, tripped_at, updated_at";
// Read by position in read_run and bound in this order in insert_ai_step_run_row. The table's
// resolved_at is not among them, so no reader here returns it.
const std::string kRunColumns = "id, space_id, trigger, status, created_at, preview_json, result_json";

std::vector<std::string> read_folders(const std::string& list) {
  try {
    return json::from_json<std::vector<std::string>>(list);
  } catch (const json::ReadError&) {
    return {};  // The other settings still hold, and the next save mends it.
  }
}

AiStepConfig read_config(const Row& row) {
  return {.space_id = row.text(0),
          .enabled = row.flag(1),
          .prompt = row.text(2),
          .allowed_folders = read_folders(row.text(3)),
          .fallback_folder = row.text(4),
          .auto_apply = row.flag(5),
          .refine_rule_folders = row.flag(6),
          .rule_folders_exclusive = row.flag(7),
          .daily_file_cap = row.integer(8),
          .daily_token_cap = row.integer(9),
          .approved_batches = row.integer(10),
          .consecutive_failures = row.integer(11),
          .tripped_reason = row.maybe_text(12),
          .tripped_at = row.maybe_text(13),
          .updated_at = row.maybe_text(14)};
}

AiStepRunRow read_run(const Row& row) {
  return {row.text(0), row.text(1), row.text(2), row.text(3), row.text(4), row.text(5), row.maybe_text(6)};
}

}  // namespace

// Empty when the Space has never saved settings, which is not the same as a row with the step
// turned off.
std::optional<AiStepConfig> read_ai_step_config(const Connection& db, std::string_view space_id) {
  return db.first("SELECT " + kConfigColumns + " FROM ai_step_config WHERE space_id = ?1", read_config,
                  space_id);
}

// Replaces the whole row, counters and trip marks included. So config must carry the current
// values of whatever it isn't meant to change. Its own updated_at is ignored.
void write_ai_step_config(const Connection& db, const AiStepConfig& config) {
  db.run("INSERT OR REPLACE INTO ai_step_config (" + kConfigColumns +
             ") VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12, ?13, ?14, ?15)",
         config.space_id, config.enabled, config.prompt, json::to_json_string(config.allowed_folders),
         config.fallback_folder, config.auto_apply, config.refine_rule_folders, config.rule_folders_exclusive,
         config.daily_file_cap, config.daily_token_cap, config.approved_batches, config.consecutive_failures,
         config.tripped_reason, config.tripped_at, stored_now());
}

// Any success ends the row of failures: after 2 failures and a success, the next failure counts as
// 1. A Space without saved settings has no row, and nothing happens.
void record_ai_step_success(const Connection& db, std::string_view space_id) {
  db.run(
      "UPDATE ai_step_config SET consecutive_failures = 0, approved_batches = approved_batches + 1"
      " WHERE space_id = ?1",
      space_id);
}

int64_t record_ai_step_failure(const Connection& db, std::string_view space_id) {
  db.run("UPDATE ai_step_config SET consecutive_failures = consecutive_failures + 1 WHERE space_id = ?1",
         space_id);
  const std::optional<AiStepConfig> config = read_ai_step_config(db, space_id);
  // Zero means that the Space has no saved settings, since after the update above an existing row
  // has counted this failure.
  return config ? config->consecutive_failures : 0;
}

// The test for enabled = 1 is part of the update, so a second call changes no row, and the first
// reason and time stay.
bool trip_ai_step(const Connection& db, std::string_view space_id, std::string_view reason) {
  constexpr std::string_view kSql = R"sql(
    UPDATE ai_step_config SET enabled = 0, tripped_reason = ?2, tripped_at = ?3, updated_at = ?3
    WHERE space_id = ?1 AND enabled = 1)sql";
  return db.run(kSql, space_id, reason, stored_now()) > 0;
}

AiStepUsage read_ai_step_usage(const Connection& db, std::string_view space_id) {
  const auto read = [](const Row& row) {
    return AiStepUsage{row.integer(0), row.integer(1), row.integer(2)};
  };
  constexpr std::string_view kSql =
      "SELECT files, tokens, runs FROM ai_step_usage WHERE space_id = ?1 AND day = ?2";
  // The first run of a day has no row yet, so the usage starts again from zero without any reset
  // at midnight.
  return db.first(kSql, read, space_id, local_date_today()).value_or(AiStepUsage{});
}

// Each call counts as one run, so a run should be added once, with its totals. A day at 3 files,
// 900 tokens and 1 run, given 2 files and 500 tokens, comes to 5, 1400 and 2. The day is that of
// the call: a run that crosses midnight counts wholly for the day on which it is added.
void add_ai_step_usage(const Connection& db, std::string_view space_id, int64_t files, int64_t tokens) {
  db.run(R"sql(
    INSERT INTO ai_step_usage (space_id, day, files, tokens, runs) VALUES (?1, ?2, ?3, ?4, 1)
    ON CONFLICT (space_id, day) DO UPDATE SET files = files + ?3, tokens = tokens + ?4, runs = runs + 1)sql",
         space_id, local_date_today(), files, tokens);
}

// The time is taken now, not from file.queued_at, and new_name isn't stored. Where REPLACE meets
// an existing row it deletes it first, so flushed_at and rate_counted fall back to their defaults,
// and a file that was flushed before waits again.
void queue_leftover(const Connection& db, std::string_view space_id, const LeftoverEntry& file) {
  db.run(
      "INSERT OR REPLACE INTO ai_step_queue (space_id, path, rule_folder, queued_at) VALUES (?1, ?2, ?3, ?4)",
      space_id, file.path, file.rule_folder, unix_millis(wall_now()));
}

AiStepQueueStatus queue_status(const Connection& db, std::string_view space_id) {
  const auto read = [](const Row& row) {
    AiStepQueueStatus status{row.integer(0), std::nullopt};
    // MAX over no rows is NULL, so an empty queue has no newest time.
    if (const auto newest = row.maybe_integer(1))
      status.newest = WallTime(std::chrono::milliseconds(*newest));
    return status;
  };
  // A COUNT without GROUP BY gives a row even for an empty table, so there is a value to
  // dereference.
  return *db.first(
      "SELECT COUNT(*), MAX(queued_at) FROM ai_step_queue WHERE space_id = ?1 AND flushed_at IS NULL", read,
      space_id);
}

std::vector<LeftoverEntry> load_ai_step_batch(const Connection& db, std::string_view space_id, size_t limit) {
  // The path breaks ties between files queued in the same millisecond, so the order is fixed.
  // Loading marks nothing: until mark_queue_flushed runs, another load returns the same files.
  constexpr std::string_view kSql = R"sql(
    SELECT path, rule_folder, queued_at FROM ai_step_queue WHERE space_id = ?1 AND flushed_at IS NULL
    ORDER BY queued_at, path LIMIT ?2)sql";
  const auto read = [](const Row& row) {
    return LeftoverEntry{row.text(0), row.maybe_text(1), row.integer(2)};
  };
  return db.all(kSql, read, space_id, limit);
}

void mark_queue_flushed(const Connection& db, std::string_view space_id,
                        const std::vector<LeftoverEntry>& files) {
  // The time that was loaded serves as a version. If a file was loaded with queued_at 1000 and
  // queued again at 1500, its row no longer matches and goes on waiting. An entry without a time
  // matches whatever the row holds.
  constexpr std::string_view kSql = R"sql(
    UPDATE ai_step_queue SET flushed_at = ?3
    WHERE space_id = ?1 AND path = ?2 AND (?4 IS NULL OR queued_at = ?4))sql";
  // One transaction, so a failure midway doesn't leave half of the batch flushed.
  db.transaction([&] {
    for (const LeftoverEntry& file : files) db.run(kSql, space_id, file.path, unix_seconds(), file.queued_at);
  });
}

void purge_flushed_queue(const Connection& db, WallTime queued_before) {
  // Goes by when a file was queued, not when it was flushed. A file still waiting is kept, however
  // old. Purged rows also drop out of count_leftovers_since, so the limit should lie before any
  // period still being counted.
  db.run("DELETE FROM ai_step_queue WHERE flushed_at IS NOT NULL AND queued_at < ?1",
         unix_millis(queued_before));
}

int64_t count_leftovers_since(const Connection& db, std::string_view space_id, WallTime time) {
  // Flushed and waiting files both count, as the question is how many arrived. One queued exactly
  // at the given time does not.
  return *db.first(
      "SELECT COUNT(*) FROM ai_step_queue WHERE space_id = ?1 AND rate_counted = 1 AND queued_at > ?2",
      [](const Row& row) { return row.integer(0); }, space_id, unix_millis(time));
}

void restart_leftover_count(const Connection& db, std::string_view space_id) {
  // Only takes the present rows out of the count. They stay in the queue, and those that wait are
  // still loaded.
  db.run("UPDATE ai_step_queue SET rate_counted = 0 WHERE space_id = ?1", space_id);
}

// A run with an id that is already stored replaces that row whole, and its resolved_at, which
// isn't written here, falls back to the default.
void insert_ai_step_run_row(const Connection& db, const AiStepRunRow& run) {
  db.run("INSERT OR REPLACE INTO ai_step_runs (" + kRunColumns + ") VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7)",
         run.id, run.space_id, run.trigger, run.status, run.created_at, run.preview_json, run.result_json);
}

std::optional<AiStepRunRow> ai_step_run_row(const Connection& db, std::string_view id) {
  return db.first("SELECT " + kRunColumns + " FROM ai_step_runs WHERE id = ?1", read_run, id);
}

std::vector<AiStepRunRow> ai_step_run_rows(const Connection& db, std::string_view space_id,
                                           const std::optional<std::string>& status, size_t limit) {
  // Without a status the first test is true for each row, so runs of every status come back. The
  // order compares created_at as text, so it is that of time only while the stored format sorts
  // that way.
  return db.all("SELECT " + kRunColumns +
                    " FROM ai_step_runs WHERE space_id = ?1 AND (?2 IS NULL OR status = ?2)"
                    " ORDER BY created_at DESC LIMIT ?3",
                read_run, space_id, status, limit);
}

bool set_ai_step_run_row_status(const Connection& db, std::string_view id, std::string_view from,
                                std::string_view to, const std::optional<std::string>& result_json) {
  // Of two callers moving a run out of the same status, the second finds the status changed,
  // matches no row and gets false. A null result keeps the one already stored. The time in
  // resolved_at is set at each change, whatever the new status.
  constexpr std::string_view kSql = R"sql(
    UPDATE ai_step_runs SET status = ?3, resolved_at = ?4, result_json = COALESCE(?5, result_json)
    WHERE id = ?1 AND status = ?2)sql";
  return db.run(kSql, id, from, to, stored_now(), result_json) > 0;
}

// Covers the runs of all Spaces, leaves their results alone, and answers how many it changed.
int64_t set_status_of_all_ai_step_runs(const Connection& db, std::string_view from, std::string_view to) {
  return db.run("UPDATE ai_step_runs SET status = ?2, resolved_at = ?3 WHERE status = ?1", from, to,
                stored_now());
}

}  // namespace quorva
