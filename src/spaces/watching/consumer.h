// The one thread that handles the events of all Spaces, one after another. No rule waits for a model that it
// doesn't need: files are read when nothing else is due.
#pragma once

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

  void consume(const Run& run);              // Until it is stopped. No event's failure ends it.
  void add_to(WatcherStatus& status) const;  // From any thread.

 private:
  void learn_names_of_arrivals();
  void handle_watch_event(const SpaceEvent& taken);
  void wait_for_own_moves(const SpaceEvent& taken);
  void handle_change(const SpaceEvent& taken);
  void handle_unread(const SpaceEvent& taken);
  void handle_delete(const SpaceEvent& taken);
  void handle_rename(const SpaceEvent& taken);
  std::optional<ChangedFile> file_of(const SpaceEvent& taken) const;
  void tell_outcome(FileIndexing::Outcome outcome, const SpaceEvent& taken, const ChangedFile& file);
  bool run_automations(const SpaceEvent& taken, ChangedFile& file);  // False when it was put off.
  void set_currently_indexing(std::optional<std::string> path);

  Database& db_;
  const SpaceState& spaces_;
  EventQueue& queue_;
  FileIndexing& indexing_;
  OnChangeAutomations& automations_;
  Events& events_;
  UnfinishedFiles unfinished_;
  SavedFiles saved_;
  SteadyTime names_learned_;

  std::atomic<uint64_t> files_indexed_ = 0;
  mutable std::mutex mutex_;  // For the next.
  std::optional<std::string> currently_indexing_;
};

}  // namespace quorva::spaces
