#include "sort/preview/preview.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <cstdlib>
#include <set>
#include <string_view>
#include <utility>

#include "analytics/track.h"
#include "base/log.h"
#include "base/paths.h"
#include "base/text.h"
#include "sort/plan/file_refs.h"
#include "sort/plan/folder_paths.h"
#include "sort/plan/input_files.h"
#include "sort/plan/progress.h"
#include "sort/plan/requirements.h"
#include "sort/planners/batch_planner.h"
#include "sort/planners/checkpoint.h"
#include "sort/planners/companions.h"
#include "sort/planners/left_in_place.h"
#include "sort/planners/plan_prompts.h"
#include "sort/planners/planner.h"
#include "sort/planners/tree_planner.h"
#include "sort/preview/folder_constraint.h"

namespace quorva {
namespace {

using Facts = json::Value::Object;

std::string checkpoint_key_of(const SortToPlan& sort) {
  std::vector<std::string> paths;
  for (const InputFile& file : sort.files) paths.emplace_back(file.path());
  return sort_checkpoint_key(sort.prompt, sort.rename,
                             sort.folders ? sort.folders->folders : std::vector<std::string>(), paths);
}

// Tells at once that a sort can't begin, not after its first long question.
void check_local_model(LLMService& models, const Run& run) {
  if (models.current_llm_strategy() != LLMStrategy::kLocalOllama) return;
  const std::optional<std::vector<std::string>> installed = models.ollama.installed_models(run);
  const auto without_tag = [](std::string_view model) { return model.substr(0, model.find(':')); };
  const std::string model = models.ollama.model();
  if (!installed || std::ranges::find(*installed, without_tag(model), without_tag) != installed->end())
    return;

  const std::string list = installed->empty()
                               ? "No Ollama models are installed yet."
                               : fmt::format("Installed models: {}.", fmt::join(*installed, ", "));
  throw LLMError(
      LLMError::kProviderUnavailable,
      fmt::format("Ollama model '{}' isn't installed. Run `ollama pull {}` in a terminal, or choose an "
                  "installed model in Settings → AI. {}",
                  model, model, list));
}

bool is_tree_planner_off() {
  const char* const setting = std::getenv("QUORVA_DISABLE_SORT_V2");
  return setting && (equal_but_ascii_case(setting, "true") || std::string_view(setting) == "1");
}

class Preview {
 public:
  Preview(LLMService& models, SortToPlan sort, std::optional<FolderConstraint> constraint, const Run& run)
      : models_(models),
        run_(run),
        sort_(std::move(sort)),
        constraint_(std::move(constraint)),
        checkpoint_key_(checkpoint_key_of(sort_)),
        checkpoint_(checkpoint_key_, sort_.files.size()) {}

  SortingResult make() {
    resume();
    try {
      plan();
    } catch (const Stopped&) {
      checkpoint_.save(state_);
      tell_stop();
      throw;
    } catch (const Error& error) {
      log_warn("preview_sort: failed ({}) after {} batches ({} files planned)", error.what(),
               state_.batches_done, state_.rows.size());
      if (!state_.rows.empty()) checkpoint_.save(state_);
      throw;
    }
    if (constraint_) keep_plan_to_folders(state_, sort_, *constraint_, models_, run_);
    finish();
    leave_filed_files();
    return result();
  }

 private:
  void resume();
  void plan();
  bool may_plan_tree_first(size_t batch_size) const;
  bool plan_tree_first(size_t batch_size);
  void tell_stop() const;
  void finish();
  void leave_filed_files();
  SortingResult result();

