// The runs of rules that are under way. Two may go on at once only when they share no rule and neither's
// folder lies in the other's; and none while an undo puts files back.
//
//   const auto guard = guards.acquire_automation_run_guard(db, rule_ids, folder);
//   return run_rules_in_order(db, rule_ids, input, run);
//
// What is returned stands for the run, which is over when its last copy goes. Any thread may ask.
#pragma once

#include <chrono>
#include <condition_variable>
#include <list>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "base/task.h"
#include "db/engine/database.h"

namespace quorva::rules {

class AutomationGuards {
 public:
  using Guard = std::shared_ptr<void>;

  // For what a person starts: throws Error with the reason when it can't start now. It goes before what
  // starts by itself, and waits a moment for such a run that is under way.
  [[nodiscard]] Guard acquire_automation_run_guard(const Database& db, std::vector<std::string> rule_ids,
                                                   std::optional<std::string> folder);

  // For what starts by itself: waits as long as it takes.
  struct Waited {
    Guard guard;  // Empty when the run was stopped first.
    std::chrono::nanoseconds waited{0};
  };
  [[nodiscard]] Waited wait_for_undo_then_guard(const Database& db, std::vector<std::string> rule_ids,
                                                std::optional<std::string> folder, const Run& run);

 private:
  struct Entry {
    std::vector<std::string> rule_ids;
    std::optional<std::string> folder;
    bool is_unattended = false;

    bool shares_rule_with(const Entry& other) const;
    bool shares_folder_with(const Entry& other) const;
  };
  // Both with the lock held.
  const Entry* obstacle_to(const Entry& entry) const;  // A person's run before any other; null for none.
  Guard guard_for(std::list<Entry>::iterator place, std::shared_ptr<void> file_operation);

  std::mutex mutex_;
  std::condition_variable run_ended_;
  std::list<Entry> running_;
};

}  // namespace quorva::rules
