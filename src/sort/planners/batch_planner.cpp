#include "sort/planners/batch_planner.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>
#include <set>
#include <span>
#include <string>
#include <unordered_set>
#include <utility>
#include <vector>

#include "base/log.h"
#include "base/meaning.h"
#include "base/text.h"
#include "files/paths/file_names.h"
#include "llm/protocol/no_model.h"
#include "sort/plan/folder_paths.h"
#include "sort/plan/input_files.h"
#include "sort/plan/progress.h"
#include "sort/plan/reasons.h"
#include "sort/planners/asked_form.h"
#include "sort/planners/meant_places.h"
#include "sort/planners/plan_prompts.h"
#include "sort/planners/plan_stream.h"
#include "sort/planners/prompt_entries.h"

namespace quorva {
namespace {

constexpr size_t kLargestBatch = 50;
constexpr size_t kMostTokens = 12'000;  // Of the files in a question.
constexpr uint64_t kBatchesBetweenSaves = 5;
constexpr ptrdiff_t kFilesForNewFolder = 3;
constexpr size_t kFewestFoldersToTell = 25;

// A model server of this computer takes room for the whole answer before it begins.
uint32_t longest_answer(LLMStrategy strategy, size_t files, bool rename) {
  const bool is_far_away = strategy == LLMStrategy::kByok || is_cloud_model(strategy);
  if (is_far_away || strategy == LLMStrategy::kLmStudio) return kLongestPlan;
  return longest_plan(files, rename);
}

struct Batch {
  std::vector<InputFile> files;
  size_t end = 0;  // Its place among the files of the sort, behind the last one.
  uint64_t number = 1;
  uint64_t total = 1;
  LLMStrategy strategy = LLMStrategy::kCloud;
  bool is_cut = false;  // The reply was stopped because it repeated itself.
  bool is_watched = false;

  bool needs_care() const { return is_watched || !is_cloud_model(strategy); }
};

class BatchPlanner {
 public:
  BatchPlanner(const SortToPlan& sort, size_t batch_size, PreviewRunState& state, LLMService& models,
               const Run& run)
      : sort_(sort),
        batch_size_(batch_size),
        state_(state),
        models_(models),
        run_(run),
        listed_(sort.folders.value_or(FolderConstraint())),
        existing_(sort.existing_folders.begin(), sort.existing_folders.end()),
        places_(sort),
        asked_form_(sort,
                    [&](const LLMRequest& request) { return models.llm_generate(request, run).content; }) {
    for (const SortingPlan& row : state.rows) {
      folders_.insert(row.target_folder);
      if (row.source_path) settled_.insert(*row.source_path);
    }
    folders_.erase("");
    for (const LeftInPlaceItem& item : state.left_in_place) {
      if (item.source_path) settled_.insert(*item.source_path);
    }
  }

  // A model that has only refused is quoted: that tells more than an empty plan.
  void refuse_if_in_vain() const {
    const bool is_empty = state_.rows.empty() && state_.left_in_place.empty();
    if (in_vain_ > 0 && is_empty && !trim(last_reply_).empty()) throw no_plan_error(last_reply_);
  }

  // About all files, in place of the first reply. One that is no plan costs nothing.
  void take_watched(const std::string& answer) {
    Batch batch = next_batch(sort_.files.size());
    batch.is_watched = true;
    try {
      take(answer, batch);
      show_rows(batch);
    } catch (const UnusableReply& error) {
      log_warn("Sort: the plan that was watched can't be used ({})", error.what());
    }
  }

  // False when no usable answer came.
  bool plan_batch() {
    Batch batch = next_batch(batch_size_);
    if (batch.files.empty()) {  // They were asked about before, beside one that the model had forgotten.
      state_.files_done = batch.end;
      return false;
    }
    last_reply_.clear();
    try {
      last_reply_ = ask(batch);
      take(last_reply_, batch);
      in_vain_ = 0;
      return true;
    } catch (const UnusableReply& error) {
      try_smaller(batch, error.what());
      return false;
    }
  }

 private:
  Batch next_batch(size_t size) const;
  std::string ask(Batch& batch);
  [[noreturn]] void refuse_so_many(const Batch& batch, const LLMError& error);
  std::string ask_with_stream(const LLMRequest& request, Batch& batch);
  SortProgress progress_of(const Batch& batch) const;
  void show_rows(const Batch& batch);

