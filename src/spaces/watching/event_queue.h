// Where the events of all Spaces wait for the one thread that handles them. Those who add never wait: above
// 100,000 waiting paths, events are dropped and counted. Any thread may call.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <deque>
#include <map>
#include <mutex>
#include <optional>
#include <string>

#include "base/task.h"
#include "spaces/watching/debouncer.h"
#include "spaces/watching/waiting_files.h"

namespace quorva::spaces {

struct SpaceEvent {
  std::string space_id;
  WatchEvent event;
  Run run;            // Stopped when its Space is no longer watched.
  uint64_t lane = 0;  // A Space that gets another folder gets a new one.
};

class EventQueue {
 public:
  explicit EventQueue(Run life) : life_(std::move(life)) {}

  void open(const std::string& space_id);
  // Both stop the event of that Space that is being handled. What waits for it goes on waiting until it is
  // opened again; or it is dropped.
  void pause(const std::string& space_id);
  void close(const std::string& space_id);
  // For that event to end; but not for long, should a disk hang.
  void wait_until_done_with(const std::string& space_id);

  void add(const std::string& space_id, const TreeEvent& event);
  void count_overflow();
  bool holds(const std::string& space_id, const std::string& path) const;
  void put_off(const SpaceEvent& taken);   // Its file comes again as an arrival.
  void put_back(const SpaceEvent& taken);  // Nothing was done about it.
  // A model may think about it for a minute, so it comes once nothing else is due.
  void read_later(const SpaceEvent& taken, const std::string& path);

  WaitingFiles waiting_files() const;          // The arrivals, with the one that is being handled.
  void bring_back(const WaitingFiles& files);  // Before their Spaces are opened.

  // Whether anything waits in a Space that is open, or is being handled; and sleeps until then. False when
  // the run is stopped before.
  bool has_work() const;
  bool wait_for_work(const Run& run);

  WaitingFiles take_new_names();  // Of arrivals in Spaces that are open, each once.

  // Waits for the event that is due first; nothing when the run is stopped before. The one that was taken
  // last counts as being handled until this is called again.
  std::optional<SpaceEvent> take(const Run& run);

  uint64_t depth() const;  // Without paused Spaces.
  uint64_t dropped() const;

 private:
  struct Lane {
    Debouncer waiting;
    std::deque<std::string> unread;
    Run run;  // Stopped while it is paused.
    uint64_t number = 0;
  };
  using Lanes = std::map<std::string, Lane>;
  struct Handled {
    std::string space_id;
    uint64_t lane = 0;
    std::optional<std::string> arrival;  // Its path, if it is one.
  };

  Lane* lane_of(const SpaceEvent& taken);
  Lanes::iterator first_due();
  uint64_t count_waiting() const;
  bool has_room(const std::string& space_id);

  const Run life_;
  mutable std::mutex mutex_;
  Lanes lanes_;
  uint64_t lanes_so_far_ = 0;
  std::optional<Handled> being_handled_;
  std::condition_variable handled_;
  std::optional<Run> nap_;  // Of the taker, who sleeps until `nap_end_`. Stopping it wakes them.
  SteadyTime nap_end_;
  std::optional<Run> lull_;  // Of whoever waits for work. Stopping it wakes them.
  uint64_t dropped_ = 0;
  uint64_t dropped_in_burst_ = 0;
};

}  // namespace quorva::spaces
