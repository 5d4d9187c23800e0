/*
 * Keeps a list of the runs under way and lets a new one start only when nothing in the list stands
 * in its way. Both entry points begin a file operation first, then check the list under the mutex,
 * and return a guard whose end removes the entry and wakes those who wait. A person's run is
 * listed while it still waits, an unattended one only once its way is clear.
 */
#include "rules/run/automation_guard.h"

#include <algorithm>

#include "base/log.h"
#include "base/paths.h"
#include "files/move/running_operations.h"
#include "rules/run/run_phrases.h"

namespace quorva::rules {
namespace {

// Between two looks at the list by an unattended run, which waits on its Run, so that a stop can
// end the pause.
constexpr std::chrono::milliseconds kPause{250};

}  // namespace

bool AutomationGuards::Entry::shares_rule_with(const Entry& other) const {
  return std::ranges::find_first_of(rule_ids, other.rule_ids) != rule_ids.end();
}

// A run without a folder shares none, so then only its rules can collide.
bool AutomationGuards::Entry::shares_folder_with(const Entry& other) const {
  return folder && other.folder && (is_within(*folder, *other.folder) || is_within(*other.folder, *folder));
}

// An entry that is listed already must not block itself, hence the comparison of addresses.
const AutomationGuards::Entry* AutomationGuards::obstacle_to(const Entry& entry) const {
  const Entry* unattended = nullptr;
  for (const Entry& other : running_) {
    if (&other == &entry || !(entry.shares_rule_with(other) || entry.shares_folder_with(other))) continue;
    if (!other.is_unattended) return &other;
    unattended = &other;
  }
  return unattended;
}

// The iterator stays valid while other entries come and go, as std::list promises. The deleter
// takes the mutex, so the last copy of a guard must not go while it is held, nor after this object
// is gone.
AutomationGuards::Guard AutomationGuards::guard_for(std::list<Entry>::iterator place,
                                                    std::shared_ptr<void> file_operation) {
  // The file operation ends with the function that holds it, after the entry has gone.
  return Guard(&*place, [this, place, file_operation = std::move(file_operation)](void*) {
    const std::lock_guard lock(mutex_);
    running_.erase(place);
    run_ended_.notify_all();
  });
}

AutomationGuards::Guard AutomationGuards::acquire_automation_run_guard(const Database& db,
                                                                       std::vector<std::string> rule_ids,
                                                                       std::optional<std::string> folder) {
  const auto operation = begin_file_operation(db, FileOperationKind::kAutomation);
  std::unique_lock lock(mutex_);
  // Entered before it waits, so that the next file of a burst finds it in its way.
  const auto place = running_.insert(running_.end(), {std::move(rule_ids), std::move(folder)});
  const Entry* obstacle = nullptr;
  // Only an unattended run is worth waiting for; a person's ends the wait at once. After a
  // timeout, obstacle still holds what the last check found.
  run_ended_.wait_for(lock, kWaitForUnattended, [&] {
    obstacle = obstacle_to(*place);
    return !obstacle || !obstacle->is_unattended;
  });
  if (!obstacle) return guard_for(place, operation);

  // Has to be worked out before the erase, which ends the entry that place refers to.
  const bool is_same_rule = place->shares_rule_with(*obstacle);
  running_.erase(place);
  log_warn("Refused an automation run: {}", is_same_rule ? "same_rule" : "same_folder");
  throw Error(is_same_rule ? kRuleRuns : kFolderIsBusy);
}

AutomationGuards::Waited AutomationGuards::wait_for_undo_then_guard(const Database& db,
                                                                    std::vector<std::string> rule_ids,
                                                                    std::optional<std::string> folder,
                                                                    const Run& run) {
  auto [operation, waited] = wait_for_undo_then_begin(db, FileOperationKind::kAutomation, run);
  const Entry entry{std::move(rule_ids), std::move(folder), true};
  while (operation) {
    // The check and the insertion share one lock, or two runs could both find the way clear. The
    // lock is gone again before the pause.
    if (const std::lock_guard lock(mutex_); !obstacle_to(entry))
      return {guard_for(running_.insert(running_.end(), entry), operation), waited};
    if (!run.wait_for(kPause)) break;
    // Adds to the time spent on the undo: three full pauses make 750 ms more.
    waited += kPause;
  }
  return {nullptr, waited};
}

}  // namespace quorva::rules
