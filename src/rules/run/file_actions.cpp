#include "rules/run/file_actions.h"

#include <algorithm>
#include <cerrno>

#include "files/move/file_groups.h"
#include "json/sentence.h"
#include "os/file_facts.h"
#include "os/file_tags.h"
#include "rules/language/folders.h"
#include "rules/run/safe_folders.h"

namespace quorva::rules {
namespace {

using State = LedgerMoveResult::State;

bool moves_the_file(const ReadyAction& action) {
  return action.kind == ActionKind::kMove || action.kind == ActionKind::kRename;
}

}  // namespace

FileActions::FileActions(const RulePlan& plan, const PlannedFile& file, const FileActions* owner)
    : plan_(plan),
      actions_(plan.actions),
      file_(file),
      owner_(owner),
      place_(file.path),
      logs_(plan.actions.size()) {}

bool FileActions::has_moved() const {
  return place_ != file_.path;
}

std::vector<PlannedStep> FileActions::open_steps(const std::optional<std::string>& real_place) const {
  return steps_of(
      actions_, file_, place_, [&](size_t action) { return logs_[action].has_value(); }, real_place);
}

// Where it shall lie, as far as that one has come.
std::string FileActions::place_beside_owner() const {
  if (owner_->has_moved()) return place_beside(file_.path, owner_->file_.path, owner_->place_);
  return owner_->is_done_ ? place_ : file_.target;
}

std::optional<LedgerMove> FileActions::wanted_move() {
  if (owner_) {
    const std::string to = place_beside_owner();
    if (to == place_) return std::nullopt;
    return LedgerMove{
        .from = place_,
        .to = to,
        .may_move = [this,
                     to] { return owner_->has_moved() && place_beside_owner() == to && set_leading_tags(); },
        .rule_mark = plan_.mark,
        .goes_along = true};
  }
  const std::vector<PlannedStep> steps = open_steps();
  const bool is_as_planned = file_.impossible.empty() && !has(ActionStatus::kFailed);
  const std::string to = is_as_planned ? file_.target : steps.empty() ? place_ : steps.back().to;
  if (to == place_) return std::nullopt;
  return LedgerMove{.from = place_,
                    .to = to,
                    .may_move = [this] { return set_leading_tags(); },
                    .rule_mark = plan_.mark,
                    .is_free = is_as_planned};
}

void FileActions::take_result(const LedgerMoveResult& result) {
  if (result.error == std::errc::operation_canceled) return;  // A stop is no failure.
  if (result.state == State::kNotAllowed || !set_leading_tags()) return;
  if (result.state == State::kFailed) return log_failed_move(result);
  log_steps(result.state == State::kMoved ? result.place.native() : place_);
  set_tags_before(actions_.size());
  is_done_ = true;
}

void FileActions::finish_in_place() {
  take_result({State::kAlreadyThere, {}});
}

void FileActions::log_steps(const std::string& real_place) {
  const bool has_moved = real_place != place_;
  for (const PlannedStep& step : open_steps(has_moved ? std::optional(real_place) : std::nullopt)) {
    const bool is_move = actions_[step.action].kind == ActionKind::kMove;
    json::Value::Object details = step_details(actions_[step.action], step);
    const bool is_skipped = !has_moved || step.from == step.to;
    if (is_skipped) details["reason"] = is_move ? "already at destination" : "name unchanged";
    if (is_skipped && file_.name_stays && !(is_move && step.from == step.to)) {
      details["reason"] = file_.name_stays->text;
      details["reasonPhrase"] = json::phrase_value(*file_.name_stays);
    }
    log(step.action, has_moved ? step.from : place_,
        is_skipped ? ActionStatus::kSkipped : ActionStatus::kSuccess, std::move(details));
  }
  place_ = real_place;
}

// It counts for the last MOVE, which chose the folder; without one for the last RENAME.
void FileActions::log_failed_move(const LedgerMoveResult& result) {
  std::vector<PlannedStep> steps = open_steps();
  const std::string target = steps.back().to;
  std::erase_if(steps, [](const PlannedStep& step) { return step.from == step.to; });
  const auto move = std::find_if(steps.rbegin(), steps.rend(), [&](const PlannedStep& step) {
    return actions_[step.action].kind == ActionKind::kMove;
  });
  if (move == steps.rend()) {
    return log_failure(steps.back().action,
                       {kNotRenamed, {{"name", name_of(place_)}, {"cause", result.reason}}});
  }
  const std::string_view folder = folder_of(target);
  if (const auto obstacle = file_in_the_way(folder)) return log_failure(move->action, *obstacle);
  const bool has_folder = result.step != LedgerMoveResult::Step::kMakeFolder;
  log_failure(move->action, {has_folder ? kNotMoved : kFolderNotMade,
                             {{"name", name_of(has_folder ? place_ : folder)}, {"cause", result.reason}}});
}

bool FileActions::set_leading_tags() {
  return set_tags_before(std::ranges::find_if(actions_, moves_the_file) - actions_.begin());
}

bool FileActions::set_tags_before(size_t end) {
  for (size_t i = 0; i < end && !is_done_; ++i) {
    if (actions_[i].kind == ActionKind::kTag && !logs_[i]) set_tags(i);
  }
  return !is_done_;
}

void FileActions::set_tags(size_t action) {
  if (file_.is_only_along) return log(action, place_, ActionStatus::kSkipped, {{"reason", "tags unchanged"}});
  try {
    const std::vector<std::string> before = read_file_tags(place_);
    const std::vector<std::string> after = actions_[action].tags.applied_to(before);
    if (after == before) return log(action, place_, ActionStatus::kSkipped, {{"reason", "tags unchanged"}});
    replace_file_tags(place_, after);
    log(action, place_, ActionStatus::kSuccess,
        {{"before", json::to_json_value(before)}, {"after", json::to_json_value(after)}});
  } catch (const Error& error) {
    log_failure(action, error.sentence());
  }
}

void FileActions::log(size_t action, std::string path, ActionStatus status, json::Value::Object details) {
  logs_[action] = {std::move(path), actions_[action].action.action_type, status, std::move(details)};
}

void FileActions::log_failure(size_t action, const Sentence& error) {
  if (!file_facts(place_) && errno == ENOENT) {  // Somebody has renamed or taken it while this was under way.
    is_gone_ = is_done_ = true;
    return;
  }
  log(action, file_.path, ActionStatus::kFailed, error_details(error));
  if (!actions_[action].action.continue_on_error) is_done_ = true;
}

bool FileActions::has(ActionStatus status) const {
  return std::ranges::any_of(logs_, [&](const auto& entry) { return entry && entry->status == status; });
}

void FileActions::add_to(RuleRunResult& result) {
  if (is_gone_) {
    ++result.files.missing;
    result.missing_paths.push_back(file_.path);
  }
  result.files.processed += has(ActionStatus::kSuccess);
  if (has(ActionStatus::kSuccess)) result.changed_paths.push_back(file_.path);
  result.files.failed += has(ActionStatus::kFailed);
  result.files.skipped +=
      has(ActionStatus::kSkipped) && !has(ActionStatus::kSuccess) && !has(ActionStatus::kFailed);
  for (auto& entry : logs_) {
    if (entry) result.action_logs.push_back(std::move(*entry));
  }
  if (place_ != file_.path) result.moves.push_back({file_.path, place_});
}

}  // namespace quorva::rules
