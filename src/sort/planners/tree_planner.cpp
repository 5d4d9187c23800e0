/*
 * Sorts files in two steps: first it gets a folder tree, then it has chunks of files assigned to
 * that tree by several questions at once. plan_taxonomy_then_assign() takes the tree from the sort
 * if it holds one, and otherwise lets design_tree() ask a model. A TreePlanner then runs assign()
 * for the chunks, and keep() stores each result under the mutex and shows the progress. Chunks may
 * finish in any order, so results are stored by number, and take_plan() joins them in the order of
 * the files. Outcomes of the second step carry the part that was done.
 */
#include "sort/planners/tree_planner.h"

#include <fmt/format.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <exception>
#include <mutex>
#include <optional>
#include <span>
#include <utility>

#include "analytics/track.h"
#include "base/clock.h"
#include "base/log.h"
#include "base/thread.h"
#include "sort/plan/folder_templates.h"
#include "sort/plan/input_files.h"
#include "sort/plan/progress.h"
#include "sort/plan/requirements.h"
#include "sort/plan/taxonomy.h"
#include "sort/planners/chunk_assignment.h"
#include "sort/planners/taxonomy_design.h"

namespace quorva {
namespace {

using Facts = json::Value::Object;
using Folders = std::vector<std::string>;

constexpr size_t kQuestionsAtOnce = 8;

// No tree came of it.
class NoTree : public Error {
 public:
  // Stays within this step: plan_taxonomy_then_assign() turns it into PlannerUnavailable, with
  // this text as the reason.
  explicit NoTree(const std::string& text) : Error(Sentence(text)) {}
};

Facts facts_of(const TaxonomyDesign& design) {
  return {{"total_files", design.corpus.file_count},
          {"load", design.corpus.weighted_count},
          {"media_files", design.corpus.media_count},
          {"fanout", design.years}};
}

Facts facts_of(const Folders& taxonomy) {
  return {{"templated", std::ranges::any_of(taxonomy, path_has_template_segment)},
          {"named", std::ranges::any_of(taxonomy, path_has_brace_segment)}};
}

// Only a rejected reply becomes NoTree here, after it is logged and tracked. The tracked "folders"
// value is null when the rejection holds no number.
Folders read_tree(const std::string& reply, const TaxonomyDesign& design, const Run& run) {
  try {
    return parse_taxonomy_folders(reply, design.files_to_hold, design.years,
                                  FoldersThere(design.existing_folders));
  } catch (const TaxonomyRejection& rejection) {
    log_warn("planned sort: taxonomy rejected ({}) for {} files", rejection.what(), design.corpus.file_count);
    Facts facts = facts_of(design);
    facts["reason"] = rejection.what();
    facts["folders"] = rejection.folders ? json::Value(*rejection.folders) : json::Value();
    analytics_track(run, "sort_taxonomy_rejected", std::move(facts));
    throw NoTree(fmt::format("taxonomy rejected: {}", rejection.what()));
  }
}

Folders design_tree(const SortToPlan& sort, LLMService& models, const Run& run) {
  // An archive that has grown is its own tree, and too large to be written anew.
  if (sort.existing_folders.size() > kMostSubfolders) throw NoTree("there are folders enough");
  const TaxonomyDesign design(sort);
  if (!design.existing_folders.empty()) {
    log_info("planned sort: {} existing folder(s) under the sort root offered to the planner for reuse",
             design.existing_folders.size());
  }
  // An overlong listing ends here, before a question is sent.
  if (design.is_too_long())
    throw NoTree(fmt::format("taxonomy listing too large ({} est. tokens)", design.estimated_tokens()));

  const SteadyTime begin = steady_now();
  LLMResponse answer;
  try {
    answer = design.ask(models, run);
  } catch (const LLMError& error) {
    // A failed call means that there is no tree, not that the sort has failed, so it ends as
    // PlannerUnavailable, too.
    throw NoTree(fmt::format("taxonomy call failed: {}", loggable_text(error)));
  }
  const Folders taxonomy =
      restrict_to_required_roots(sort_requirements(sort.prompt), read_tree(answer.content, design, run));

  const auto took = std::chrono::duration_cast<std::chrono::milliseconds>(steady_now() - begin).count();
  log_info("planned sort: taxonomy of {} folders in {}ms", taxonomy.size(), took);
  Facts facts = facts_of(design);
  // The keys of both groups differ, so the merge loses none.
  facts.merge(facts_of(taxonomy));
  facts["folders"] = taxonomy.size();
  facts["duration_ms"] = took;
  analytics_track(run, "sort_taxonomy_planned", std::move(facts));
  return taxonomy;
}

// What models are told of the tree.
FolderConstraint constraint_for_chunks(const SortToPlan& sort, const Folders& taxonomy) {
  // Folders that came with the sort keep their own fallback and settings, while a designed tree
  // gets them here. Both are cut down to the roots that the request fixes, though a designed tree
  // has been through that already.
  const SortRequirements required = sort_requirements(sort.prompt);
  FolderConstraint tree = sort.folders.value_or(FolderConstraint());
  tree.folders = restrict_to_required_roots(required, taxonomy);
  if (!sort.folders) {
    tree.fallback = catch_all_folder_of(taxonomy);
    tree.explicit_list = false;
    tree.there = FoldersThere(sort.existing_folders);
  }
  // Comes last, since a review root in the request beats the other fallbacks.
  if (required.review_root) tree.fallback = *required.review_root;
  return tree;
}

// Puts the files into the tree, a chunk of them with each question.
class TreePlanner {
 public:
  // `chunk_size` must not be 0, because the number of chunks is found by dividing by it, rounded
  // up: 101 files by 25 make 5 chunks, the last with one file. The sort, the tree, the models and
  // the run are held by reference and must outlive the planner.
  TreePlanner(const SortToPlan& sort, const FolderConstraint& tree, size_t chunk_size, LLMService& models,
              const Run& run)
      : sort_(sort),
        tree_(tree),
        chunk_size_(chunk_size),
        models_(models),
        run_(run),
        chunks_((sort.files.size() + chunk_size - 1) / chunk_size) {}

