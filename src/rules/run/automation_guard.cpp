#include "rules/run/automation_guard.h"

#include <algorithm>

#include "base/log.h"
#include "base/paths.h"
#include "files/move/running_operations.h"

namespace quorva::rules {
namespace {

constexpr std::chrono::milliseconds kPause{250};

}  // namespace

std::variant<AutomationGuards::Guard, AutomationGuards::Refusal> AutomationGuards::enter(
    const Entry& entry, const std::shared_ptr<void>& file_operation) {
  const std::lock_guard lock(mutex_);
  for (const Entry& other : running_) {
    if (std::ranges::find_first_of(entry.rule_ids, other.rule_ids) != entry.rule_ids.end())
      return Refusal::kSameRule;
    if (!entry.folder || !other.folder) continue;
    if (is_within(*entry.folder, *other.folder) || is_within(*other.folder, *entry.folder))
      return Refusal::kSameFolder;
  }
  const auto place = running_.insert(running_.end(), entry);
  // The file operation ends with the function that holds it, after the entry has gone.
  return Guard(&*place, [this, place, file_operation](void*) {
    const std::lock_guard lock(mutex_);
    running_.erase(place);
  });
}

AutomationGuards::Guard AutomationGuards::acquire_automation_run_guard(const Database& db,
                                                                       std::vector<std::string> rule_ids,
                                                                       std::optional<std::string> folder) {
  const auto entered = enter({std::move(rule_ids), std::move(folder)},
                             begin_file_operation(db, FileOperationKind::kAutomation));
  if (const Guard* guard = std::get_if<Guard>(&entered)) return *guard;
  const bool is_same_rule = std::get<Refusal>(entered) == Refusal::kSameRule;
  log_warn("Refused an automation run: {}", is_same_rule ? "same_rule" : "same_folder");
  throw Error(is_same_rule
                  ? "This automation is already running. Wait for that run to finish before starting it "
                    "again. Nothing was changed."
                  : "Another automation is already running in this folder. Wait for it to finish, then "
                    "run this one. Nothing was changed.");
}

AutomationGuards::Waited AutomationGuards::wait_for_undo_then_guard(const Database& db,
                                                                    std::vector<std::string> rule_ids,
                                                                    std::optional<std::string> folder,
                                                                    const Run& run) {
  auto [operation, waited] = wait_for_undo_then_begin(db, FileOperationKind::kAutomation, run);
  const Entry entry{std::move(rule_ids), std::move(folder)};
  while (operation) {
    const auto entered = enter(entry, operation);
    if (const Guard* guard = std::get_if<Guard>(&entered)) return {*guard, waited};
    if (!run.wait_for(kPause)) break;
    waited += kPause;
  }
  return {nullptr, waited};
}

}  // namespace quorva::rules
