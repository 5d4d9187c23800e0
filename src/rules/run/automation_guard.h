// The runs of rules that are under way. Two may go on at once only when they share no rule and neither's
// folder lies in the other's; and none while an undo puts files back.
//
//   const auto guard = guards.acquire_automation_run_guard(db, rule_ids, folder);
//   return run_rules_in_order(db, rule_ids, input, run);
//
// What is returned stands for the run, which is over when its last copy goes. Any thread may ask.
#pragma once

#include <chrono>
#include <list>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "base/task.h"
#include "db/engine/database.h"

namespace quorva::rules {

class AutomationGuards {
 public:
  using Guard = std::shared_ptr<void>;

  // For what a person starts: throws Error with the reason when it can't start now.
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
  };
  enum class Refusal { kSameRule, kSameFolder };
  std::variant<Guard, Refusal> enter(const Entry& entry, const std::shared_ptr<void>& file_operation);

  std::mutex mutex_;
  std::list<Entry> running_;
};

}  // namespace quorva::rules
