/*
 * Makes a sorting plan for a request without moving a file, and can go on from where an earlier
 * run ended. `preview()` turns the request into one `SortToPlan`, and a `Preview` object takes it
 * through resume, plan, settle and result. Rows come from a model, folder tree first or batch by
 * batch, or from plain facts where no model is used or needed. All these ways write into the
 * shared `state_`, which is saved as a checkpoint when a run stops or fails, and which settling
 * turns into the final rows. `finish()` announces the plan and drops the checkpoint, so it comes
 * after every change to the rows.
 */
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
#include "base/meaning.h"
#include "base/paths.h"
#include "base/text.h"
#include "bridge/command_table.h"
#include "llm/protocol/failures.h"
#include "llm/protocol/no_model.h"
#include "sort/plan/folder_templates.h"
#include "sort/plan/input_files.h"
#include "sort/plan/progress.h"
#include "sort/plan/reasons.h"
#include "sort/plan/requirements.h"
#include "sort/planners/batch_planner.h"
#include "sort/planners/checkpoint.h"
#include "sort/planners/companions.h"
#include "sort/planners/plan_prompts.h"
#include "sort/planners/planner.h"
#include "sort/planners/tree_planner.h"
#include "sort/planners/without_model/plan_without_model.h"
#include "sort/preview/folder_constraint.h"
#include "sort/preview/name_unification.h"
#include "sort/preview/settled_plan.h"

namespace quorva {
namespace {

using Facts = json::Value::Object;

// Two models, or two languages, make two plans that don't fit together. Nor do one by names and one by
// contents, however many files have been read by then.
std::vector<std::string> circumstances_of(const SortToPlan& sort, const LLMService& models) {
  // These strings become part of the checkpoint key. A sort whose `contexts` are empty gets
  // "names" and one with contexts gets "contents", so a checkpoint of the one isn't found by the
  // other.
  std::vector<std::string> facts{*json::to_json_value(models.current_llm_strategy()).get<std::string>(),
                                 models.model_for(TaskType::kSort), sort.language,
                                 sort.contexts.empty() ? "names" : "contents"};
  // With a folder constraint, its fallback and each folder note count too: editing a single note
  // gives other facts, and the sort starts afresh.
  if (!sort.folders) return facts;
  facts.push_back(sort.folders->fallback);
  for (const auto& [folder, note] : sort.folders->notes) facts.insert(facts.end(), {folder, note});
  return facts;
}

// Must see the sort as it was asked for. `plan_tree_first()` may later replace `sort_.folders`,
// and a key made after that would no longer match the one that the same request gets next time.
std::string checkpoint_key_of(const SortToPlan& sort, const LLMService& models) {
  std::vector<std::string> paths;
  for (const InputFile& file : sort.files) paths.emplace_back(file.path());
  return sort_checkpoint_key(sort.prompt + sort.own_words, sort.rename,
                             sort.folders ? sort.folders->folders : std::vector<std::string>(), paths,
                             circumstances_of(sort, models));
}

// Tells at once that a sort can't begin, not after its first long question.
void check_local_model(LLMService& models, const Run& run) {
  // Other strategies have no list of installed models to look at, so they pass unchecked.
  if (models.current_llm_strategy() != LLMStrategy::kLocalOllama) return;
  const std::optional<std::vector<std::string>> installed = models.ollama.installed_models(run);
  // Cuts a name at its first colon: "llama3:8b" becomes "llama3". Without a colon, `find` gives
  // npos and the whole name stays.
  const auto without_tag = [](std::string_view model) { return model.substr(0, model.find(':')); };
  const std::string model = models.ollama.model();
  // A list that can't be had is no proof that the model is missing, so the sort goes on. Tags are
  // left out on both sides: a chosen "llama3:8b" passes when "llama3:latest" is installed.
  if (!installed || std::ranges::find(*installed, without_tag(model), without_tag) != installed->end())
    return;

  const std::string list = installed->empty()
                               ? "No Ollama models are installed yet."
                               : fmt::format("Installed models: {}.", fmt::join(*installed, ", "));
  throw LLMError(
      LLMError::kProviderUnavailable,
      fmt::format("Ollama model '{}' isn't installed. Run `ollama pull {}` in a terminal, or choose an "
                  "installed model in Settings → AI. {}",
                  model, model, list),
      {kNoSuchModel, {{"provider", "Ollama"}, {"model", model}}});
}

// Unset means that the tree planner is on. "1" and "true" in any ASCII case turn it off; another
// value, such as "yes", changes nothing.
bool is_tree_planner_off() {
  const char* const setting = std::getenv("QUORVA_DISABLE_SORT_V2");
  return setting && (equal_but_ascii_case(setting, "true") || std::string_view(setting) == "1");
}

// One run of one sort. The order of the fields matters, since members are initialised in that
// order: `checkpoint_key_` is made from `sort_`, and `checkpoint_` from both. The initialisers
// read `sort_` and not the parameter `sort`, which has been moved from by then.
class Preview {
 public:
  Preview(LLMService& models, SortToPlan sort, std::optional<std::string> answer, const Run& run)
      : models_(models),
        run_(run),
        sort_(std::move(sort)),
        answer_(std::move(answer)),
        checkpoint_key_(checkpoint_key_of(sort_, models)),
        checkpoint_(checkpoint_key_, sort_.files.size()) {}

