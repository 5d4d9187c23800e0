#include "rules/run/run_progress.h"

namespace quorva::rules {

const json::Record RuleProgress::record{
    "RuleProgress",
    json::field("taskId", &RuleProgress::task_id),
    json::field("phase", &RuleProgress::phase),
    json::field("processed", &RuleProgress::processed),
    json::field("total", &RuleProgress::total),
};

void report_progress(const Run& run, RunPhase phase, uint64_t processed, uint64_t total) {
  constexpr std::chrono::milliseconds kAtMostEvery{100};
  if (run.task_id().empty()) return;
  report(run, kRuleProgress, {run.task_id(), phase, processed, total}, kAtMostEvery);
}

}  // namespace quorva::rules