  void take(const std::string& reply, const Batch& batch);
  void take_rows(PlanReply& plan, const Batch& batch);
  std::string place_of(const std::string& folder, std::span<const SortingPlan> batch) const;
  std::set<std::string, std::less<>> known_folders() const;
  void finish(const Batch& batch);
  void try_smaller(const Batch& batch, const char* reason);
  void give_up(const char* reason);

  bool is_settled(const InputFile& file) const { return settled_.contains(std::string(file.path())); }

  const SortToPlan& sort_;
  size_t batch_size_;
  size_t most_folders_ = kMostFoldersToTell;
  size_t folders_told_ = 0;  // In the last question.
  PreviewRunState& state_;
  LLMService& models_;
  const Run& run_;

  PlanFeed feed_;
  size_t rows_in_feed_ = 0;
  const AllowedFolders listed_;
  const std::set<std::string, std::less<>> existing_;  // Before the sort.
  MeantPlaces places_;
  std::set<std::string, std::less<>> folders_;  // That the rows use.
  std::unordered_set<std::string> settled_;     // Paths of the files that have a place, or stay.
  std::unordered_set<std::string> asked_again_;
  size_t in_vain_ = 0;  // The last answers that held no plan.
  size_t answers_in_vain_ = 0;
  std::string last_reply_;
  AskedForm asked_form_;
};

Batch BatchPlanner::next_batch(size_t size) const {
  Batch batch;
  const size_t files_left = sort_.files.size() - state_.files_done;
  batch.end = state_.files_done + std::min(size, files_left);
  batch.number = state_.batches_done + 1;
  batch.total = state_.batches_done + (files_left + size - 1) / size;
  batch.strategy = models_.current_llm_strategy();
  std::copy_if(sort_.files.begin() + state_.files_done, sort_.files.begin() + batch.end,
               std::back_inserter(batch.files), [&](const InputFile& file) { return !is_settled(file); });
  return batch;
}

SortProgress BatchPlanner::progress_of(const Batch& batch) const {
  SortProgress progress;
  progress.status = batch.total < 2 ? SortStatus::kStreaming : SortStatus::kBatched;
  progress.files_processed = state_.rows.size();
  progress.total_files = sort_.files.size();
  progress.current_file = "";
  progress.current_batch = batch.number;
  progress.total_batches = batch.total;
  progress.skipped = state_.skipped;
  return progress;
}

// In place of what a reply has shown that was not taken.
void BatchPlanner::show_rows(const Batch& batch) {
  feed_.follow(state_.rows, rows_in_feed_);
  rows_in_feed_ = state_.rows.size();
  emit_sort_progress(run_, progress_of(batch), feed_);
}

std::string BatchPlanner::ask(Batch& batch) {
  const std::set<std::string, std::less<>> existing = known_folders();
  folders_told_ =
      std::min(most_folders_, std::max(existing.size(), sort_.folders ? sort_.folders->folders.size() : 0));
  const LLMRequest request =
      sort_batch_request(sort_,
                         {.files = batch.files,
                          .folders = sort_.folders ? &*sort_.folders : nullptr,
                          .existing_folders = &existing,
                          .number = batch.number,
                          .total = batch.total,
                          .most_folders = most_folders_},
                         longest_answer(batch.strategy, batch.files.size(), sort_.rename));
  show_rows(batch);
  try {
    return ask_with_stream(request, batch);
  } catch (const LLMError& error) {
    if (is_too_much_at_once(error, batch.files.size())) refuse_so_many(batch, error);
    if (error.kind == LLMError::kTimedOut) throw;
    if (error.kind == LLMError::kRateLimited && !error.is_wait_told) throw;
    if (error.is(kNoModelAnswers)) throw;
    log_warn("Streaming failed, falling back: {}", loggable_text(error));
  }
  try {
    return models_.llm_generate(request, run_).content;
  } catch (const LLMError& error) {
    if (is_too_much_at_once(error, batch.files.size())) refuse_so_many(batch, error);
    throw;
  }
}

// The next question must be smaller than this one, however few files are left.
void BatchPlanner::refuse_so_many(const Batch& batch, const LLMError& error) {
  batch_size_ = std::min(batch_size_, batch.files.size());
  if (error.is(kTooMuchForModel)) {
    most_folders_ = std::max(folders_told_ / 2, kFewestFoldersToTell);
    const bool is_smallest = batch.files.size() <= kSmallestBatch && folders_told_ <= most_folders_;
    if (is_smallest && state_.rows.empty()) throw LLMError(error);  // The next ones would be too long, too.
  }
  throw UnusableReply(error.detail);
}

std::string BatchPlanner::ask_with_stream(const LLMRequest& request, Batch& batch) {
  const Run call = run_.child();
  PlanStream stream(call, progress_of(batch), feed_, batch.files.size(), batch.needs_care());
  try {
    return models_.stream_llm_generate(
        request, [&](std::string_view piece) { stream.take(piece); }, call);
  } catch (const Stopped&) {
    if (run_.stopped() || stream.end() == ReplyEnd::kOpen) throw;
    batch.is_cut = stream.end() == ReplyEnd::kLooped;
    return stream.salvage(*json::to_json_value(batch.strategy).get<std::string>());
  }
}

void BatchPlanner::take(const std::string& reply, const Batch& batch) {
  PlanReply plan = asked_form_.read(reply, batch.files);
  state_.unclear.merge(plan.unclear);
  plan.refuse_without_plan();
  take_rows(plan, batch);
  if (batch.is_cut) plan.left_in_place.clear();  // What stands behind a repetition is no decision.
  for (LeftInPlaceItem& item : plan.left_in_place) {
    settled_.insert(*item.source_path);
    state_.left_in_place.push_back(std::move(item));
  }
  log_info("Batch {} done at size={}: {} items, {} folders total", batch.number, batch_size_,
           state_.rows.size(), folders_.size());
  finish(batch);
}

void BatchPlanner::take_rows(PlanReply& plan, const Batch& batch) {
  size_t collapsed = 0;
  places_.tidy(plan.rows, plan.left_in_place);
  const std::map<std::string, std::string> own_folders = relative_dir_by_path(batch.files);
  const auto stays = [&](const SortingPlan& row) {
    const auto own = own_folders.find(*row.source_path);
    return row.target_folder.empty() || row.target_folder == kTopFolder ||
           (own != own_folders.end() && same_name_ignoring_slashes(own->second, row.target_folder));
  };
  std::vector<std::string> new_folders;  // They count only from the next batch on.
  for (SortingPlan& row : plan.rows) {
    settled_.insert(*row.source_path);
    std::string folder = stays(row) ? row.target_folder : place_of(row.target_folder, plan.rows);
    if (folder != row.target_folder) ++collapsed;
    new_folders.push_back(std::move(folder));
  }
  for (size_t i = 0; i < plan.rows.size(); ++i) {
    plan.rows[i].target_folder = new_folders[i];
    state_.rows.push_back(std::move(plan.rows[i]));
  }
  folders_.insert(new_folders.begin(), new_folders.end());
  folders_.erase("");  // Of files that only get a new name.
  folders_.erase(std::string(kTopFolder));
  if (collapsed > 0)
    log_info("Batch {}: collapsed {} target(s) into existing folders", batch.number, collapsed);
  if (plan.repeated + plan.unknown.size() > 0) {
    log_info(
        "Batch {}: dropped {} repeated plan row(s) for files already placed, {} for files not in the batch",
        batch.number, plan.repeated, plan.unknown.size());
  }
}

// Batches see different files, but the folders of all shall fit together. So a few files don't open a new
// folder below one that the sort has begun. Unless it is there, or the person has said what they want: then
// the model was told to make it.
std::string BatchPlanner::place_of(const std::string& folder, std::span<const SortingPlan> batch) const {
  if (sort_.has_wish || listed_.lists(folder) || existing_.contains(folder)) return folder;
  const auto lies_there = [&](const SortingPlan& row) {
    return row.target_folder == folder || row.target_folder.starts_with(folder + "/");
  };
  if (std::ranges::count_if(batch, lies_there) >= kFilesForNewFolder) return folder;
  return canonical_existing_folder(folder, folders_);
}

// Those of this sort, and those that were there before. A person's list has the latter.
std::set<std::string, std::less<>> BatchPlanner::known_folders() const {
  std::set<std::string, std::less<>> folders = folders_;
  if (!sort_.folders) folders.insert(sort_.existing_folders.begin(), sort_.existing_folders.end());
  return folders;
}

// Goes on behind the batch, or with the first file in it that the model forgot. Each is asked about once
// more.
void BatchPlanner::finish(const Batch& batch) {
  size_t next = batch.end;
  size_t forgotten = 0;
  for (size_t i = batch.end; batch.needs_care() && i-- > state_.files_done;) {
    const std::string path(sort_.files[i].path());
    if (path.empty() || settled_.contains(path) || !asked_again_.insert(path).second) continue;
    next = i;
    ++forgotten;
  }
  if (forgotten > 0) {
    log_info("Batch {}: {} {} file(s); asking again for them", batch.number,
             batch.is_cut ? "model looped before placing" : "model left out", forgotten);
  }
  if (!sort_.scoped) {  // Else a file that is not named may be one that the wish does not mean.
    state_.skipped += std::count_if(sort_.files.begin() + state_.files_done, sort_.files.begin() + next,
                                    [&](const InputFile& file) { return !is_settled(file); });
  }
  state_.files_done = next;
  ++state_.batches_done;
}

void BatchPlanner::try_smaller(const Batch& batch, const char* reason) {
  answers_in_vain_ += !last_reply_.empty();  // And not refused because it was too much at once.
  const bool is_watched = !sort_.in_background && state_.rows.empty() && state_.left_in_place.empty();
  if (++in_vain_ == kMostInVain || (is_watched && answers_in_vain_ == kMostInVainAtFirst))
    return give_up(reason);
  if (const size_t smaller = smaller_batch(batch_size_); smaller < batch_size_) {
    log_warn("Sort batch {} truncated/unparseable at size={}; halving to {} (reason: {})", batch.number,
             batch_size_, smaller, reason);
    batch_size_ = smaller;
    return;
  }
  if (folders_told_ > most_folders_) return;  // The same files once more, with fewer folders.
  // Nobody would see that these files were skipped. But those that the model had forgotten before don't cost
  // the others their places.
  const bool are_forgotten = std::ranges::all_of(
      batch.files, [&](const InputFile& file) { return asked_again_.contains(std::string(file.path())); });
  if (sort_.in_background && !are_forgotten) {
    throw Error(meaning(no_plan_error(last_reply_, reason).sentence(),
                        "The model's answer was not a plan that could be read."));
  }
  log_warn("Sort batch {} failed at MIN_SORT_BATCH_SIZE={} ({} files); skipping (reason: {})", batch.number,
           batch_size_, batch.files.size(), reason);
  // Of some the answer has said something, and whoever doubts where they belong isn't the model.
  for (const InputFile& file : batch.files) {
    if (last_reply_.find(name_stem(file.name())) != last_reply_.npos)
      state_.unclear.emplace(file.path(), kNoFolderNamed);
  }
  state_.skipped += batch.files.size();
  show_rows(batch);
  state_.files_done = batch.end;
  ++state_.batches_done;
}

// The rest stays, and the person is told.
void BatchPlanner::give_up(const char* reason) {
  log_warn("Sort: {} answers in a row held no plan; the model is not asked any more", in_vain_);
  if (state_.rows.empty() || sort_.in_background) throw no_plan_error(last_reply_, reason);
  state_.skipped += sort_.files.size() - state_.files_done;
  state_.files_done = sort_.files.size();
}

}  // namespace

size_t fitting_batch_size(const SortToPlan& sort) {
  size_t size = kLargestBatch;
  const auto tokens = [&] {
    return estimate_prompt_tokens(std::span(sort.files).first(std::min(size, sort.files.size())),
                                  sort.contexts);
  };
  size_t estimate = tokens();
  while (estimate > kMostTokens && size > kSmallestBatch) {
    size = smaller_batch(size);
    estimate = tokens();
  }
  log_info("Pre-flight batch sizing: starting batch_size={} (est. {} input tokens, budget {})", size,
           estimate, kMostTokens);
  return size;
}

void plan_in_batches(const SortToPlan& sort, size_t batch_size, PreviewRunState& state,
                     SortCheckpointWriter& checkpoint, LLMService& models, const Run& run,
                     const std::optional<std::string>& watched_answer) {
  BatchPlanner planner(sort, batch_size, state, models, run);
  if (watched_answer) planner.take_watched(*watched_answer);
  while (state.files_done < sort.files.size()) {
    if (run.stopped()) throw Stopped();
    if (planner.plan_batch() && state.batches_done % kBatchesBetweenSaves == 0) checkpoint.save(state);
  }
  planner.refuse_if_in_vain();
}

}  // namespace quorva
