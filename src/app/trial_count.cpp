/*
 * Walks a folder tree with a stack of folders still to visit and reports progress along the way.
 * The task hands its Run to count_files, which looks for a stop before each folder and each item.
 */
#include "app/trial_count.h"

#include <chrono>
#include <filesystem>

#include "os/folders.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;

struct TrialCountProgress {
  std::string task_id;
  uint64_t files = 0;
  std::string folder;  // Where it is looking now.
  static const json::Record record;
};

const json::Record TrialCountProgress::record{
    "TrialCountProgress",
    json::field("taskId", &TrialCountProgress::task_id),
    json::field("files", &TrialCountProgress::files),
    json::field("folder", &TrialCountProgress::folder),
};

constexpr Event<TrialCountProgress> kProgress{"trial-count-progress"};

// A folder that cannot be read counts as empty. Stopped, it answers what it has counted so far.
uint64_t count_files(const fs::path& top, const Run& run) {
  uint64_t files = 0;
  std::vector<fs::path> folders{top};
  while (!folders.empty() && !run.stopped()) {
    // The folder found last is visited first, and no recursion is needed however deep the tree is.
    const fs::path folder = std::move(folders.back());
    folders.pop_back();
    std::error_code error;
    fs::directory_iterator item(folder, error), end;
    // An error in the middle of a folder ends only that folder, and what was counted in it stays.
    for (; !error && item != end && !run.stopped(); item.increment(error)) {
      std::error_code unknown;
      // Followed, a link could lead back up and keep the walk going for ever, or count a file
      // twice.
      if (item->is_symlink(unknown)) continue;
      if (item->is_directory(unknown)) folders.push_back(item->path());
      if (item->is_regular_file(unknown)) ++files;
      report(run, kProgress, {run.task_id(), files, folder.string()}, std::chrono::milliseconds(100));
    }
  }
  return files;
}

}  // namespace

void add_trial_commands(CommandTable& table) {
  table.event(kProgress);
  table.task("trial_count_files", {"taskId"}, [](Run run) { return count_files(home_folder(), run); });
}

}  // namespace quorva
