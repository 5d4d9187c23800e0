/*
 * Reports how far a sort is, and sends the planned rows along without repeating a long list each
 * time. PlanFeed remembers how many rows were sent and how many of these are unchanged;
 * emit_sort_progress sends what differs and then marks all as sent.
 */
#include "sort/progress.h"

#include <algorithm>
#include <utility>

namespace quorva {
namespace {

// Up to this many rows the whole list is sent each time.
constexpr size_t kMostRowsRepeated = 200;

}  // namespace

const json::Record PlannedFile::record{
    "PlannedFile",
    json::field("file", &PlannedFile::file),
    json::field("target", &PlannedFile::target),
};

const json::Record SortProgress::record{
    "SortProgress",
    json::field("filesProcessed", &SortProgress::files_processed),
    json::field("totalFiles", &SortProgress::total_files),
    json::field("status", &SortProgress::status),
    json::field("currentFile", &SortProgress::current_file).omit_empty(),
    json::field("currentTarget", &SortProgress::current_target).omit_empty(),
    json::field("feed", &SortProgress::feed).omit_empty(),
    json::field("feedAt", &SortProgress::feed_at).omit_empty(),
    json::field("feedCut", &SortProgress::feed_cut).omit_empty(),
    json::field("currentBatch", &SortProgress::current_batch).omit_empty(),
    json::field("totalBatches", &SortProgress::total_batches).omit_empty(),
    json::field("skipped", &SortProgress::skipped).omit_empty(),
    json::field("phase", &SortProgress::phase).omit_empty(),
    json::field("bytesProcessed", &SortProgress::bytes_processed).omit_empty(),
    json::field("totalBytes", &SortProgress::total_bytes).omit_empty(),
    json::field("taskId", &SortProgress::task_id).defaulted().omit_empty(),
};

// Rows from `size` on may be replaced, so they no longer count as unchanged even if the list grows
// again.
void PlanFeed::cut(size_t size) {
  if (size < rows_.size()) rows_.resize(size);
  unchanged_ = std::min(unchanged_, size);
}

// The first `known` rows are taken to be the same as before and aren't compared. The plan must not
// be shorter than what remains after the cut, or subspan is out of range.
void PlanFeed::follow(std::span<const SortingPlan> plan, size_t known) {
  cut(known);
  for (const SortingPlan& row : plan.subspan(rows_.size())) add({row.file, row.target_folder});
}

void emit_sort_progress(const Run& run, SortProgress progress) {
  progress.task_id = run.task_id();
  report(run, kSortProgress, std::move(progress));
}

void emit_moves_begin(const Run& run, size_t count) {
  SortProgress progress;
  progress.status = "applying";
  progress.total_files = count;
  emit_sort_progress(run, std::move(progress));
}

void emit_sort_progress(const Run& run, SortProgress progress, PlanFeed& feed) {
  // The final report repeats everything, however long the list.
  const bool is_whole = feed.rows_.size() <= kMostRowsRepeated || progress.status == "done";
  const size_t first = is_whole ? 0 : feed.unchanged_;
  progress.feed.emplace(feed.rows_.begin() + first, feed.rows_.end());
  if (!is_whole) {
    progress.feed_at = first;
    // With 300 rows sent, 290 unchanged and now 305, the listener gets `feed_at` 290, `feed_cut`
    // 10 and 15 rows: it drops its last 10 and appends these.
    progress.feed_cut = feed.sent_ - first;
  }
  feed.sent_ = feed.unchanged_ = feed.rows_.size();
  emit_sort_progress(run, std::move(progress));
}

}  // namespace quorva
