// How far a sort is, told to all windows while it is planned, backed up and applied.
#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "base/task.h"
#include "bridge/events.h"
#include "json/record.h"
#include "sort/plan/plan.h"

namespace quorva {

struct PlannedFile {
  std::string file;
  std::string target;
  bool operator==(const PlannedFile&) const = default;
  static const json::Record record;
};

// A plan is streamed or made in batches, and then it is done. The last two are the steps of applying it.
enum class SortStatus { kStarting, kStreaming, kBatched, kDone, kBackingUp, kApplying };
template <>
inline constexpr auto json::names_of<SortStatus> = json::names<SortStatus>({
    {SortStatus::kStarting, "starting"},
    {SortStatus::kStreaming, "streaming"},
    {SortStatus::kBatched, "batched"},
    {SortStatus::kDone, "done"},
    {SortStatus::kBackingUp, "backing_up"},
    {SortStatus::kApplying, "applying"},
});

// What does not belong to the step that is told is left out.
struct SortProgress {
  std::string task_id;
  SortStatus status = SortStatus::kStarting;
  uint64_t files_processed = 0;
  uint64_t total_files = 0;
  std::optional<std::string> current_file;
  std::optional<std::string> current_target;
  std::optional<std::vector<PlannedFile>> feed;  // The plan so far, or the part that changed: see PlanFeed.
  std::optional<uint64_t> feed_at;
  std::optional<uint64_t> feed_cut;
  std::optional<uint64_t> current_batch;  // From 1.
  std::optional<uint64_t> total_batches;
  std::optional<uint64_t> skipped;
  std::optional<uint64_t> resumed;   // So many files were planned by an earlier try.
  std::optional<std::string> phase;  // "backup"
  std::optional<uint64_t> bytes_processed;
  std::optional<uint64_t> total_bytes;
  static const json::Record record;
};
inline constexpr Event<SortProgress> kSortProgress{"sort-progress"};

// The plan's rows for the pages. Each event shows all of them, but to repeat thousands of rows for every word
// that a model writes would choke the pages. So in a long plan `feed` holds only the rows that changed since
// the last event: at `feedAt` they replace `feedCut` old ones. ui/bridge/sortFeed.ts joins them again.
//
// Its run's events come from one thread at a time.
class PlanFeed {
 public:
  size_t size() const { return rows_.size(); }
  void add(PlannedFile row);
  void insert(size_t at, std::span<const SortingPlan> rows);
  void cut(size_t size);  // Drops the rows behind the first `size`.
  // Shows this plan from now on; its first `known` rows stand here already.
  void follow(std::span<const SortingPlan> plan, size_t known = 0);

 private:
  friend void emit_sort_progress(const Run& run, SortProgress progress, PlanFeed& feed);

  std::vector<PlannedFile> rows_;
  size_t sent_ = 0;           // So many rows the pages have,
  size_t same_in_front_ = 0;  // and so many of them are still right, from the first on
  size_t same_behind_ = 0;    // and up to the last.
};

// Nothing is sent from a quiet run.
void emit_sort_progress(const Run& run, SortProgress progress,
                        std::chrono::milliseconds at_most_every = std::chrono::milliseconds{0});
void emit_moves_progress(const Run& run, size_t done, size_t total);
void emit_sort_progress(const Run& run, SortProgress progress, PlanFeed& feed);  // Fills the feed's fields.

}  // namespace quorva
