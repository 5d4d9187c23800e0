#include <dirent.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/inotify.h>
#include <time.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <unordered_set>

#include "base/thread.h"
#include "os/file_facts.h"
#include "os/inotify.h"
#include "os/system_error.h"
#include "os/watch.h"

namespace quorva {
namespace {

using Kind = TreeEvent::Kind;
using Watch = Inotify::Watch;

// The kernel queues the halves of a move one by one. So long, and among so many events, the second may
// follow.
constexpr std::chrono::milliseconds kSecondHalfTime{50};
constexpr size_t kSecondHalfReach = 64;

constexpr std::chrono::seconds kLongestEnd{1};  // While others go on writing.

// By the clock that stamps files, which lags a little behind the exact one.
WallTime file_time_now() {
  timespec now{};
  clock_gettime(CLOCK_REALTIME_COARSE, &now);
  return WallTime(std::chrono::seconds(now.tv_sec) + std::chrono::nanoseconds(now.tv_nsec));
}

struct Listing {
  std::vector<std::string> folders;
  std::vector<std::string> others;
};

// Not files/read/walk: that lies above this room, and sorts every folder for nothing.
Listing list_folder(const std::string& folder) {
  Listing listing;
  const std::unique_ptr<DIR, int (*)(DIR*)> open(opendir(folder.c_str()), closedir);
  while (const dirent* entry = open ? readdir(open.get()) : nullptr) {
    const std::string_view name = entry->d_name;
    if (name == "." || name == "..") continue;
    bool is_folder = entry->d_type == DT_DIR;
    if (entry->d_type == DT_UNKNOWN) {
      is_folder = file_facts(folder + '/' + entry->d_name).value_or(FileFacts()).kind == FileKind::kFolder;
    }
    (is_folder ? listing.folders : listing.others).emplace_back(name);
  }
  return listing;
}

}  // namespace

class TreeWatch::Reader {
 public:
  Reader(const std::filesystem::path& folder, TreeChoice choice)
      : choice_(choice), inotify_(folder), bell_(eventfd(0, EFD_CLOEXEC)) {
    if (!bell_) throw WatchError(WatchError::Kind::kNoWatcher, system_error().sentence());
  }

  // Events come before looks: only when all are handled do the paths of the watches hold.
  void run(Listener listener) {
    tell_ = std::move(listener);
    looks_.push_back({inotify_.root()});
    while (!is_over_) {
      const WallTime now = file_time_now();
      if (!events_.empty() || inotify_.read_into(events_)) {
        handle_next_event();
        continue;
      }
      last_read_empty_ = now;
      looks_.empty() ? wait_for_events(-1) : take_next_look();
    }
    if (!is_gone_) tell_the_rest();
    inotify_.close();  // Or the watches would follow the folder into the trash.
  }

  void stop() {
    is_over_ = true;
    eventfd_write(bell_.get(), 1);
  }

 private:
  // A watched folder that is still to be listed, and all below it after that.
  struct Look {
    Watch folder;
    bool may_have_lost_folders = false;
    std::optional<WallTime> arrivals_since = {};  // Without it, no file is an arrival.
  };

  void wait_for_events(int milliseconds) {
    pollfd both[] = {{inotify_.descriptor(), POLLIN, 0}, {bell_.get(), POLLIN, 0}};
    poll(both, 2, milliseconds);
  }

  // What has happened before the end, also in folders that are new.
  void tell_the_rest() {
    const auto end = std::chrono::steady_clock::now() + kLongestEnd;
    while (std::chrono::steady_clock::now() < end) {
      if (!events_.empty() || inotify_.read_into(events_)) {
        handle_next_event();
        continue;
      }
      std::erase_if(looks_, [](const Look& look) { return !look.arrivals_since; });
      if (looks_.empty() || is_gone_) return;
      take_next_look();
    }
  }

  void handle_next_event() {
    const Inotify::Event event = std::move(events_.front());
    events_.pop_front();
    if (event.mask & IN_Q_OVERFLOW) {
      tell_({Kind::kOverflow});
      looks_.push_back({inotify_.root(), true, last_read_empty_});
    } else if (event.mask & (IN_DELETE_SELF | IN_MOVE_SELF | IN_UNMOUNT | IN_IGNORED)) {
      lose(event.folder);
    } else if (inotify_.knows(event.folder)) {
      handle_change(event);
    }
  }

  void lose(Watch folder) {
    if (folder != inotify_.root()) return inotify_.remove(folder);
    tell_({Kind::kGone});
    is_over_ = is_gone_ = true;
  }

  void handle_change(const Inotify::Event& event) {
    const bool is_folder = event.mask & IN_ISDIR;
    if ((event.mask & (IN_CREATE | IN_MOVED_TO)) && shuts(event.folder, event.name)) {
      inotify_.remove(event.folder);
    } else if (event.mask & IN_MOVED_FROM) {
      const auto to = take_second_half(event);
      is_folder ? folder_left(event, to) : file_left(event, to);
    } else if (!is_folder) {
      tell_({kind_of(event.mask), path_of(event)});
    } else if (event.mask & IN_CREATE) {
      folder_created(event);
    } else if (event.mask & IN_MOVED_TO) {
      folder_moved_in(event);
    }
  }

  static Kind kind_of(uint32_t mask) {
    if (mask & IN_CREATE) return Kind::kCreated;
    if (mask & IN_MOVED_TO) return Kind::kArrived;
    return mask & IN_MODIFY ? Kind::kWritten : Kind::kRemoved;
  }