  // False when it was stopped. Throws what the first chunk threw that failed.
  bool assign_all();
  PreviewRunState take_plan();  // Up to the first chunk that isn't done.

 private:
  // The last chunk can be shorter, hence the minimum. `chunk` must be less than the number of
  // chunks, or the subtraction could wrap around.
  std::span<const InputFile> files_of(size_t chunk) const {
    const size_t begin = chunk * chunk_size_;
    return std::span(sort_.files).subspan(begin, std::min(chunk_size_, sort_.files.size() - begin));
  }
  void assign(size_t chunk);
  void keep(size_t chunk, PreviewRunState plan);
  void show_rows();

  const SortToPlan& sort_;
  const FolderConstraint& tree_;
  const size_t chunk_size_;
  LLMService& models_;
  const Run& run_;
  // Has to stay below `run_`, from which it is made. Progress goes out through `run_` and not
  // through this.
  const Run questions_ = run_.child();  // Stopped as soon as one fails.
  std::atomic<size_t> in_vain_ = 0;

  std::mutex mutex_;  // For all below.
  // One place for each chunk, empty until keep() fills it.
  std::vector<std::optional<PreviewRunState>> chunks_;
  size_t finished_ = 0;
  uint64_t skipped_ = 0;
  PlanFeed feed_;
  std::exception_ptr failure_;
};

bool TreePlanner::assign_all() {
  // No worker runs yet, so this needs no lock. The reads after share_work() take none either and
  // count on all work being over when it returns.
  show_rows();
  share_work(
      "tree-planner", chunks_.size(), [this](size_t chunk) { assign(chunk); }, kQuestionsAtOnce);
  if (failure_) std::rethrow_exception(failure_);
  return finished_ == chunks_.size();
}

void TreePlanner::assign(size_t chunk) {
  // Chunks that haven't begun are passed over after a stop, which leaves them empty and
  // `finished_` below the total.
  if (questions_.stopped()) return;
  try {
    const PromptBatch batch{
        .files = files_of(chunk), .folders = &tree_, .number = chunk + 1, .total = chunks_.size()};
    keep(chunk, assign_chunk(sort_, batch, in_vain_, models_, questions_));
  } catch (const Stopped&) {  // By the person, or since another chunk has failed: assign_all() tells.
  } catch (...) {
    const std::lock_guard lock(mutex_);
    // Only the first failure is kept. Questions that the stop then ends with Stopped land in the
    // branch above, so they can't take the place of the cause.
    if (!failure_) failure_ = std::current_exception();
    questions_.stop("another question failed");
  }
}

void TreePlanner::keep(size_t chunk, PreviewRunState plan) {
  const std::lock_guard lock(mutex_);
  // The rows of finished chunks before this one give the place in the feed. If chunk 2 comes
  // first, its rows go in at 0. Chunk 0 with 25 rows then goes in at 0 as well, and chunk 1 at 25.
  size_t rows_before = 0;
  for (size_t i = 0; i < chunk; ++i) rows_before += chunks_[i] ? chunks_[i]->rows.size() : 0;
  feed_.insert(rows_before, plan.rows);
  skipped_ += plan.skipped;
  chunks_[chunk] = std::move(plan);
  ++finished_;
  // Called with the lock held, as show_rows() reads the guarded fields and takes no lock itself.
  show_rows();
}

void TreePlanner::show_rows() {
  SortProgress progress;
  progress.status = SortStatus::kBatched;
  progress.files_processed = feed_.size();
  progress.total_files = sort_.files.size();
  progress.current_file = "";
  // Counts from 1 and stops at the total: with 3 of 5 chunks done it is 4, with all done it is 5.
  progress.current_batch = std::min(finished_ + 1, chunks_.size());
  progress.total_batches = chunks_.size();
  progress.skipped = skipped_;
  emit_sort_progress(run_, std::move(progress), feed_);
}

// A gap ends the plan even when later chunks are done: with 0, 1 and 3 finished, only 0 and 1 are
// taken, so `files_done` counts from the front of the sort without a hole. The rows are moved out,
// so this is for one call, after the work has ended.
PreviewRunState TreePlanner::take_plan() {
  PreviewRunState plan;
  for (std::optional<PreviewRunState>& chunk : chunks_) {
    if (!chunk) break;
    plan.files_done += files_of(plan.batches_done++).size();
    plan.skipped += chunk->skipped;
    std::ranges::move(chunk->rows, std::back_inserter(plan.rows));
    std::ranges::move(chunk->left_in_place, std::back_inserter(plan.left_in_place));
    plan.unclear.merge(chunk->unclear);
  }
  return plan;
}

}  // namespace

PlannedSortOutcome plan_taxonomy_then_assign(const SortToPlan& sort, size_t chunk_size, LLMService& models,
                                             const Run& run) {
  FolderConstraint tree;
  try {
    tree = constraint_for_chunks(sort, sort.folders ? sort.folders->folders : design_tree(sort, models, run));
  } catch (const NoTree& failure) {
    return PlannerUnavailable{failure.what()};
  } catch (const Stopped&) {
    return PlannerCancelled{};
  }

  TreePlanner planner(sort, tree, chunk_size, models, run);
  try {
    // A stop and an error both hand back the finished front part, so that work isn't lost.
    if (!planner.assign_all()) return PlannerCancelled{planner.take_plan()};
  } catch (const Error& error) {
    return PlannerFailed{error.sentence(), planner.take_plan()};
  }
  // The last value tells whether the tree was designed here or came with the sort.
  return PlannedSort{planner.take_plan(), tree.folders, !sort.folders};
}

}  // namespace quorva
