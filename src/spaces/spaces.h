// The Spaces and their watchers, kept in step: when a change returns, the watcher has followed the list. Any
// thread may call. A refused change throws Error; a watcher that cannot start never does.
//
// A file's way: os/watch → watching/event_queue → watching/consumer → on_change/automations →
// watching/indexing
#pragma once

#include <atomic>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "base/phrase.h"
#include "base/task.h"
#include "bridge/events.h"
#include "db/engine/database.h"
#include "spaces/list/space_state.h"
#include "spaces/on_change/events.h"
#include "spaces/on_change/leftovers.h"
#include "spaces/on_change/notices.h"
#include "spaces/watching/status.h"

namespace quorva {
class Ingestion;
namespace rules {
class AutomationGuards;
}
}  // namespace quorva

namespace quorva::spaces {

inline constexpr Phrase kOtherFolder{
    "spaces.other_folder",
    "None of the files that Quorva knows from {before} is in {folder}. Choose "
    "the folder that has them, or add this one as a new folder."};

// What watching works with. All of it outlives the Spaces.
struct WatcherTools {
  Database& db;
  Ingestion& ingestion;
  rules::AutomationGuards& guards;
  Events& events;
  ShowNotification show_notification;
  std::string device_id;
  Run life;  // Stopping it ends every wait and reading.
};

class Spaces {
 public:
  Spaces(const std::filesystem::path& data_folder, const WatcherTools& tools);
  ~Spaces();  // After the threads that it was lent have ended.

  void hand_leftovers_to(LeftoverTaker taker);  // Before the next.
  // Watches the Spaces that want it. `in_background` lends it threads that run until `life` is stopped.
  using InBackground = std::function<void(std::string name, std::function<void(const Run&)> body)>;
  void start_watching(const InBackground& in_background);
  void stop_watching();  // Before the program ends. The next start goes on with what waits.

  const SpaceState& list() const { return list_; }
  WatcherStatus watcher_counters() const;
  std::vector<AutomationRan> early_news();  // See OnChangeReports.
  void read_what_is_lost();                 // After a repair of the index, which lacks what the files have.
  bool has_unread_files(const std::string& id) const;  // That came while it was watched, and will be read.

  // New files that came while the folder wasn't watched, and on which its rules would have run.
  std::vector<std::string> missed_files(const std::string& id) const;
  void forget_missed_files(const std::string& id);
  void file_missed_files();  // Of all folders that are watched, as if they came now.

  Space create_space(Space wanted);  // Answers the Space that has this folder, if one does.
  // With another folder, in place of one that is gone: that one was moved or renamed while nobody watched.
  // All that is known of it follows, and so do rules and the Spaces in it. Throws kOtherFolder when it isn't
  // the same one.
  void update_space(const Space& space);
  void set_paused(const std::string& id, bool paused);
  void delete_space(const std::string& id);  // Its files stay, and the index forgets them.

 private:
  struct WatcherState;
  void begin_change();
  void follow(const Space& space);
  void follow_moved_folder(const std::string& from, const Space& moved);
  void keep_remembering(const Run& run);
  void remember_waiting_files();  // For the next start: a kill leaves no time to do so.
  void note_as_heard();           // What has come so far.

  Database& db_;
  Events& events_;
  std::mutex changing_;  // So that watchers follow the changes in their order.
  SpaceState list_;
  const std::unique_ptr<WatcherState> watcher_;

  std::atomic<uint64_t> looks_ = 0;  // At what waits.
  std::mutex storing_;               // For the next.
  uint64_t stored_look_ = 0;
};

}  // namespace quorva::spaces
