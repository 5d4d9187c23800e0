// Where the events of all Spaces wait for the two threads that handle them: one runs the rules, and one
// reads. Those who add never wait: above 100,000 waiting paths, events are dropped and counted. Any thread
// may call.
#pragma once

#include <array>
#include <condition_variable>
#include <cstdint>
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
  void tell_watch_began(const std::string& space_id);  // Before anything else that waits for it.
  // Both stop the events of that Space that are being handled. What waits for it goes on waiting until it is
  // opened again; or it is dropped.
  void pause(const std::string& space_id);
  void close(const std::string& space_id);
  // For those events to end; but not for long, should a disk hang.
  void wait_until_done_with(const std::string& space_id);

  void add(const std::string& space_id, const TreeEvent& event);
  void count_overflow();
  bool holds(const std::string& space_id, const std::string& path) const;  // Its rules are still to run.
  // Files that will be read, with the one that is being read. Not while the Space is paused.
  bool has_unread(const std::string& space_id) const;
  void put_off(const SpaceEvent& taken);  // Its file comes again as an arrival.
  // Nothing was done about it, or it is for the other thread now.
  void put_back(const SpaceEvent& taken);

  WaitingFiles waiting_files() const;          // The arrivals, with those that are being handled.
  void bring_back(const WaitingFiles& files);  // Before their Spaces are opened.

  // Whether anything waits in a Space that is open, or is being handled; and sleeps until then. False when
  // the run is stopped before.
  bool has_work() const;
  bool wait_for_work(const Run& run);

  // Waits for the event that is due first; nothing when the run is stopped before. The one that was taken
  // last for that work counts as being handled until this is called again.
  std::optional<SpaceEvent> take(const Run& run, Work work = Work::kRules);

  uint64_t depth() const;  // Without paused Spaces.
  uint64_t dropped() const;

 private:
  struct Lane {
    Debouncer waiting;
    Run run;  // Stopped while it is paused.
    uint64_t number = 0;
  };
  using Lanes = std::map<std::string, Lane>;
  struct Taker {
    std::optional<SpaceEvent> handled;
    std::optional<Run> nap;  // Until `nap_end`. Stopping it wakes them.
    SteadyTime nap_end;
  };

  Lane* lane_of(const SpaceEvent& taken);
  Lanes::iterator first_due(Work work);
  void wake_takers(const Lane& lane);
  bool is_at_work() const;
  uint64_t count_waiting() const;
  bool has_room(const std::string& space_id);

  const Run life_;
  mutable std::mutex mutex_;
  Lanes lanes_;
  uint64_t lanes_so_far_ = 0;
  std::array<Taker, 2> takers_;  // By their work.
  std::condition_variable handled_;
  std::optional<Run> lull_;  // Of whoever waits for work. Stopping it wakes them.
  uint64_t dropped_ = 0;
  uint64_t dropped_in_burst_ = 0;
};

}  // namespace quorva::spaces
