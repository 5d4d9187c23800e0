/*
 * Offers pages two disk tasks, one that searches a folder for duplicates and one that moves the
 * chosen copies. They are tied together by the id of a search: the first task stores its result in
 * memory, and the second looks it up there, so a search must have run to its end before its files
 * can be moved. Both report their counts to analytics before they answer.
 */
#include "duplicates/commands.h"

#include <algorithm>
#include <deque>
#include <memory>
#include <mutex>
#include <utility>

#include "analytics/track.h"
#include "duplicates/move.h"
#include "duplicates/scan.h"
#include "files/move/running_operations.h"

namespace quorva {
namespace {

// Used when the page sends no depth. A depth of 0 is a value like others and is passed on.
constexpr uint32_t kUsualDepth = 10;

// What the last searches have found: pages choose from it by numbers. Each card of the chat has a search of
// its own, and several may wait.
class LastScans {
 public:
  void keep(std::shared_ptr<const DuplicateScanResult> scan) {
    const std::lock_guard lock(mutex_);
    scans_.push_back(std::move(scan));
    // The thirteenth search pushes out the one that was kept first. Being looked up doesn't make a
    // search younger.
    if (scans_.size() > kMostScans) scans_.pop_front();
  }
  // Gives shared ownership, not a reference: another task may push the search out while its files
  // are being moved. An id that was pushed out or was not kept at all throws kScanExpired.
  std::shared_ptr<const DuplicateScanResult> get(std::string_view id) {
    const std::lock_guard lock(mutex_);
    const auto scan =
        std::ranges::find(scans_, id, [](const auto& scan) { return std::string_view(scan->scan_id); });
    if (scan == scans_.end()) throw Error(kScanExpired);
    return *scan;
  }

 private:
  static constexpr size_t kMostScans = 12;  // As many as the chat keeps cards.

  std::mutex mutex_;
  std::deque<std::shared_ptr<const DuplicateScanResult>> scans_;
};

// Sends counts, a duration and a flag, but no names or paths of files. Cancelled searches are
// reported as well.
void track_scan(const Run& run, const DuplicateScanResult& scan) {
  analytics_track(run, "duplicates_scanned",
                  json::Value::Object{{"files_scanned", scan.files_scanned},
                                      {"groups", scan.groups.size()},
                                      {"duplicate_files", scan.duplicate_files},
                                      {"bytes_reclaimable", scan.bytes_reclaimable},
                                      {"skipped_cloud_only", scan.skipped_cloud_only},
                                      {"skipped_unreadable", scan.skipped_unreadable},
                                      {"skipped_packages", scan.skipped_packages},
                                      {"hard_links_ignored", scan.hard_links_ignored},
                                      {"duration_ms", scan.duration_ms},
                                      {"cancelled", scan.cancelled}});
}

void track_move(const Run& run, const DuplicateMoveResult& move) {
  analytics_track(run, "duplicates_moved",
                  json::Value::Object{{"moved", move.moved},
                                      {"bytes_moved", move.bytes_moved},
                                      {"skipped_changed", move.skipped_changed},
                                      {"failed", move.failed},
                                      {"duration_ms", move.duration_ms},
                                      {"cancelled", move.cancelled}});
}

}  // namespace

void add_duplicate_commands(CommandTable& table) {
  // Shared by both tasks, which outlive this function. A copy for each would leave the second
  // without any search to find.
  const auto last_scans = std::make_shared<LastScans>();
  table.event(kDuplicatesProgress);
  table.phrases({kDuplicatesRefusals.not_found, kDuplicatesRefusals.is_protected,
                 kDuplicatesRefusals.inside_duplicates, kScanExpired, kBadSelection, kNoDuplicatesFolder,
                 kNoHistory});
  // In both tasks the argument names stand in the order of the lambda's parameters, so the two
  // lists must change together.
  table
      .disk_task("scan_duplicates", {"basePath", "taskId", "maxDepth"},
                 [last_scans](std::string folder, Run run, std::optional<uint32_t> max_depth) {
                   const auto scan = std::make_shared<const DuplicateScanResult>(
                       scan_duplicate_files(folder, max_depth.value_or(kUsualDepth), run));
                   // A cancelled search may lack files, so nothing can be moved by its id, though
                   // the page still gets what it found.
                   if (!scan->cancelled) last_scans->keep(scan);
                   track_scan(run, *scan);
                   return *scan;
                 })
      .breaks_with("Duplicate scan failed: {}");
  table
      .disk_task("move_duplicates", {"db", "scanId", "selections", "taskId", "prompt"},
                 [last_scans](Database& db, std::string scan_id, std::vector<DuplicateSelection> selections,
                              Run run, std::optional<std::string> prompt) {
                   // Begun before the search is looked up, and held by name until the task
                   // returns, so that it spans the whole move.
                   const auto moving = begin_file_operation(db, FileOperationKind::kDuplicates);
                   const DuplicateMoveResult moved =
                       move_duplicates(db, *last_scans->get(scan_id), selections, prompt, run);
                   track_move(run, moved);
                   return moved;
                 })
      .breaks_with("Moving duplicates failed: {}");
}

}  // namespace quorva
