// Tells the pages, the log and the usage events what the automations did with a file. For one thread, but for
// early_news().
#pragma once

#include <chrono>
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "base/clock.h"
#include "bridge/events.h"
#include "rules/run/results.h"
#include "spaces/list/space.h"
#include "spaces/on_change/bursts.h"
#include "spaces/on_change/events.h"
#include "spaces/on_change/loop_table.h"

namespace quorva::spaces {

enum class SkipReason {
  kSpaceNotOnChange,
  kNoRules,
  kSubfoldersOff,
  kReservedFolder,
  kPlacedByQuorva,
  kNoEnabledRules
};

class OnChangeReports {
 public:
  explicit OnChangeReports(Events& events) : events_(events) {}

  void skipped(const Space& space, SkipReason reason, const Run& run);  // Each reason once for each Space.
  void loop_stopped(const Space& space, const std::string& path, const PlacedFileIdentity& identity,
                    uint32_t passes, const Run& run);
  void waited(std::chrono::nanoseconds time, const Run& run);

  struct Effort {
    SteadyTime begin;
    uint32_t passes = 0;  // Of the loop protection.
  };
  void ran(const Space& space, const std::string& path, const rules::RulesRunResult& ran,
           const Bursts::Burst& burst, Effort effort, const Run& run);

  // What has just run before the first page could hear of it: the last news of each Space. Told once, and
  // from any thread.
  std::vector<AutomationRan> early_news();

 private:
  void tell_pages(const Space& space, const std::string& path, const rules::RulesRunResult& ran,
                  const Bursts::Burst& burst);

  Events& events_;
  std::set<std::pair<std::string, SkipReason>> skips_;

  std::mutex mutex_;  // For the next.
  bool has_page_ = false;
  std::map<std::string, std::pair<SteadyTime, AutomationRan>> early_news_;  // By the ids of their Spaces.
};

}  // namespace quorva::spaces
