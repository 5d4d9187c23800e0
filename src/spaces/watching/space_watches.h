// The watch of each Space, and why one has none. A folder that is gone (moved, deleted, unmounted, not
// mounted yet) is looked for until it is back; what came meanwhile is no arrival. Any thread may call.
#pragma once

#include <future>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "base/phrase.h"
#include "bridge/events.h"
#include "db/engine/database.h"
#include "os/file_facts.h"
#include "os/watch.h"
#include "spaces/watching/event_queue.h"
#include "spaces/watching/missed_changes.h"
#include "spaces/watching/status.h"

namespace quorva::spaces {

class SpaceWatches {
 public:
  SpaceWatches(Database& db, EventQueue& queue, MissedChanges& missed, Events& events)
      : db_(db), queue_(queue), missed_(missed), events_(events) {}

  // Changes nothing for Spaces that are started. Never fails: the status tells the reason. Waits only a
  // moment for the disks: a share whose server is gone can take for ever, and is watched once it answers.
  using Folders = std::map<std::string, std::string>;  // By the ids of their Spaces.
  void start_space_watchers(const Folders& folders);
  // Nothing of this Space is filed or indexed after these. What waits for that goes on waiting for the next
  // start, or is dropped.
  void pause_space_watcher(const std::string& id);
  void stop_space_watcher(const std::string& id);
  bool has_problem(const std::string& id) const;

  // Until the run is stopped. It also notices what sends no event: a parent that is renamed, and a disk that
  // is mounted on top.
  void keep_looking(const Run& run);

  void add_to(WatcherStatus& status) const;

 private:
  struct Watch {
    std::string folder;
    std::unique_ptr<TreeWatch> tree = nullptr;
    FileFacts root = {};
    std::future<void> answer = {};  // Of the disk, which was asked for the folder when the Space was started.

    bool has_answer() const { return answer.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }
  };
  struct Problem {
    Sentence reason;
    bool may_pass = false;  // By itself, so it is tried again.
    bool operator==(const Problem& other) const {
      return reason.text == other.reason.text && may_pass == other.may_pass;
    }
  };

  void end(const std::string& id);
  void begin(const std::string& id, Watch& watch);
  std::optional<Problem> open_tree(Watch& watch);
  void hear(const std::string& id, const std::string& folder, const TreeEvent& event);
  void look_at(const std::string& id, const std::string& folder);
  Run::Milliseconds time_to_next_look() const;
  std::optional<Problem> problem_of(const std::string& id) const;
  void set_problem(const std::string& id, std::optional<Problem> problem);

  Database& db_;
  EventQueue& queue_;
  MissedChanges& missed_;
  Events& events_;

  // For the next two, and never held while the disk is asked.
  mutable std::mutex status_mutex_;
  std::map<std::string, std::optional<Problem>> problems_;  // An entry for each started Space.
  Run nap_;                                                 // Of keep_looking(). Stopping it wakes that.

  std::mutex mutex_;
  std::map<std::string, Watch> watches_;  // Last: their threads use all of the above until they end.
};

}  // namespace quorva::spaces
