/*
 * Prepares and feeds the context that an undo carries along: where a search may start, what the
 * files to be undone hold, and word of how far it has come. Reading contents needs `lines` in the
 * context, as each step and its present place are looked up there.
 */
#include "history/undo/undo_context.h"

#include <algorithm>

#include "base/clock.h"
#include "base/paths.h"
#include "base/thread.h"
#include "history/undo/undo_records.h"
#include "os/folders.h"

namespace quorva {
namespace fs = std::filesystem;

UndoContext undo_search_roots(const Run& run, const WatchedFolders& spaces) {
  UndoContext context;
  context.run = run;
  try {
    context.standing_roots.push_back(home_folder());
  } catch (const Error&) {
    // Then files are looked for in the other folders alone.
  }
  for (const WatchedFolder& watched : spaces.list()) {
    const fs::path& space = watched.path;
    // With "/home/a" as a root, a Space "/home/a/Work" adds none: it would be searched twice.
    const bool is_searched = std::ranges::any_of(context.standing_roots, [&](const fs::path& root) {
      return is_within(space.native(), root.native());
    });
    if (!is_searched) context.standing_roots.push_back(space);
  }
  return context;
}

void read_contents_of(UndoContext& context, const std::vector<int>& steps) {
  constexpr size_t kThreads = 4;
  std::vector<std::string> files;
  for (const int number : steps) {
    const FileLines::Step& step = context.lines->at(number);
    if (!step.undone) files.push_back(context.lines->now(step.item).value_or(step.to));
  }
  // One slot for each file, so the threads write side by side without a lock.
  std::vector<std::optional<ContentFingerprint>> contents(files.size());
  const auto read_one = [&](size_t i) {
    if (!context.run.stopped()) contents[i] = file_content_fingerprint(files[i]);
  };
  try {
    share_work("contents", files.size(), read_one, kThreads);
  } catch (const Error&) {  // No more threads can be had.
    // Starts from the first file again, whatever the threads had already read.
    for (size_t i = 0; i < files.size(); ++i) read_one(i);
  }
  for (size_t i = 0; i < files.size(); ++i) {
    // What couldn't be read, or was passed over after a stop, gets no entry.
    if (contents[i]) context.contents.emplace(files[i], std::move(contents[i]));
  }
}

void emit_undo_progress(UndoContext& context, std::string_view phase, uint64_t processed, uint64_t total) {
  if (context.running) context.running->report_progress(phase, processed, total);
  // Filled by position: swapped counts would still compile.
  report(context.run, kUndoProgress, {context.run.task_id(), std::string(phase), processed, total});
}

}  // namespace quorva
