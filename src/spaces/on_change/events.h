// What the pages hear of automations that ran by themselves.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "base/phrase.h"
#include "bridge/events.h"
#include "spaces/list/space.h"

namespace quorva::spaces {

struct WatchedFile {
  std::string path;
  std::string space_id;
  static const json::Record record;
};
inline constexpr Event<WatchedFile> kRulesRan{"watcher-rules-ran"};  // Also when none matched.

struct AutomationRan {
  std::string space_id;
  std::string space_name;
  // The files that came close together have common entries in History, one for each rule that moved some.
  std::string session_id;       // The last one.
  int32_t files_processed = 0;  // Just now, by each rule.
  int32_t rule_count = 0;
  int32_t file_count = 0;                             // That an undo of all these entries takes back.
  std::vector<std::string> earlier_session_ids = {};  // Oldest first.
  std::string file_path = {};                         // Where the last one lies now.
  bool are_renamed = false;                           // And all of them still lie in their folders.
  static const json::Record record;
};
inline constexpr Event<AutomationRan> kAutomationRan{"watcher-automation-ran"};

struct AutomationFailed {
  std::string space_id;
  std::string space_name;
  std::string file_name;
  Sentence error;
  static const json::Record record;
};
inline constexpr Event<AutomationFailed> kAutomationFailed{"watcher-automation-failed"};

struct AutomationLoopStopped {
  std::string space_id;
  std::string space_name;
  std::string file_name;
  uint32_t passes = 0;
  static const json::Record record;
};
inline constexpr Event<AutomationLoopStopped> kAutomationLoopStopped{"watcher-automation-loop-stopped"};

void emit_automation_failed(Events& events, const Space& space, const std::string& path, Sentence error);
void emit_automation_loop_stopped(Events& events, const Space& space, const std::string& path);

}  // namespace quorva::spaces
