// One run of one stored rule over some files.
#pragma once

#include <string>

#include "rules/run/results.h"
#include "rules/run/rule_plan.h"

namespace quorva::rules {

// A broad run changes at least 200 files, and more than half of those that it looked at.
enum class IfBroad { kAskFirst, kRun };

// The caller holds a guard of automation_guard.h. What goes wrong with single files is told in the result.
// An Error, or Stopped, means that nothing was changed: the rule is unknown or turned off, a folder is
// protected, a pattern is too slow, renamed files would share a name, or History can't be written. A stop
// that comes while files are changed ends the run between two of them, with the result so far.
RuleRunResult run_automation(Database& db, const std::string& rule_id, const RuleInput& input,
                             IfBroad if_broad, const Run& run);

}  // namespace quorva::rules
