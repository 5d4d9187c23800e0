#include "ai_step/apply/apply_run.h"

#include <unordered_set>

#include "ai_step/folders/folder_keys.h"
#include "ai_step/store/config.h"
#include "ai_step/store/own_output.h"
#include "ai_step/store/stored_runs.h"
#include "base/log.h"
#include "base/paths.h"
#include "db/ai_step.h"
#include "files/paths/drives.h"
#include "os/file_facts.h"
#include "rules/language/folders.h"
#include "rules/run/rules_in_order.h"
#include "rules/run/stored_rules.h"
#include "sort/apply/apply_error.h"
#include "sort/apply/apply_moves.h"
#include "sort/apply/apply_sort.h"
#include "sort/apply/together.h"
#include "sort/plan/folder_paths.h"
#include "sort/plan/reasons.h"

namespace quorva::ai_step {
namespace fs = std::filesystem;

const json::Record RowOverride::record{
    "RowOverride",
    json::field("rowId", &RowOverride::row_id),
    json::field("targetRelative", &RowOverride::target_relative),
};

const json::Record ApplyRequest::record{
    "ApplyRequest",
    json::field("runId", &ApplyRequest::run_id),
    json::field("rowIds", &ApplyRequest::row_ids),
    json::field("overrides", &ApplyRequest::overrides).defaulted(),
    json::field("backupMode", &ApplyRequest::backup_mode).defaulted(),
};

namespace {

void keep_chosen_rows(CombinedPreview& preview, const ApplyRequest& request) {
  if (!request.row_ids) return;
  const std::unordered_set<std::string> chosen(request.row_ids->begin(), request.row_ids->end());
  std::erase_if(preview.rows, [&](const PreviewRow& row) { return !chosen.contains(row.row_id); });
}

// Those that the rules get.
std::vector<std::string> paths_for_rules(const CombinedPreview& preview) {
  std::vector<std::string> paths;
  for (const PreviewRow& row : preview.rows) {
    if (row.rules_pending && !preview.rule_ids.empty()) paths.push_back(row.source_path);
  }
  return paths;
}

// Than those that were shown.
bool would_run_other_rules(Database& db, const CombinedPreview& preview) {
  return !paths_for_rules(preview).empty() &&
         stamp_of(rules::load_rules_in_order(db, preview.rule_ids)) != preview.rules_stamp;
}

// What went wrong, with a phrase of its own for a failed backup, which the person can do something about.
Sentence failure_of(const Error& error) {
  const auto* refusal = dynamic_cast<const RecordError*>(&error);
  const bool is_about_backup =
      refusal && refusal->type == &json::type_of<ApplyError> &&
      std::holds_alternative<ApplyBackupFailed>(json::from_json<ApplyError>(refusal->json));
  return is_about_backup ? Sentence(kNoBackup, {{"details", error.what()}}) : error.sentence();
}

class Application {
 public:
  Application(Database& db, const spaces::SpaceState& spaces, CombinedPreview preview,
              const ApplyRequest& request, const Run& run)
      : db_(db),
        spaces_(spaces),
        preview_(std::move(preview)),
        request_(request),
        run_(run),
        result_{preview_.run_id} {}

  AiStepApplyResult apply(rules::AutomationGuards& guards, const std::string& history_prompt) {
    try {
      run_rules(guards);
      move_ai_rows(history_prompt);
    } catch (const Error& error) {
      result_.error = failure_of(error);
    } catch (const Stopped&) {  // While it waited for its turn. The run is claimed, so it has to be closed.
      result_.error = kApplyStopped;
    }
    if (!result_.error && !result_.refused.empty()) result_.error = result_.refused.front().reason;
    if (result_.error && !result_.has_filed()) result_.status = AiStepRunStatus::kFailed;
    return result_;
  }

  // Files that stayed only because of another, which changed meanwhile. They wait for the next run with it.
  const std::vector<LeftoverEntry>& held() const { return held_; }