  // A new sort must delete the old checkpoint before `resume()` looks for one, or it would go on
  // with the old rows. Settling is outside the `try`, so an error there doesn't save `state_`
  // again.
  SortingResult make(bool is_new) {
    if (is_new) delete_sort_checkpoint(checkpoint_key_);
    resume();
    try {
      plan();
    } catch (const Stopped&) {
      checkpoint_.save(state_);
      tell_stop();
      throw;
    } catch (const Error& error) {
      log_warn("preview_sort: failed ({}) after {} batches ({} files planned)",
               error.is(kNoPlan) || error.is(kPlanUnreadable) ? "the model gave no plan" : error.what(),
               state_.batches_done,
               state_.rows.size());  // The model's own words may name files.
      // A failure before the first row writes no checkpoint here, while a stop saves whatever
      // there is.
      if (!state_.rows.empty()) checkpoint_.save(state_);
      throw;
    }
    return result(settle());
  }

 private:
  void resume();
  void plan();
  void plan_with_model();
  bool can_do_without_model(const Error& error) const;
  void plan_the_rest_without_model(const Phrase& why);
  bool may_plan_tree_first(size_t batch_size) const;
  bool plan_tree_first(size_t batch_size);
  void tell_stop() const;
  SettledPlan settle();
  void tell_folders(const std::vector<SortingPlan>& rows, const EnforcedFolders& enforced) const;
  void finish(const std::vector<SortingPlan>& rows) const;
  SortingResult result(SettledPlan plan);

