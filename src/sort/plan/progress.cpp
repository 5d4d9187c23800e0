/*
 * Sends the state of a sort to the windows and keeps the plan's rows for them. Changes to a
 * PlanFeed lower two counts: how many of the rows last sent are still the same in front and
 * behind. The emit_sort_progress that takes a feed turns these into the stretch that changed and
 * then sets the counts anew. All emitters end in the plain one, which adds the task id of the run.
 */
#include "sort/plan/progress.h"

#include <algorithm>
#include <utility>

#include "json/words.h"

namespace quorva {
namespace {

constexpr size_t kMostRowsRepeated = 200;

}  // namespace

const json::Record PlannedFile::record{
    "PlannedFile",
    json::field("file", &PlannedFile::file),
    json::field("target", &PlannedFile::target),
};

constexpr auto kSortPhases = json::words("backup");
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
    json::field("resumed", &SortProgress::resumed).omit_empty(),
    json::word_field<kSortPhases>("phase", &SortProgress::phase).omit_empty(),
    json::field("bytesProcessed", &SortProgress::bytes_processed).omit_empty(),
    json::field("totalBytes", &SortProgress::total_bytes).omit_empty(),
    json::field("taskId", &SortProgress::task_id).defaulted().omit_empty(),
};

void PlanFeed::add(PlannedFile row) {
  rows_.push_back(std::move(row));
  same_behind_ = 0;
}

void PlanFeed::insert(size_t at, std::span<const SortingPlan> rows) {
  // Both counts are taken before the rows grow, and `at` may not lie beyond the last row. With
  // 1000 rows sent, 3 new ones at 400 leave 400 in front and 600 behind, so the next event has
  // feedAt 400, feedCut 0 and 3 rows.
  same_in_front_ = std::min(same_in_front_, at);
  same_behind_ = std::min(same_behind_, rows_.size() - at);
  std::vector<PlannedFile> added;
  for (const SortingPlan& row : rows) added.push_back({row.file, row.target_folder});
  rows_.insert(rows_.begin() + at, std::move_iterator(added.begin()), std::move_iterator(added.end()));
}

void PlanFeed::cut(size_t size) {
  if (size >= rows_.size()) return;
  rows_.resize(size);
  // Cutting 1000 sent rows to 950 gives feedAt 950, feedCut 50 and no new rows.
  same_in_front_ = std::min(same_in_front_, size);
  same_behind_ = 0;
}

void PlanFeed::follow(std::span<const SortingPlan> plan, size_t known) {
  // With 5 rows, a `known` of 3 and a plan of 7, two rows go and the plan's last 4 are added. A
  // `known` beyond the rows drops none, so the plan must be at least as long as what stands here.
  cut(known);
  insert(rows_.size(), plan.subspan(rows_.size()));
}

void emit_sort_progress(const Run& run, SortProgress progress, std::chrono::milliseconds at_most_every) {
  progress.task_id = run.task_id();
  report(run, kSortProgress, std::move(progress), at_most_every);
}

void emit_moves_progress(const Run& run, size_t done, size_t total) {
  SortProgress progress;
  progress.status = SortStatus::kApplying;
  progress.files_processed = done;
  progress.total_files = total;
  // The event for 0 files passes no interval, later ones pass 100 ms.
  emit_sort_progress(run, std::move(progress), std::chrono::milliseconds{done == 0 ? 0 : 100});
}

void emit_sort_progress(const Run& run, SortProgress progress, PlanFeed& feed) {
  const bool is_whole = feed.rows_.size() <= kMostRowsRepeated || progress.status == SortStatus::kDone;
  const size_t first = is_whole ? 0 : feed.same_in_front_;
  // If nothing changed in 1000 rows, both counts are 1000. The front goes first, so the rest
  // becomes 0 and no row is counted twice.
  const size_t rest =
      is_whole ? 0 : std::min(feed.same_behind_, std::min(feed.sent_, feed.rows_.size()) - first);
  progress.feed.emplace(feed.rows_.begin() + first, feed.rows_.end() - rest);
  if (!is_whole) {
    progress.feed_at = first;
    progress.feed_cut = feed.sent_ - first - rest;
  }
  // From here on the pages are taken to have these rows, so the event goes out with an interval of
  // 0.
  feed.sent_ = feed.same_in_front_ = feed.same_behind_ = feed.rows_.size();
  emit_sort_progress(run, std::move(progress));
}

}  // namespace quorva