  // Nothing when what moved has left the watched folders. Many files that left together are waited for
  // together: they may lie in a new folder, which is looked into only after that.
  std::optional<Inotify::Event> take_second_half(const Inotify::Event& from) {
    using Clock = std::chrono::steady_clock;  // The real one: this waits for the kernel.
    const auto end = from.read_at + kSecondHalfTime;
    for (size_t i = 0; i < kSecondHalfReach; ++i) {
      while (i == events_.size() && !inotify_.read_into(events_)) {
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now());
        if (left.count() <= 0 || is_over_) return std::nullopt;
        wait_for_events(left.count());
      }
      if (events_[i].cookie != from.cookie) continue;
      Inotify::Event to = std::move(events_[i]);
      events_.erase(events_.begin() + i);
      return inotify_.knows(to.folder) ? std::optional(std::move(to)) : std::nullopt;
    }
    return std::nullopt;
  }

  void file_left(const Inotify::Event& from, const std::optional<Inotify::Event>& to) {
    to ? tell_({Kind::kMoved, path_of(*to), path_of(from)}) : tell_({Kind::kRemoved, path_of(from)});
  }

  void folder_left(const Inotify::Event& from, const std::optional<Inotify::Event>& to) {
    const auto folder = inotify_.child(from.folder, from.name);
    if (!to || !choice_.enters(to->name)) {
      if (folder) inotify_.remove(*folder);
      return tell_({Kind::kFolderLeft, path_of(from)});
    }
    tell_({Kind::kFolderMoved, path_of(*to), path_of(from)});
    if (folder) inotify_.put(*folder, to->folder, to->name);
    const auto moved = enter(to->folder, to->name);
    if (!moved) return;
    // It may hold folders that were looked for under its old name. What was put into one that nobody had
    // watched yet has still to be told.
    looks_.push_back({*moved, false, moved == folder ? std::nullopt : std::optional(last_read_empty_)});
  }

  void folder_created(const Inotify::Event& event) {
    const auto folder = enter(event.folder, event.name);
    if (!folder) return;
    const auto details = own_file_details(path_of(event));
    const WallTime birth = details && details->created ? *details->created : last_read_empty_;
    looks_.push_back({*folder, false, birth});
  }

  void folder_moved_in(const Inotify::Event& event) {
    const auto before = inotify_.child(event.folder, event.name);
    const auto folder = enter(event.folder, event.name);
    if (!folder) return;
    // Some programs claim a name with an empty folder and then move the real one over it. When both was done
    // before the first event was read, that one has been taken for new.
    if (folder == before) std::erase_if(looks_, [&](const Look& look) { return look.folder == *folder; });
    looks_.push_back({*folder});
    tell_({Kind::kFolderCame, path_of(event)});
  }

  void take_next_look() {
    Look look = looks_.front();
    looks_.pop_front();
    if (!inotify_.knows(look.folder)) return;
    const Listing listing = list_folder(inotify_.path_of(look.folder));
    const auto is_sign = [&](const std::string& name) { return shuts(look.folder, name); };
    if (std::ranges::any_of(listing.folders, is_sign) || std::ranges::any_of(listing.others, is_sign)) {
      return inotify_.remove(look.folder);
    }
    if (look.arrivals_since && !tell_arrivals(look, listing.others) && !look.may_have_lost_folders) {
      tell_({Kind::kFolderCame, inotify_.path_of(look.folder)});
      look.arrivals_since.reset();
    }
    look_below(look, listing.folders);
  }

  // False when there are older files, too: a folder that was moved into a new one has brought them.
  bool tell_arrivals(const Look& look, const std::vector<std::string>& names) {
    bool are_all_new = true;
    for (const std::string& name : names) {
      std::string path = inotify_.path_of(look.folder, name);
      const auto facts = file_facts(path);
      if (!facts) continue;
      const bool is_new = facts->changed >= *look.arrivals_since;
      if (is_new) tell_({Kind::kArrived, std::move(path)});
      are_all_new = are_all_new && is_new;
    }
    return are_all_new;
  }

  void look_below(const Look& look, const std::vector<std::string>& names) {
    std::unordered_set<Watch> found;
    for (const std::string& name : names) {
      const auto folder = enter(look.folder, name);
      if (!folder) continue;
      looks_.push_back({*folder, look.may_have_lost_folders, look.arrivals_since});
      if (look.may_have_lost_folders) found.insert(*folder);
    }
    if (!look.may_have_lost_folders) return;
    for (const Watch folder : inotify_.children(look.folder)) {
      if (!found.contains(folder)) inotify_.remove(folder);
    }
  }

  std::optional<Watch> enter(Watch parent, const std::string& name) {
    if (!choice_.enters(name)) return std::nullopt;
    const bool was_full = inotify_.is_full();
    const auto folder = inotify_.add(parent, name);
    if (inotify_.is_full() && !was_full) tell_({Kind::kLimitReached});
    return folder;
  }

  bool shuts(Watch folder, std::string_view name) const {
    return folder != inotify_.root() && choice_.shuts_its_folder(name);
  }
  std::string path_of(const Inotify::Event& event) const {
    return inotify_.path_of(event.folder, event.name);
  }

  const TreeChoice choice_;
  Inotify inotify_;
  const FileDescriptor bell_;  // Ends a wait from another thread.
  std::atomic<bool> is_over_ = false;
  bool is_gone_ = false;
  Listener tell_;
  std::deque<Inotify::Event> events_;
  std::deque<Look> looks_;
  WallTime last_read_empty_ = file_time_now();  // All that happened before then has been told.
};

TreeWatch::TreeWatch(const std::filesystem::path& folder, TreeChoice choice)
    : reader_(std::make_unique<Reader>(folder, choice)) {}

TreeWatch::~TreeWatch() {
  reader_->stop();
  if (thread_.joinable()) thread_.join();
}

void TreeWatch::start(Listener listener) {
  thread_ = start_thread("watch", [this, listener = std::move(listener)] { reader_->run(listener); });
}

}  // namespace quorva
