#include "os/folder_listings.h"

#include <dirent.h>
#include <sys/inotify.h>

#include <chrono>
#include <deque>
#include <optional>
#include <set>

#include "base/clock.h"
#include "os/file_facts.h"
#include "os/inotify.h"
#include "os/watch.h"

namespace quorva {
namespace {

constexpr size_t kWorthAWatch = 300;  // Fewer names are read as fast as one asks for changes.
constexpr size_t kMostWatched = 8;
constexpr size_t kMostEvents = 20'000;  // Then a new listing is faster, and has an end.
constexpr std::chrono::seconds kLongestRest{60};

bool is_file(const std::string& path) {
  const auto facts = file_facts(path);
  return facts && facts->kind == FileKind::kFile;
}

}  // namespace

std::vector<std::string> files_in(const std::string& folder,
                                  const std::function<bool(std::string_view name)>& is_wanted) {
  std::vector<std::string> files;
  const std::unique_ptr<DIR, int (*)(DIR*)> open(opendir(folder.c_str()), closedir);
  while (const dirent* entry = open ? readdir(open.get()) : nullptr) {
    if ((entry->d_type != DT_REG && entry->d_type != DT_UNKNOWN) || !is_wanted(entry->d_name)) continue;
    if (entry->d_type == DT_REG || is_file(folder + '/' + entry->d_name)) files.emplace_back(entry->d_name);
  }
  return files;
}

struct FolderListings::Watched {
  // It is looked at, then watched, and only then listed. So nothing is missed, and should another folder take
  // its place meanwhile, `follow` sees that.
  explicit Watched(const std::string& path) : folder(file_facts_behind_links(path)), changes(path) {
    for (std::string& name : files_in(path, [](std::string_view) { return true; }))
      files.insert(std::move(name));
  }

  // False when it must be read anew.
  bool follow(const std::string& path) {
    last_asked = steady_now();
    std::deque<Inotify::Event> events;
    while (events.size() < kMostEvents && changes.read_into(events)) {
    }
    const auto now = file_facts_behind_links(path);
    if (events.size() >= kMostEvents || !folder || !now || !now->is_same_file(*folder)) return false;
    for (const Inotify::Event& event : events) {
      if (event.mask & (IN_Q_OVERFLOW | IN_DELETE_SELF | IN_MOVE_SELF | IN_UNMOUNT | IN_IGNORED))
        return false;
      if (event.mask & IN_MODIFY) continue;
      // What came may have left since, and two files may have changed places.
      if (is_file(path + '/' + event.name))
        files.insert(event.name);
      else
        files.erase(event.name);
    }
    return true;
  }

  const std::optional<FileFacts> folder;
  Inotify changes;
  std::set<std::string, std::less<>> files;
  SteadyTime last_asked = steady_now();
};

FolderListings::FolderListings() = default;
FolderListings::~FolderListings() = default;

std::vector<std::string> FolderListings::files_called(const std::string& folder, std::string_view beginning) {
  const std::string with_dot = std::string(beginning) + '.';
  const auto known = watched_.find(folder);
  if (known != watched_.end() && known->second->follow(folder)) {
    const auto& files = known->second->files;
    std::vector<std::string> found;
    if (files.contains(beginning)) found.emplace_back(beginning);
    for (auto file = files.lower_bound(with_dot); file != files.end() && file->starts_with(with_dot); ++file)
      found.push_back(*file);
    return found;
  }
  if (known != watched_.end()) watched_.erase(known);
  size_t names = 0;
  std::vector<std::string> found = files_in(folder, [&](std::string_view name) {
    ++names;
    return name == beginning || name.starts_with(with_dot);
  });
  if (names >= kWorthAWatch && tells_all_changes(folder)) watch(folder);
  return found;
}

void FolderListings::watch(const std::string& folder) {
  std::erase_if(watched_, [now = steady_now()](const auto& each) {
    return now - each.second->last_asked > kLongestRest;
  });
  if (watched_.size() >= kMostWatched) return;
  try {
    watched_.emplace(folder, std::make_unique<Watched>(folder));
  } catch (const WatchError&) {  // The system allows no more, so it is read each time.
  }
}

}  // namespace quorva