 private:
  void run_rules(rules::AutomationGuards& guards) {
    const std::vector<std::string> paths = paths_for_rules(preview_);
    if (paths.empty()) return;

    const auto turn = guards.wait_for_undo_then_guard(db_, preview_.rule_ids, preview_.root_path, run_);
    if (!turn.guard) throw Stopped();
    if (would_run_other_rules(db_, preview_)) throw Error(kRulesChanged);  // The wait may have been long.
    result_.files_missing +=
        std::ranges::count_if(paths, [](const std::string& path) { return !file_facts(path); });
    const rules::RulesRunResult ran =
        rules::run_rules_in_order(db_, preview_.rule_ids, {paths, preview_.root_path}, run_);
    for (const rules::RuleRunResult& rule : ran.results) {  // They share one entry.
      if (!rule.session_id.empty()) result_.rule_session_ids = {rule.session_id};
    }
    result_.rule_files_processed = ran.files_changed;
    result_.rule_files_failed = ran.files.failed;
    if (ran.files.processed == 0 && ran.error_message) result_.error = ran.error_message;
    after_rules_ = leftover_paths(paths, ran);
  }

  void move_ai_rows(const std::string& history_prompt) {
    SortRequest sort{.plan = ai_plan(),
                     .folder = preview_.root_path,
                     .prompt = history_prompt,
                     .session_id = std::nullopt,
                     .backup_mode = request_.backup_mode,
                     .is_unattended = request_.is_unattended};
    if (request_.is_unattended) sort.lasting_folders = spaces_.folders();
    if (sort.plan.empty()) return;
    // Pages take progress without an id for that of their own sort.
    const SortApplyResult sorted =
        run_apply_sort(db_, std::move(sort), run_.task_id().empty() ? run_.quiet() : run_);
    result_.ai_files_moved = sorted.moved_files;
    result_.ai_files_skipped = sorted.skipped_files;
    result_.ai_files_failed = sorted.failed_files;
    result_.backup_created = sorted.backup_created;
    if (sorted.moved_files > 0) result_.ai_session_id = sorted.session_id;
    const bool all_failed = sorted.moved_files == 0 && sorted.failed_files > 0;
    if (all_failed || sorted.cancelled) result_.error = sorted.status_message;
  }

  std::vector<SortingPlan> ai_plan() {
    std::vector<SortingPlan> plan;
    for (const auto& [row, path] : rows_that_may_move()) {
      const std::string target = target_of(*row);
      if (const auto refusal = why_not_moved(preview_.root_path, {path, target})) {
        result_.refused.push_back({path, *refusal});
        continue;
      }
      SortingPlan& move = plan.emplace_back();
      move.file = rules::name_of(path);
      move.source_path = path;
      move.target_folder = exactly(target);
      move.reason = row->reason;
      if (row->kind == PreviewRowKind::kFallback) move.fallback_routed = true;
    }
    return plan;
  }

  struct RowNow {
    const PreviewRow* row;
    std::string path;
  };

  // Without files that are no longer what the model was asked about, and without what belongs to one.
  std::vector<RowNow> rows_that_may_move() {
    std::vector<RowNow> rows, may_move;
    std::vector<LedgerMove> moves;
    for (const PreviewRow& row : preview_.rows) {
      if (!row.is_moved_by_ai()) continue;
      const std::optional<std::string> path = current_path(row);
      if (!path) {
        ++result_.files_missing;
        continue;
      }
      rows.push_back({&row, *path});
      moves.push_back({.from = *path,
                       .to = fs::path(preview_.root_path) / target_of(row) / rules::name_of(*path),
                       .may_move = [path, &row] { return file_stamp(*path) == row.file_stamp; }});
    }
    Together together;
    together.keep(moves);
    for (size_t i = 0; i < rows.size(); ++i) {
      if (moves[i].may_move()) {
        may_move.push_back(std::move(rows[i]));
      } else if (const auto other = together.held_by(moves[i].from)) {
        held_.push_back({rows[i].path, rows[i].row->rule_folder});
        result_.held.push_back(
            {kStaysWith,
             {{"file", moves[i].from.filename().native()}, {"other", other->filename().native()}}});
      } else {
        ++result_.files_missing;
      }
    }
    return may_move;
  }