  LLMService& models_;
  const Run run_;
  SortToPlan sort_;
  const std::optional<std::string> answer_;
  const std::string checkpoint_key_;
  SortCheckpointWriter checkpoint_;
  // Filled by `resume()` or by one of the planners, then read by settling, progress and
  // checkpoints. Planners that give back a part put it here before anything is thrown, because
  // `make()` saves this and nothing else.
  PreviewRunState state_;
  bool is_by_facts_ = false;  // No model could plan it better.
  // Set as soon as the tree planner has taken on the sort, even if it then stops or fails.
  // `tell_stop()` uses it to choose what it reports.
  bool is_tree_first_ = false;
  // Stays empty unless the tree planner designed the folders itself; `tell_folders()` takes that
  // as the sign to report on them.
  std::vector<std::string> designed_tree_;
};

void Preview::resume() {
  // Without a checkpoint `state_` stays empty and the planners begin at the first file.
  auto saved = load_sort_checkpoint(checkpoint_key_, sort_.files.size());
  if (!saved) return;
  state_ = std::move(*saved);
  log_info("preview_sort: resuming from checkpoint — {} files / {} batches already planned",
           state_.files_done, state_.batches_done);
  // Starts the shown count at what is already done: with 120 of 300 files planned before, the
  // first progress says 120 and not 0.
  SortProgress progress;
  progress.files_processed = state_.files_done;
  progress.resumed = state_.files_done;
  progress.total_files = sort_.files.size();
  emit_sort_progress(run_, std::move(progress));
  analytics_track(run_, "sort_resumed",
                  Facts{{"files_already_planned", state_.rows.size()},
                        {"batches_already_done", state_.batches_done},
                        {"total_files", sort_.files.size()}});
}

// Chooses who plans, in a fixed order: a sort without a model first, then one that the facts
// settle alone, then the model, with the facts as a way out if it fails. An answer from the person
// rules out the second case, since only the way through the model passes `answer_` on.
void Preview::plan() {
  if (sort_.without_model) return plan_the_rest_without_model(kNoModelUsed);
  is_by_facts_ = !answer_ && without_model::needs_facts_alone(sort_);
  if (is_by_facts_) {
    // Replaces the whole state, resumed rows included, as this plan covers all files of the sort.
    state_ = without_model::plan_without_model(sort_);
    return;
  }
  try {
    check_local_model(models_, run_);
    plan_with_model();
  } catch (const Error& error) {
    // Nobody would see that such a plan was made without a model.
    if (sort_.in_background) throw;
    // Comes before `can_do_without_model()`, which refuses once anything is planned. This error
    // may arrive halfway, and the remaining files can still be planned by facts if the wish asks
    // for nothing.
    if (error.is(kNoModelAnswers)) return plan_the_rest_without_model(kNoModelUsed);
    if (!can_do_without_model(error)) throw;
    const bool is_cloud = models_.current_llm_strategy() == LLMStrategy::kCloud;
    plan_the_rest_without_model(is_cloud && error.is(kModelOutOfReach) ? kServiceOutOfReach : kNoModelUsed);
  }
}

// What a model has begun is for the next try. A server on this computer can be started, which is worth it for
// new names, and for whoever leaves the order to what the files say.
bool Preview::can_do_without_model(const Error& error) const {
  // Anything planned already, by this run or a resumed one, keeps the error going up to `make()`,
  // and so does a wish that needs a model.
  if (!state_.rows.empty() || !state_.left_in_place.empty() || !without_model::needs_no_model(sort_))
    return false;
  // Any error other than a missing server must mean that the model is out of reach; a refusal or
  // an unreadable plan isn't covered up by a plan made from facts.
  if (!error.is(kNoModelServer)) return error.is(kModelOutOfReach);
  const auto must_be_read = [](const InputFile& file) { return file.flag("contentRequired", false); };
  // With no local server, facts do unless files are to be renamed, or the wish asks for nothing
  // and at least one file is marked as needing its contents read.
  return !sort_.rename &&
         !(without_model::asks_for_nothing(sort_) && std::ranges::any_of(sort_.files, must_be_read));
}

// Throws kNoModelAnswers when the wish needs one. `why` is for a sort that no model has begun.
void Preview::plan_the_rest_without_model(const Phrase& why) {
  // Files that have a row or are left in place keep that decision. They are taken out of `rest`,
  // so that no file is planned twice.
  std::set<std::string, std::less<>> settled;
  for (const SortingPlan& row : state_.rows) settled.insert(row.source_path.value_or(""));
  for (const LeftInPlaceItem& item : state_.left_in_place) settled.insert(item.source_path.value_or(""));
  SortToPlan rest = sort_;
  std::erase_if(rest.files, [&](const InputFile& file) { return settled.contains(file.path()); });
  // Folders that the model has already used count as existing ones for the rest. If it put a file
  // into "Invoices", the plan by facts knows of that folder too.
  for (const SortingPlan& row : state_.rows) rest.existing_folders.push_back(row.target_folder);
  const bool has_begun = !settled.empty();
  // Facts can't carry on a wish that the model was following. The error passes through `make()`,
  // which saves the rows so far for the next try.
  if (has_begun && !without_model::asks_for_nothing(rest)) throw Error(kNoModelAnswers);

  PreviewRunState plan = without_model::plan_without_model(rest);
  // Appended and not assigned, because `state_` may hold the part that a model has planned.
  std::ranges::move(plan.rows, std::back_inserter(state_.rows));
  std::ranges::move(plan.left_in_place, std::back_inserter(state_.left_in_place));
  state_.files_done = sort_.files.size();
  state_.skipped = 0;
  // This message is more than text for the person: `result()` sees it and treats companion files
  // as in a plan made by facts.
  state_.message = Sentence(has_begun ? kModelStopped : why);
}

void Preview::plan_with_model() {
  if (sort_.files.empty()) return;
  const size_t batch_size = fitting_batch_size(sort_);
  // The tree planner isn't given the answer, so a sort with one goes straight to the batches. They
  // also take over when the tree planner can't be used, and they continue from what `state_`
  // holds.
  if (!answer_ && may_plan_tree_first(batch_size) && plan_tree_first(batch_size)) return;
  plan_in_batches(sort_, batch_size, state_, checkpoint_, models_, run_, answer_);
}

bool Preview::may_plan_tree_first(size_t batch_size) const {
  // The tree planner is for a fresh sort that doesn't fit into one batch. With a batch size of 40,
  // 40 files go to the batches and 41 may go to the tree; a resumed sort stays with the batches.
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
  // The outcome is one of four: unavailable, cancelled, failed or planned. Unavailable leaves
  // `state_` and `is_tree_first_` untouched, so the batches can start as if nothing had been
  // tried.
  PlannedSortOutcome outcome = plan_taxonomy_then_assign(sort_, batch_size, models_, run_);
  if (const auto* unavailable = std::get_if<PlannerUnavailable>(&outcome)) {
    log_warn("planned sort unavailable ({}); using serial engine", unavailable->reason);
    analytics_track(run_, "sort_planner_fallback",
                    Facts{{"reason", unavailable->reason}, {"total_files", sort_.files.size()}});
    return false;
  }
  is_tree_first_ = true;
  if (auto* cancelled = std::get_if<PlannerCancelled>(&outcome)) {
    // The part must be in `state_` before the throw, since the handlers in `make()` save from
    // there. The same holds for a failure below.
    state_ = std::move(cancelled->part);
    throw Stopped();
  }
  if (auto* failed = std::get_if<PlannerFailed>(&outcome)) {
    state_ = std::move(failed->part);
    throw Error(std::move(failed->error));
  }
  auto& planned = std::get<PlannedSort>(outcome);
  state_ = std::move(planned.plan);
  // A tree that the planner designed becomes the folder constraint, so that settling holds the
  // rows to it as it does to a list from the request. The constraint copies from the tree first;
  // only then is the tree moved away.
  if (planned.taxonomy_designed) {
    sort_.folders = constraint_of_taxonomy(planned.taxonomy, sort_.prompt, sort_.existing_folders);
    designed_tree_ = std::move(planned.taxonomy);
  }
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
    // Rounds up to batches of 50: 101 files give 150 / 50 = 3, and 100 give 149 / 50 = 2. It is an
    // estimate, as the real batch size comes from `fitting_batch_size()`.
    facts["total_batches_estimate"] = (sort_.files.size() + 49) / 50;
  }
  analytics_track(run_, "sort_cancelled", std::move(facts));
}

SettledPlan Preview::settle() {
  // Counted before `state_` goes to `settle_plan()`, so that the reports below tell what the
  // planner listed apart from what settling folds in.
  const size_t listed = state_.left_in_place.size();
  SettledPlan plan =
      settle_plan(state_, sort_, [&](std::vector<SortingPlan>& rows, const EnforcedFolders& enforced) {
        // The order counts: folder figures are reported first, then spellings of placeholder names
        // are unified, and `finish()` comes last because it sends the rows out as done and deletes
        // the checkpoint. Unifying is skipped unless a listed folder has a brace segment.
        if (sort_.folders) tell_folders(rows, enforced);
        if (sort_.folders && std::ranges::any_of(sort_.folders->folders, path_has_brace_segment))
          unify_placeholder_spellings(rows, sort_.folders->folders, models_, run_);
        finish(rows);
      });
  const auto has_folder = [](const InputFile& file) { return !file.relative_dir().empty(); };
  // The figures mean something only if a file lies in a subfolder of the sorted folder; for a flat
  // one nothing is tracked.
  if (std::ranges::any_of(sort_.files, has_folder)) {
    analytics_track(
        run_, "sort_already_filed",
        Facts{{"folded", plan.already_filed}, {"listed", listed}, {"total_files", sort_.files.size()}});
  }
  if (plan.already_filed > 0) {
    log_info(
        "preview_sort: {} file(s) already in their target folder folded to leftInPlace ({} listed by the "
        "model)",
        plan.already_filed, listed);
  }
  return plan;
}

void Preview::tell_folders(const std::vector<SortingPlan>& rows, const EnforcedFolders& enforced) const {
  if (enforced.cut > 0) {
    log_info("constrained sort: cut {} of {} assignments back to one level below the list", enforced.cut,
             rows.size());
  }
  if (enforced.folded > 0) {
    log_warn("constrained sort: folded {} of {} assignments off the allow-list to the fallback",
             enforced.folded, rows.size());
  }
  const std::vector<std::string>& folders = sort_.folders->folders;
  const bool has_names = std::ranges::any_of(folders, path_has_brace_segment);
  if (!designed_tree_.empty()) {
    analytics_track(run_, "sort_taxonomy_enforced",
                    Facts{{"folded", enforced.folded},
                          {"named", has_names},
                          {"taxonomy_folders", designed_tree_.size()},
                          {"templated", std::ranges::any_of(designed_tree_, path_has_template_segment)},
                          {"total_files", rows.size()}});
  }
  // What follows is about lists given explicitly; a constraint of another origin ends here.
  if (!sort_.folders->explicit_list) return;
  analytics_track(run_, "sort_folder_list_enforced",
                  Facts{{"allowed", folders.size()},
                        {"nested_allowed", !sort_.folders->strict},
                        {"folded_to_fallback", enforced.folded},
                        {"cut_to_one_level", enforced.cut},
                        {"leave_unmatched", sort_.folders->fallback == kNoMatchingFolder},
                        {"rows", rows.size()},
                        {"named", has_names}});
}

void Preview::finish(const std::vector<SortingPlan>& rows) const {
  SortProgress progress;
  progress.status = SortStatus::kDone;
  // Counts the rows and not `files_done`, so files left in place make this smaller than the total.
  progress.files_processed = rows.size();
  progress.total_files = sort_.files.size();
  progress.skipped = state_.skipped;
  PlanFeed feed;
  feed.follow(rows);
  emit_sort_progress(run_, std::move(progress), feed);

  // The set counts different folders: rows for Work, Work and Home make two. Its views point into
  // `rows`, which outlives it.
  std::set<std::string_view> folders;
  for (const SortingPlan& row : rows) folders.insert(row.target_folder);
  log_info("Sort complete: {} files → {} folders ({} skipped)", rows.size(), folders.size(), state_.skipped);
  // Whoever has pressed Stop just before the end may not take the plan, but ask for it again.
  if (run_.stopped()) return SortCheckpointWriter(checkpoint_key_, sort_.files.size()).save(state_);
  // Reached only when the run wasn't stopped. A checkpoint left behind would make the same request
  // resume this finished plan.
  delete_sort_checkpoint(checkpoint_key_);
}

SortingResult Preview::result(SettledPlan plan) {
  // Whoever applies a plan unseen asks again another day.
  // But what an answer says of a file won't be clearer then.
  std::ranges::copy_if(plan.unanswered, std::back_inserter(plan.left_in_place), [&](const auto& item) {
    // Each unanswered item must carry a reason here, as it is read without a check. In the
    // background just two reasons let a file be listed as left in place; the others are dropped
    // from the result.
    const std::string_view reason = item.reason->code;
    return !sort_.in_background || reason == kNoFolderNamed.code || reason == kUnmatched.code;
  });
  // Companions are handled after the unanswered files have joined `left_in_place`, so both lists
  // are complete by then. `state_.message` is also read here, before it is moved into the result
  // below.
  if (state_.message || is_by_facts_) {
    keep_companions_with_their_files(plan.rows, plan.left_in_place);
  } else {
    send_companions_along(plan.rows, plan.left_in_place, true);
  }

  SortingResult result;
  std::vector<std::string> folders;
  // The folders are copied out before the rows are moved into the result. Rows without a target
  // folder add none, and a folder with several rows appears several times in what is passed on.
  for (const SortingPlan& row : plan.rows) {
    if (!row.target_folder.empty()) folders.push_back(row.target_folder);
  }
  result.new_folders = restrict_to_required_roots(sort_requirements(sort_.prompt), folders);
  result.sorting_plan = std::move(plan.rows);
  result.left_in_place = std::move(plan.left_in_place);
  result.message = std::move(state_.message);
  return result;
}

SortingResult preview(Database& db, LLMService& models, PreviewRequest request, const Run& run) {
  std::vector<std::string> existing = folders_in(request.base_path);
  // The constraint is built from the folders that exist, before the fallback is added to them
  // below. With a constraint the fallback isn't added here.
  std::optional<FolderConstraint> folders = constraint_of_request(request, existing);
  if (!folders && request.unmatched_fallback)
    existing.push_back(*request.unmatched_fallback);  // As if it were.
  // Needs the prompt, so it has to run before the prompt is moved into `sort`. `base_path` is
  // copied and not moved, as later lines still use it.
  std::string before = earlier_wish(db, request.base_path, request.prompt);
  SortToPlan sort{.files = as_input_files(std::move(request.files)),
                  .contexts = {},
                  .prompt = std::move(request.prompt),
                  .language = folder_language(request.language),
                  .rename = request.rename_files,
                  .scoped = request.scoped,
                  .in_background = request.in_background,
                  .without_copies = request.without_copies,
                  .without_model = request.without_model,
                  .folders = std::move(folders),
                  .existing_folders = std::move(existing),
                  .earlier_places = earlier_places(db, request.base_path),
                  .earlier_wish = std::move(before),
                  .folder = request.base_path,
                  .own_words = std::move(request.own_words)};
  log_info("Starting preview_sort: {} files, rename={}, folder-naming language={}", sort.files.size(),
           sort.rename, sort.language);
  add_relative_dirs(sort.files, request.base_path);
  sort.has_wish = !without_model::asks_for_nothing(sort);
  // Has to be filled before `Preview` is made: its constructor computes the checkpoint key, which
  // tells a sort by names from one by contents.
  sort.contexts = prepare_files_for_models(db, sort.files, run);
  // An answer starts the sort over just as `start_over` does, so rows planned before the question
  // aren't resumed. It is read here because the next line moves the answer away.
  const bool is_new = request.start_over || request.answer;
  return Preview(models, std::move(sort), std::move(request.answer), run).make(is_new);
}

}  // namespace

// Turns a stop into an `Error` with the meaning `kStopped` for the caller; by then `make()` has
// saved what was planned if the stop came during planning. The background flag is copied first,
// since the request is moved in the same call that needs it. A background sort gets the quiet form
// of the run.
SortingResult run_sort_preview(Database& db, LLMService& models, PreviewRequest request, const Run& run) {
  const bool in_background = request.in_background;
  try {
    return preview(db, models, std::move(request), in_background ? run.quiet() : run);
  } catch (const Stopped&) {
    throw Error(meaning(kStopped, "SORT_CANCELLED"));
  }
}

}  // namespace quorva
