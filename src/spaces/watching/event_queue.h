// Where the events of all Spaces wait for the one thread that handles them. Those who add never wait: above
// 100,000 waiting paths, events are dropped and counted. Any thread may call.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <map>
#include <mutex>
#include <optional>
#include <string>

#include "base/task.h"
#include "spaces/watching/debouncer.h"

namespace quorva::spaces {

struct SpaceEvent {
  std::string space_id;
  WatchEvent event;
  Run run;  // Stopped when its Space is no longer watched.
};

class EventQueue {
 public:
  explicit EventQueue(Run life) : life_(std::move(life)) {}

  void open(const std::string& space_id);
  // Drops what waits for that Space, and stops the event of it that is being handled.
  void close(const std::string& space_id);
  // For that event to end; but not for long, should a disk hang.
  void wait_until_done_with(const std::string& space_id);

  void add(const std::string& space_id, const TreeEvent& event);
  void count_overflow();
  void put_off(const SpaceEvent& taken);

  // Waits for the event that is due first; nothing when the run is stopped before. The one that was taken
  // last counts as being handled until this is called again.
  std::optional<SpaceEvent> take(const Run& run);

  uint64_t depth() const;
  uint64_t dropped() const;

 private:
  struct Lane {
    Debouncer waiting;
    Run run;
  };
  using Lanes = std::map<std::string, Lane>;

  Lanes::iterator first_due();
  uint64_t count_waiting() const;
  bool has_room(const std::string& space_id);

  const Run life_;
  mutable std::mutex mutex_;
  Lanes lanes_;
  std::optional<std::string> being_handled_;  // The id of its Space.
  std::condition_variable handled_;
  std::optional<Run> nap_;  // Of the taker, who sleeps until `nap_end_`. Stopping it wakes them.
  SteadyTime nap_end_;
  uint64_t dropped_ = 0;
  uint64_t dropped_in_burst_ = 0;
};

}  // namespace quorva::spaces
