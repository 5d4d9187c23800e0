// What the AI step of each Space remembers: its settings, what it has used on each day, the files that wait
// for it, and its runs. A run's preview and result are JSON text, which the room of the AI step reads. All of
// these throw DatabaseError.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/clock.h"
#include "db/engine/database.h"
#include "json/record.h"

namespace quorva {

// --- Settings ---

inline constexpr const char* kDefaultFallbackFolder = "Needs Review";

// As it is made, it is what a Space has that never saved any. Folders count from the Space's folder.
struct AiStepConfig {
  std::string space_id;
  bool enabled = false;
  std::string prompt = {};
  std::vector<std::string> allowed_folders = {};         // None: the model names folders itself.
  std::string fallback_folder = kDefaultFallbackFolder;  // For files that the model is not sure about.
  bool auto_apply = false;
  bool refine_rule_folders = false;    // The model may choose a subfolder for what a rule has filed.
  bool rule_folders_exclusive = true;  // No leftover goes into a folder that a rule fills.
  int64_t daily_file_cap = 500;
  int64_t daily_token_cap = 250'000;
  int64_t approved_batches = 0;
  int64_t consecutive_failures = 0;
  std::optional<std::string> tripped_reason = {};  // Why the step has turned itself off.
  std::optional<std::string> tripped_at = {};
  std::optional<std::string> updated_at = {};
  static const json::Record record;
};

std::optional<AiStepConfig> read_ai_step_config(const Connection& db, std::string_view space_id);
void write_ai_step_config(const Connection& db, const AiStepConfig& config);  // Sets `updated_at`.

void record_ai_step_success(const Connection& db, std::string_view space_id);
int64_t record_ai_step_failure(const Connection& db, std::string_view space_id);  // How many in a row.
// Turns the step off. False when it was not on, so of two callers only one has something to tell.
[[nodiscard]] bool trip_ai_step(const Connection& db, std::string_view space_id, std::string_view reason);

// --- Usage, by local days ---

struct AiStepUsage {
  int64_t files = 0;
  int64_t tokens = 0;
  int64_t runs = 0;
  static const json::Record record;
};

AiStepUsage read_ai_step_usage(const Connection& db, std::string_view space_id);  // Today's.
void add_ai_step_usage(const Connection& db, std::string_view space_id, int64_t files, int64_t tokens);

// --- The queue. A row waits until a run has taken it; then it is "flushed", and only counted. ---

struct LeftoverEntry {
  std::string path;
  std::optional<std::string> rule_folder = {};  // When a rule has filed it: where, below the Space's folder.
  std::optional<int64_t> queued_at = {};        // Of a loaded one.
  std::optional<std::string> new_name = {};     // That rules have yet to give it.
};

struct AiStepQueueStatus {
  int64_t waiting = 0;
  std::optional<WallTime> newest;
};

void queue_leftover(const Connection& db, std::string_view space_id, const LeftoverEntry& file);
AiStepQueueStatus queue_status(const Connection& db, std::string_view space_id);
// The waiting ones, oldest first.
std::vector<LeftoverEntry> load_ai_step_batch(const Connection& db, std::string_view space_id, size_t limit);
// One that has come again since it was loaded goes on waiting.
void mark_queue_flushed(const Connection& db, std::string_view space_id,
                        const std::vector<LeftoverEntry>& files);
void purge_flushed_queue(const Connection& db, WallTime queued_before);  // Of all Spaces.

int64_t count_leftovers_since(const Connection& db, std::string_view space_id, WallTime time);
void restart_leftover_count(const Connection& db, std::string_view space_id);

// --- Runs ---

struct AiStepRunRow {
  std::string id;
  std::string space_id;
  std::string trigger;
  std::string status;
  std::string created_at;
  std::string preview_json;
  std::optional<std::string> result_json = {};
};

void insert_ai_step_run_row(const Connection& db, const AiStepRunRow& run);
std::optional<AiStepRunRow> ai_step_run_row(const Connection& db, std::string_view id);
// Newest first.
std::vector<AiStepRunRow> ai_step_run_rows(const Connection& db, std::string_view space_id,
                                           const std::optional<std::string>& status, size_t limit);

// Compare and set: of two who want to take a run out of one status, exactly one is answered true.
[[nodiscard]] bool set_ai_step_run_row_status(const Connection& db, std::string_view id,
                                              std::string_view from, std::string_view to,
                                              const std::optional<std::string>& result_json);
int64_t set_status_of_all_ai_step_runs(const Connection& db, std::string_view from, std::string_view to);

}  // namespace quorva