  // Nothing also for a file that a rule has taken out of the Space, where a sort would look for a namesake.
  std::optional<std::string> current_path(const PreviewRow& row) const {
    const auto moved = after_rules_.find(row.source_path);
    std::optional<std::string> path = moved == after_rules_.end() ? row.source_path : moved->second;
    return path && is_within(*path, preview_.root_path) && file_facts(*path) ? path : std::nullopt;
  }

  std::string target_of(const PreviewRow& row) const {
    std::string target;
    for (const RowOverride& other : request_.overrides) {
      if (other.row_id == row.row_id) target = normalize_folder(other.target_relative);
    }
    if (target.empty()) target = row.target_relative.value_or(preview_.fallback_folder);
    return row.rule_folder ? clamp_to_rule_folder(target, *row.rule_folder, preview_.fallback_folder)
                           : target;
  }

  // A sort takes "Scans/2026" in a folder "Scans" for "2026". This target was shown and is meant as it is,
  // so the sort gets the root's whole path in front, to take that away instead.
  std::string exactly(const std::string& target) const {
    const bool is_kept = sanitize_target_folder(preview_.root_path, target) == target;
    return is_kept ? target : normalize_folder(rules::path_in(preview_.root_path, target));
  }

  Database& db_;
  const spaces::SpaceState& spaces_;
  CombinedPreview preview_;  // With the chosen rows only.
  const ApplyRequest& request_;
  const Run& run_;
  rules::LeftoverPaths after_rules_;
  std::vector<LeftoverEntry> held_;
  AiStepApplyResult result_;
};

// They may also wait in the queue, when the person has asked for this run.
std::vector<LeftoverEntry> files_that_left(Database& db, const std::string& root,
                                           const std::vector<std::string>& paths) {
  std::vector<LeftoverEntry> files;
  if (is_drive_away(db, root)) return files;  // Then all of them seem to have left.
  for (const std::string& path : paths) {
    if (!file_facts(path)) files.push_back({path});
  }
  return files;
}

void close_run(Database& db, const std::string& space_id, const std::vector<LeftoverEntry>& left,
               const std::vector<LeftoverEntry>& held, const AiStepApplyResult& result) {
  try {
    Connection(db).transaction([&] {
      close_applied_run(db, result);
      mark_queue_flushed(db, space_id, left);
      for (const LeftoverEntry& file : held) queue_leftover(db, space_id, file);
      // What only rules have filed is no reason to trust the model.
      if (result.ai_files_moved > 0) record_ai_step_success(db, space_id);
    });
  } catch (const DatabaseError& error) {
    // The person must hear what has moved all the same. The next start closes the run.
    log_warn("AI step: could not close run {}: {}", result.run_id, error.what());
  }
}

}  // namespace

AiStepApplyResult apply_ai_step_run(Database& db, const spaces::SpaceState& spaces,
                                    rules::AutomationGuards& guards, const ApplyRequest& request,
                                    const Run& run) {
  CombinedPreview preview = load_ai_step_run(db, request.run_id).preview;
  if (is_drive_away(db, preview.root_path)) throw Error(kDriveAway);
  keep_chosen_rows(preview, request);
  if (would_run_other_rules(db, preview)) {
    claim_pending_run(db, request.run_id, AiStepRunStatus::kDismissed);
    throw Error(kRulesChanged);
  }
  claim_pending_run(db, request.run_id, AiStepRunStatus::kApplying);
  const std::string space_id = preview.space_id, root = preview.root_path;
  std::vector<std::string> paths;
  for (const PreviewRow& row : preview.rows) paths.push_back(row.source_path);
  const std::optional<spaces::Space> space = spaces.find(space_id);
  Application application(db, spaces, std::move(preview), request, run);
  const AiStepApplyResult result =
      application.apply(guards, history_prompt(space ? space->name : "", space_id));
  const bool goes_on = space && space->auto_run_on_change && queueing_ai_step_config(db, space_id);
  close_run(db, space_id, files_that_left(db, root, paths),
            goes_on ? application.held() : std::vector<LeftoverEntry>(), result);
  return result;
}

}  // namespace quorva::ai_step
