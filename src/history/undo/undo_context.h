// What one undo, one restore of everything or the check before them carries with it: how it tells that it
// goes on, and what it has found out about the person's folders.
#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_set>
#include <utility>
#include <vector>

#include "base/clock.h"
#include "base/task.h"
#include "files/move/running_operations.h"
#include "files/paths/watched_folders.h"
#include "history/undo/file_locator.h"

namespace quorva {

// Size and fingerprint of every copy that the duplicate finder has set aside.
struct SetAsideIndex {
  std::set<int64_t> sizes;
  std::set<std::pair<int64_t, std::string>> fingerprints;
};

struct UndoContext {
  Run run;
  std::shared_ptr<RunningUndoState> running;  // None for checks, and for what is put back after a stop.
  bool quiet = false;                         // A restore of everything counts runs, not their files.
  std::optional<SteadyTime> last_report;

  // Of the run that is undone, if nothing has moved since: from where it has moved files itself. All others
  // lie where it put them, as far as History knows.
  std::optional<std::unordered_set<std::string>> moved_on;

  // Where files are looked for that a person has moved; see moved_file_trace.h.
  std::vector<std::filesystem::path> standing_roots;  // The home folder, then Spaces that lie elsewhere.
  std::vector<std::filesystem::path> extra_roots;
  FileLocator locator;
  bool has_searched = false;
  bool has_read_set_aside = false;
  std::optional<SetAsideIndex> set_aside;  // None when it can't be read.
};

UndoContext undo_search_roots(const Run& run, const WatchedFolders& spaces);

// The pages and the running undo hear about it. The second one passes on one report in 150 ms, and none of a
// quiet run.
void emit_undo_progress(UndoContext& context, std::string_view phase, uint64_t processed, uint64_t total);
void report_undo_progress(UndoContext& context, std::string_view phase, uint64_t processed, uint64_t total);

}  // namespace quorva
