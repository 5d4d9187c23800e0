// Makes the index true to what nobody has told of the files of a Space: what happened before its watch began
// or while events were lost, and which files lay in a folder that was moved in or out as a whole. Files that
// came are no arrivals, and no rule runs on them. Any thread may call.
#pragma once

#include <map>
#include <mutex>
#include <string>

#include "base/task.h"
#include "bridge/events.h"
#include "db/engine/database.h"
#include "spaces/list/space_state.h"

namespace quorva::spaces {

class MissedChanges {
 public:
  MissedChanges(Database& db, const SpaceState& spaces, Events& events)
      : db_(db), spaces_(spaces), events_(events) {}

  void look_for(const std::string& space_id, const std::string& folder);  // Soon, on the thread of the next.
  void keep_looking(const Run& run);                                      // Until it is stopped.

 private:
  using Folders = std::map<std::string, std::string>;  // By the ids of their Spaces.
  Folders wait_for_folders(const Run& run);
  void look_over(const Folders& folders, const Run& run);

  Database& db_;
  const SpaceState& spaces_;
  Events& events_;
  std::mutex mutex_;
  Folders folders_;
  Run nap_;  // Of keep_looking(). Stopping it wakes that.
};

}  // namespace quorva::spaces
