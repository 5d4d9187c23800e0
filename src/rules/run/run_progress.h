// How far a preview or a run of one rule is. Only work that a page has named tells that: nobody waits for the
// rest.
#pragma once

#include <cstdint>
#include <string>

#include "base/task.h"
#include "bridge/events.h"
#include "json/record.h"

namespace quorva::rules {

enum class RunPhase { kChecking, kBackup, kChanging };

struct RuleProgress {
  std::string task_id;
  RunPhase phase = RunPhase::kChecking;
  uint64_t processed = 0;  // Files.
  uint64_t total = 0;
  static const json::Record record;
};
inline constexpr Event<RuleProgress> kRuleProgress{"rule-progress"};

void report_progress(const Run& run, RunPhase phase, uint64_t processed, uint64_t total);

}  // namespace quorva::rules

namespace quorva {

template <>
inline constexpr auto json::names_of<rules::RunPhase> =
    json::names<rules::RunPhase>({{rules::RunPhase::kChecking, "checking"},
                                  {rules::RunPhase::kBackup, "backup"},
                                  {rules::RunPhase::kChanging, "changing"}});

}  // namespace quorva
