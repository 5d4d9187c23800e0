#include "history/undo/undo_context.h"

#include <algorithm>
#include <chrono>

#include "base/clock.h"
#include "base/paths.h"
#include "base/thread.h"
#include "history/ledger/identity.h"
#include "history/undo/undo_records.h"
#include "os/folders.h"

namespace quorva {
namespace fs = std::filesystem;

namespace {

// Whatever it is called by now, and wherever it lies: its birth tells.
bool was_made_by_run(const FileLines& lines, const fs::path& folder) {
  constexpr std::chrono::seconds kUntilItIsMade{10};  // The row that needs it is written before.
  const auto birth = folder_birth(folder);
  if (!birth) return false;
  const std::string earliest = time_text(*birth - kUntilItIsMade), latest = time_text(*birth + kBirthTick);
  for (FileLines::Item item = 0; item < lines.count_items(); ++item) {
    const bool is_it =
        lines.was_made(item) && std::ranges::any_of(lines.fates(item), [&](const FileLines::Fate& fate) {
          return !fate.removed && fate.made_after <= latest && earliest <= fate.created_at;
        });
    if (is_it) return true;
  }
  return false;
}

}  // namespace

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
    const bool is_searched = std::ranges::any_of(context.standing_roots, [&](const fs::path& root) {
      return is_within(space.native(), root.native());
    });
    if (!is_searched) context.standing_roots.push_back(space);
  }
  return context;
}

std::vector<std::string> persons_empty_folders(const UndoContext& context) {
  std::vector<std::string> empty;
  for (const fs::path& folder : context.emptied_folders) {
    std::error_code error;
    if (fs::is_directory(folder, error) && fs::is_empty(folder, error) &&
        was_made_by_run(*context.lines, folder))
      empty.push_back(folder);
  }
  return empty;
}

void read_contents_of(UndoContext& context, const std::vector<int>& steps) {
  constexpr size_t kThreads = 4;
  std::vector<std::string> files;
  for (const int number : steps) {
    const FileLines::Step& step = context.lines->at(number);
    if (!step.undone) files.push_back(context.lines->now(step.item).value_or(step.to));
  }
  std::vector<std::optional<ContentFingerprint>> contents(files.size());
  const auto read_one = [&](size_t i) {
    if (!context.run.stopped()) contents[i] = file_content_fingerprint(files[i]);
  };
  try {
    share_work("contents", files.size(), read_one, kThreads);
  } catch (const Error&) {  // No more threads can be had.
    for (size_t i = 0; i < files.size(); ++i) read_one(i);
  }
  for (size_t i = 0; i < files.size(); ++i) {
    if (contents[i]) context.contents.emplace(files[i], std::move(contents[i]));
  }
}

void emit_undo_progress(UndoContext& context, std::string_view phase, uint64_t processed, uint64_t total) {
  if (context.running) context.running->report_progress(phase, processed, total);
  report(context.run, kUndoProgress, {context.run.task_id(), std::string(phase), processed, total});
}

}  // namespace quorva