  LLMService& models_;
  const Run run_;
  const SortToPlan sort_;
  std::optional<FolderConstraint> constraint_;
  const std::string checkpoint_key_;
  SortCheckpointWriter checkpoint_;
  PreviewRunState state_;
  bool is_tree_first_ = false;
};

void Preview::resume() {
  auto saved = load_sort_checkpoint(checkpoint_key_, sort_.files.size());
  if (!saved) return;
  state_ = std::move(*saved);
  log_info("preview_sort: resuming from checkpoint — {} files / {} batches already planned",
           state_.files_done, state_.batches_done);
  analytics_track(run_, "sort_resumed",
                  Facts{{"files_already_planned", state_.rows.size()},
                        {"batches_already_done", state_.batches_done},
                        {"total_files", sort_.files.size()}});
}

void Preview::plan() {
  if (sort_.files.empty()) return;
  const size_t batch_size = fitting_batch_size(sort_);
  if (may_plan_tree_first(batch_size) && plan_tree_first(batch_size)) return;
  plan_in_batches(sort_, batch_size, state_, checkpoint_, models_, run_);
}

bool Preview::may_plan_tree_first(size_t batch_size) const {
  if (is_tree_planner_off() || state_.files_done > 0 || sort_.files.size() <= batch_size) return false;
  if (sort_.scoped) {
    if (sort_.in_background) return false;
    log_info("preview_sort: scoped request — skipping the taxonomy planner");
    analytics_track(run_, "sort_planner_skipped_scoped", Facts{{"total_files", sort_.files.size()}});
    return false;
  }
  const LLMStrategy strategy = models_.current_llm_strategy();
  return is_cloud_model(strategy) || strategy == LLMStrategy::kByok;
}

// False when the batches have to do it.
bool Preview::plan_tree_first(size_t batch_size) {
  PlannedSortOutcome outcome = plan_taxonomy_then_assign(sort_, batch_size, models_, run_);
  if (const auto* unavailable = std::get_if<PlannerUnavailable>(&outcome)) {
    log_warn("planned sort unavailable ({}); using serial engine", unavailable->reason);
    analytics_track(run_, "sort_planner_fallback",
                    Facts{{"reason", unavailable->reason}, {"total_files", sort_.files.size()}});
    return false;
  }
  is_tree_first_ = true;
  if (auto* cancelled = std::get_if<PlannerCancelled>(&outcome)) {
    state_ = std::move(cancelled->part);
    throw Stopped();
  }
  if (auto* failed = std::get_if<PlannerFailed>(&outcome)) {
    state_ = std::move(failed->part);
    throw Error(failed->error);
  }
  auto& planned = std::get<PlannedSort>(outcome);
  state_ = std::move(planned.plan);
  if (planned.taxonomy_designed && !constraint_)
    constraint_ = constraint_of_taxonomy(planned.taxonomy, sort_.prompt);
  return true;
}

void Preview::tell_stop() const {
  const std::string reason = run_.stop_reason().value_or("unknown");
  log_info("preview_sort: cancelled ({}) after {} batches ({} files planned)", reason, state_.batches_done,
           state_.rows.size());
  Facts facts{{"reason", reason},
              {"stage", "preview"},
              {"batches_completed", state_.batches_done},
              {"files_planned", state_.rows.size()},
              {"total_files", sort_.files.size()},
              {"files_skipped", state_.skipped}};
  if (is_tree_first_) {
    facts["engine"] = "planned";
  } else {
    facts["total_batches_estimate"] = (sort_.files.size() + 49) / 50;
  }
  analytics_track(run_, "sort_cancelled", std::move(facts));
}

void Preview::finish() {
  SortProgress progress;
  progress.status = SortStatus::kDone;
  progress.files_processed = state_.rows.size();
  progress.total_files = sort_.files.size();
  progress.skipped = state_.skipped;
  PlanFeed feed;
  feed.follow(state_.rows);
  emit_sort_progress(run_, std::move(progress), feed);

  std::set<std::string_view> folders;
  for (const SortingPlan& row : state_.rows) folders.insert(row.target_folder);
  log_info("Sort complete: {} files → {} folders ({} skipped)", state_.rows.size(), folders.size(),
           state_.skipped);
  // Who has pressed Stop just before the end may not take the plan, but ask for it again. Its rows are no
  // longer those that were saved before.
  if (run_.stopped()) return SortCheckpointWriter(checkpoint_key_, sort_.files.size()).save(state_);
  delete_sort_checkpoint(checkpoint_key_);
}

void Preview::leave_filed_files() {
  const size_t listed = state_.left_in_place.size();
  const std::optional<size_t> filed = leave_already_filed(state_.rows, state_.left_in_place, sort_.files,
                                                          constraint_ ? &*constraint_ : nullptr);
  if (!filed) return;
  analytics_track(run_, "sort_already_filed",
                  Facts{{"folded", *filed}, {"listed", listed}, {"total_files", sort_.files.size()}});
  if (*filed == 0) return;
  log_info(
      "preview_sort: {} file(s) already in their target folder folded to leftInPlace ({} listed by the "
      "model)",
      *filed, listed);
}

SortingResult Preview::result() {
  SortingResult result;
  result.sorting_plan = std::move(state_.rows);
  result.left_in_place = std::move(state_.left_in_place);
  resolve_plan_rows(result.sorting_plan, result.left_in_place, sort_.files);
  // Models name files that nobody gave them.
  std::erase_if(result.sorting_plan, [](const SortingPlan& row) { return !row.source_path; });
  for (SortingPlan& row : result.sorting_plan) {
    if (row.rename) row.rename = planned_name(row.rename, std::string(search_name(*row.source_path)));
  }
  left_in_place_reason(result.sorting_plan, result.left_in_place, sort_.files, sort_.contexts, sort_.prompt);
  const bool is_built_in = state_.message.has_value();
  if (is_built_in) keep_companions_with_their_files(result.sorting_plan, result.left_in_place);

  std::vector<std::string> folders;
  for (const SortingPlan& row : result.sorting_plan) folders.push_back(row.target_folder);
  result.new_folders = restrict_to_required_roots(sort_requirements(sort_.prompt), folders);
  result.message = std::move(state_.message);
  return result;
}

SortingResult preview(Database& db, LLMService& models, PreviewRequest request, const Run& run) {
  check_local_model(models, run);
  std::optional<FolderConstraint> constraint = constraint_of_request(request);
  SortToPlan sort{.files = as_input_files(std::move(request.files)),
                  .contexts = {},
                  .prompt = std::move(request.prompt),
                  .language = folder_language(request.language),
                  .rename = request.rename_files,
                  .scoped = request.scoped,
                  .in_background = request.in_background,
                  .folders = constraint};
  if (sort.folders && request.leave_unmatched) sort.folders->fallback = kNoMatchingFolder;
  log_info("Starting preview_sort: {} files, rename={}, folder-naming language={}", sort.files.size(),
           sort.rename, sort.language);
  sort.contexts = prepare_files_for_models(db, sort.files, run);
  return Preview(models, std::move(sort), std::move(constraint), run).make();
}

}  // namespace

SortingResult run_sort_preview(Database& db, LLMService& models, PreviewRequest request, const Run& run) {
  const bool in_background = request.in_background;
  try {
    return preview(db, models, std::move(request), in_background ? run.quiet() : run);
  } catch (const Stopped&) {
    throw Error("SORT_CANCELLED");
  }
}

}  // namespace quorva
