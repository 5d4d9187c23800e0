// Makes the index true to what nobody has told of the files of a Space: what happened before its watch began
// or while events were lost, and which files lay in a folder that was moved in or out as a whole. Files that
// came are no arrivals: no rule runs on them before the person says so, and only their words are read. It
// also brings readings to their end that the end of the program has cut off. Any thread may call.
#pragma once

#include <deque>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "base/task.h"
#include "bridge/events.h"
#include "knowledge/reading/begun_readings.h"
#include "knowledge/reading/ingestion.h"
#include "spaces/list/space_state.h"

namespace quorva::spaces {

class MissedChanges {
 public:
  MissedChanges(Ingestion& ingestion, std::string device_id, const SpaceState& spaces, Events& events)
      : ingestion_(ingestion),
        db_(ingestion.database()),
        device_id_(std::move(device_id)),
        spaces_(spaces),
        events_(events),
        cut_off_(begun_readings(db_)) {}

  // Soon, on the thread of the next. Edits are looked for only when a watch has just begun: later ones are
  // told.
  void look_for(const std::string& space_id, const std::string& folder,
                std::optional<WallTime> watched_since = std::nullopt);
  void look_into(const std::string& space_id, const std::string& folder, const std::string& moved_in);
  // After a repair of the index: also what came since the watch began.
  void read_what_is_lost(const std::vector<Space>& watched);
  void keep_looking(const Run& run);  // Until it is stopped.
  // All that has come to these Spaces so far was handled, or waits. What the next start finds to be newer
  // came while nobody watched.
  void note_as_heard(const std::vector<Space>& watched);

 private:
  struct Folder {
    std::string path;
    std::optional<WallTime> watched_since;
    bool is_newly_watched = false;
    bool has_lost_rows = false;
    std::vector<std::string> moved_in;  // Folders below it.
  };
  struct UnreadFile {
    std::string space_id;
    std::string path;
  };
  using Folders = std::map<std::string, Folder>;                            // By the ids of their Spaces.
  Folder& ask_for(const std::string& space_id, const std::string& folder);  // The mutex is held.
  Folders wait_for_folders(const Run& run);
  void look_over(const Folders& folders, const Run& run);
  void learn_files_of(const std::string& space_id, const Folder& folder, bool is_wanted,
                      std::optional<WallTime> heard_until, const Run& run);
  void remember_missed(const std::string& space_id, const std::vector<std::string>& paths);
  void read_words(const Run& run);
  void finish_readings(const Run& nap, const Run& run);
  bool may_finish_reading(const std::string& folder) const;
  bool may_read_files_of(const std::string& space_id) const;

  Ingestion& ingestion_;
  Database& db_;
  const std::string device_id_;
  const SpaceState& spaces_;
  Events& events_;
  std::mutex mutex_;
  Folders folders_;
  std::map<std::string, WallTime> watched_since_;  // By the ids of their Spaces.
  Run nap_;                                        // Of keep_looking(). Stopping it wakes that.
  bool has_new_begun_ = false;
  // These are for keep_looking() alone, which reads while nothing else is asked.
  std::deque<UnreadFile> unread_;
  std::vector<std::string>
      cut_off_;  // Folders whose reading the last end of the program or damage has cut off.
};

}  // namespace quorva::spaces
