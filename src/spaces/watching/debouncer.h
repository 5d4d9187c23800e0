// Debounces the events of one Space: a path is due four seconds after its last event, a deletion after five,
// and what counts is the outcome. An arrival stays an arrival when it is written to or renamed; a file that
// is deleted and made anew, as editors save, is one arrival; a rename to an ignored name is a deletion.
//
// It has no thread and no clock: it is fed events and the time. What is due stays here until it is taken, so
// a backlog never hands out a path that has changed since. That holds for files that wait to be read, too:
// what happens to them meanwhile makes them wait for their rules once more.
#pragma once

#include <chrono>
#include <deque>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/clock.h"
#include "os/watch.h"

namespace quorva::spaces {

inline constexpr std::chrono::seconds kDebounceTime{4};

// A model may think for a minute about a file, so whoever reads takes from a line of their own.
enum class Work { kRules, kReading };

struct WatchEvent {
  // kIndex is an arrival. kWatchBegun has no path: folders may have moved before. The last is a file about
  // which all is done but reading it.
  enum class Kind { kIndex, kModified, kDelete, kRename, kFolderRename, kWatchBegun, kUnread };
  Kind kind;
  std::string path;
  std::string from = {};     // Of a rename, and of a file that is only to be read after one.
  bool was_written = false;  // Before or after its rename.
  WallTime seen_at = {};     // When its last event was read.
  bool was_gone = false;     // Its path, meanwhile: this is no file that was saved as a new one.
  // Of a file whose rules work with what a model finds in it.
  enum class Reading { kNotAsked, kAsked, kDone } reading = Reading::kNotAsked;
};

bool is_arrival(const WatchEvent& event);     // Or a file that got another name.
bool is_remembered(const WatchEvent& event);  // The next start goes on with it.

class Debouncer {
 public:
  struct Now {
    SteadyTime steady;
    WallTime wall;
  };

  void add(const TreeEvent& event, Now now);
  // A file that was taken too early comes again as an arrival, unless it has left meanwhile.
  void put_off(const std::string& path, Now now);
  // One that was taken, and about which nothing was done. What has happened to its path since counts more.
  void put_back(WatchEvent event, Now now);

  std::optional<SteadyTime> next_due(Work work = Work::kRules) const;  // Reading is due at once.
  WatchEvent take(Work work = Work::kRules);                           // The one that is due first.

  std::vector<std::string> arrivals() const;  // In the order in which they are due.

  size_t size() const { return waiting_.size() + folder_renames_.size(); }
  bool holds(std::string_view path) const;  // For its rules.

 private:
  struct Waiting {
    WatchEvent event;
    bool name_was_free = false;  // Then the index has nothing to forget when the file leaves it again.
  };
  using List = std::multimap<SteadyTime, Waiting>;  // By the times at which they are due; the unread last.

  void arrive(const std::string& path, bool name_was_free, Now now);
  void write(const std::string& path, Now now);
  void remove(const std::string& path, Now now);
  void move(const std::string& from, const std::string& to, Now now);
  void move_folder(const std::string& from, const std::string& to, Now now);

  std::optional<Waiting> take_out(const std::string& path);
  void put(Waiting waiting, Now now);
  void tell_loss_of(const Waiting& lost, Now now);
  void delete_unless_taken(const std::string& path, Now now);

  List waiting_;
  std::map<std::string_view, List::iterator> by_path_;  // The keys lie in `waiting_`.
  // Due at once: the paths of all that waits have followed them already, and the index must be first. With
  // the begin of the watch, which may tell of more.
  std::deque<WatchEvent> folder_renames_;
};

}  // namespace quorva::spaces
