// Handles the events of all Spaces, one after another. A thread of its own reads the files, so no rule waits
// for a model that it doesn't need.
#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <mutex>
#include <optional>
#include <string>

#include "spaces/on_change/automations.h"
#include "spaces/watching/event_queue.h"
#include "spaces/watching/indexing.h"
#include "spaces/watching/saved_files.h"
#include "spaces/watching/status.h"

namespace quorva::spaces {

class WatchEventConsumer {
 public:
  WatchEventConsumer(Database& db, const SpaceState& spaces, EventQueue& queue, FileIndexing& indexing,
                     OnChangeAutomations& automations, Events& events);

  // Until it is stopped. No event's failure ends it. One thread for each work.
  void consume(const Run& run, Work work);
  void add_to(WatcherStatus& status) const;  // From any thread.

 private:
  void handle_watch_event(const SpaceEvent& taken);
  void wait_for_own_moves(const SpaceEvent& taken);
  void handle_change(const SpaceEvent& taken);
  void handle_delete(const SpaceEvent& taken);
  void handle_rename(const SpaceEvent& taken);
  std::optional<ChangedFile> file_of(const SpaceEvent& taken) const;
  bool run_automations(const SpaceEvent& taken, ChangedFile& file);  // False when it was put off.
  void read_later(const SpaceEvent& taken, const std::string& path, const std::string& moved_from = "");
  void read(const SpaceEvent& taken);
  void tell_outcome(FileIndexing::Outcome outcome, const SpaceEvent& taken, const ChangedFile& file);
  void set_current(Work work, std::optional<std::string> path);

  Database& db_;
  const SpaceState& spaces_;
  EventQueue& queue_;
  FileIndexing& indexing_;
  OnChangeAutomations& automations_;
  Events& events_;
  UnfinishedFiles unfinished_;
  SavedFiles saved_;

  std::atomic<uint64_t> files_indexed_ = 0;
  mutable std::mutex mutex_;                           // For the next.
  std::array<std::optional<std::string>, 2> current_;  // Files, by what is done with them.
};

}  // namespace quorva::spaces
