// A watch of a folder and all below it. It tells plainly what happens to files, on a thread of its own:
//
//   TreeWatch watch(folder, choice);   // From here on nothing in the folder itself is missed.
//   watch.start([&](const TreeEvent& event) { ... });
//
// The folders below follow in the background, shallow ones first; those that can't be read are passed over.
// Opening, closing, new times, rights and tags are no events. Symlinks below the folder are not followed, and
// nothing is asked about files: an event may as well be about a link or a pipe.
//
// A new folder is watched and then listed, so that no file slips through between the two. The files of a
// folder that is moved in are no arrivals.
#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <thread>

#include "base/error.h"

namespace quorva {

struct TreeEvent {
  enum class Kind {
    kCreated,  // Under a name that was free.
    kArrived,  // Moved in, or found in a new folder. It may have replaced a file, or have been told before.
    kWritten,
    kRemoved,  // Or moved out.
    kMoved,    // Within the tree, as the next.
    kFolderMoved,
    kFolderCame,  // Moved in as a whole. Nothing is told of its files, nor with the next.
    kFolderLeft,  // Or got a name that isn't watched.
    // Of the tree as a whole:
    kOverflow,      // Events were lost. The files that have changed since then follow as arrivals.
    kLimitReached,  // What is watched goes on working, and no more folders are tried.
    kGone,          // The folder was moved, deleted or unmounted. The last event.
  };
  Kind kind;
  std::string path = {};
  std::string from = {};  // Of a move.
};

// Which folders below the first one are watched. Both judge a name.
struct TreeChoice {
  bool (*enters)(std::string_view folder);
  bool (*shuts_its_folder)(std::string_view anything);  // Such as ".git".
};

inline constexpr Phrase kFolderLimit{
    "watch.folder_limit", "this computer allows no more watched folders (raise fs.inotify.max_user_watches)"};
inline constexpr Phrase kWatcherLimit{
    "watch.watcher_limit", "this computer allows no more watchers (raise fs.inotify.max_user_instances)"};

class WatchError : public Error {
 public:
  enum class Kind { kNoWatcher, kLimit, kFolder };
  WatchError(Kind kind, Sentence reason) : Error(std::move(reason)), kind(kind) {}
  const Kind kind;
};

class TreeWatch {
 public:
  using Listener = std::function<void(const TreeEvent&)>;  // Must never wait: the system's queue would fill.

  TreeWatch(const std::filesystem::path& folder, TreeChoice choice);  // Throws WatchError.
  ~TreeWatch();  // Tells what has happened until now. No event comes after it.

  void start(Listener listener);

 private:
  class Reader;
  std::unique_ptr<Reader> reader_;
  std::thread thread_;
};

}  // namespace quorva
