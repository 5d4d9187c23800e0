/*
 * Works out which unfinished undos still have something to do by checking them anew against ledger
 * and disk, instead of relying on what was recorded. For each run, `count_left_to_do` does the
 * check without a far search, and `has_anything_to_put_back` discounts files already told to be
 * missing. What is left then goes into the total that is shown. Dismissing needs no such check and
 * just closes the records.
 */
#include "history/undo/interrupted_undos.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <ranges>
#include <set>
#include <utility>

#include "base/clock.h"
#include "base/paths.h"
#include "base/text.h"
#include "db/ledger/file_operations.h"
#include "db/ledger/session_history.h"
#include "db/ledger/sort_sessions.h"
#include "files/move/running_operations.h"
#include "history/ledger/failures.h"
#include "history/ledger/ledger_run.h"
#include "history/undo/gone_files.h"
#include "history/undo/restore_everything.h"
#include "history/undo/undoing.h"

namespace quorva {
namespace {

constexpr std::chrono::days kRemembered{30};
constexpr std::string_view kOfRule = "Rule: ";
constexpr size_t kLongestLabel = 80;

// "Invoices" for "Rule: Invoices (Downloads)"
std::string rule_name(std::string_view prompt) {
  // The prompt must begin with `kOfRule`, as `label_of` makes sure. The last bracket is taken for
  // the folder, so "Rule: Scans (old) (Downloads)" gives "Scans (old)".
  prompt.remove_prefix(kOfRule.size());
  const size_t folder = prompt.rfind(" (");
  if (prompt.ends_with(')') && folder != std::string_view::npos) prompt = prompt.substr(0, folder);
  return std::string(trim(prompt));
}

// What the person knows the run by.
std::string label_of(const UnfinishedUndo& undo) {
  const std::string_view prompt = trim(undo.prompt ? *undo.prompt : std::string_view());
  if (prompt.starts_with(kOfRule)) return rule_name(prompt);
  if (prompt.empty()) return std::string(last_name(undo.folder_path).value_or(undo.folder_path));
  // Equal means that nothing was cut, so 80 characters stay whole. Of 81, at most 79 are kept, and
  // the ellipsis makes 80.
  if (first_characters(prompt, kLongestLabel) == prompt) return std::string(prompt);
  return fmt::format("{}…", trim(first_characters(prompt, kLongestLabel - 1)));
}

// Of what is missing at first sight: a check has looked everywhere for it, or an undo that came to its end.
std::set<std::string> rows_told(Database& db, const UndoContext& context) {
  std::set<std::string> rows = GoneFiles::rows_told(db);
  std::set<std::string_view> runs;
  for (const auto& [item, _] : context.ways) {
    // Earlier and later runs that moved the file count, too: one of them may have told why it
    // stays.
    for (const int step : context.lines->steps_of(item)) runs.insert(context.lines->at(step).session);
  }
  for (const std::string_view run : runs) {
    for (auto& [row, reason] : why_they_stay(db, run)) {
      if (reason.code != kStaysBesideOther.code)
        rows.insert(std::move(row));  // That one wasn't missing then.
    }
  }
  return rows;
}

bool has_anything_to_put_back(Database& db, const UndoContext& context) {
  const std::set<std::string> told = rows_told(db, context);
  // One way home is enough. A missing file counts only if none of its rows was told, else the
  // person would be asked again and again about files that can't be found.
  return std::ranges::any_of(context.ways, [&](const auto& each) {
    const auto& [item, way] = each;
    const bool is_missing = way.stays() && GoneFiles::was_looked_for_in_vain(way);
    return way.leads_home() ||
           (is_missing && std::ranges::none_of(context.lines->steps_of(item), [&](int step) {
              return told.contains(context.lines->at(step).id);
            }));
  });
}

// Without what a person has taken home.
int64_t count_left_to_do(Database& db, const UnfinishedUndo& undo) {
  UndoContext context;
  // Keeps the check from searching the disks, as it runs for each unfinished undo whenever the
  // list is asked for.
  context.looks_far = false;
  context.lines = FileLines::read(db);
  Undoing(db, context, context.lines->standing_steps_of(undo.parent_id), {}).check();
  const auto ways = context.ways | std::views::values;
  // It asks what becomes of files whose places are taken.
  const bool is_any = has_anything_to_put_back(db, context) ||
                      std::ranges::any_of(ways, [](const WayBack& way) { return way.taken.has_value(); });
  // Files that stay are counted as well, but those already told gone don't keep the undo open by
  // themselves: 3 that lead home and 2 known to be gone make 5, while the 2 alone make 0.
  return is_any
             ? std::ranges::count_if(ways, [](const WayBack& way) { return way.leads_home() || way.stays(); })
             : 0;
}

// Gives no count, so a restore is listed without a total. What the check has put into
// `others.told` keeps it open, too, even when no file leads home.
bool is_left_to_do(Database& db, const UnfinishedRestore& restore) {
  UndoContext context;
  check_without_search(db, {.folder = restore.folder, .checked_at = restore.started_at}, context);
  return has_anything_to_put_back(db, context) || !context.others.told.empty();
}

}  // namespace

std::vector<InterruptedUndo> get_interrupted_undos(Database& db) {
  if (current_running_undo(db)) return {};
  const std::string since = time_text(wall_now() - kRemembered);
  return read_history("Could not read unfinished undos", [&] {
    std::vector<InterruptedUndo> interrupted;
    for (const UnfinishedUndo& undo : list_interrupted_undos_by_parent(db, since)) {
      const int64_t left = count_left_to_do(db, undo);
      if (left == 0) continue;
      // With 40 put back and 10 left, the total is 50. It is worked out anew, so it may differ
      // from what the undo set out to do.
      interrupted.push_back({.kind = "session",
                             .session_id = undo.parent_id,
                             .started_at = undo.last_started,
                             .label = label_of(undo),
                             .folder_path = undo.folder_path,
                             .restored_so_far = undo.put_back,
                             .total = undo.put_back + left,
                             .prompt = undo.prompt,
                             .folders = undo.folders});
    }
    const auto restore = list_interrupted_restore_sessions(db, since, kRestoreSessionPrefix);
    if (restore && is_left_to_do(db, *restore)) {
      interrupted.push_back({.kind = "restore_everything",
                             .started_at = restore->started_at,
                             .restored_so_far = restore->put_back,
                             .folders = restore->folders});
    }
    return interrupted;
  });
}

void dismiss_interrupted_undo(Database& db, const std::optional<std::string>& session_id) {
  if (current_running_undo(db)) return;
  read_history("Could not dismiss", [&] {
    return session_id ? close_undo_children(db, *session_id)
                      : close_restore_sweeps(db, kRestoreSessionPrefix);
  });
}

}  // namespace quorva
