// The Spaces and their watchers, kept in step: when one of these returns, the watcher has followed the list.
// Any thread may call. A refused change throws Error; a watcher that cannot start never does.
#pragma once

#include <filesystem>
#include <string>

#include "db/engine/database.h"
#include "spaces/list/space_state.h"
#include "spaces/on_change/leftovers.h"
#include "spaces/watching/status.h"

namespace quorva::spaces {

class Spaces {
 public:
  Spaces(const std::filesystem::path& data_folder, Database& db);

  const SpaceState& list() const { return list_; }
  WatcherStatus watcher_counters() const { return {}; }

  void hand_leftovers_to(LeftoverTaker taker) { leftovers_ = std::move(taker); }  // Before watching starts.

  Space create_space(Space wanted);  // Answers the Space that has this folder, if one does.
  void update_space(const Space& space);
  void set_paused(const std::string& id, bool paused);
  void delete_space(const std::string& id);  // Its files stay, and the index forgets them.

 private:
  Database& db_;
  SpaceState list_;
  LeftoverTaker leftovers_;
};

}  // namespace quorva::spaces
