/*
 * Two one-time passes bring rows already in the ledger up to date: one gives moved folders their
 * identity, the other settles rows whose files have gone back. Each reads all lines and looks at
 * the disk first, then writes its changes and its own setting in one transaction. That setting
 * makes later calls return at once, and a pass that fails before the commit starts over next time.
 */
#include "history/undo/old_rows.h"

#include <map>
#include <string>
#include <vector>

#include "base/log.h"
#include "db/ledger/file_operations.h"
#include "db/ledger/sort_sessions.h"
#include "db/ledger/whole_ledger.h"
#include "db/settings.h"
#include "history/ledger/file_lines.h"
#include "history/ledger/identity.h"
#include "history/undo/moved_file_trace.h"
#include "os/file_facts.h"

namespace quorva {
namespace {

constexpr const char* kIsDone = "old_rows_are_settled";
constexpr const char* kAreIdentified = "moved_folders_are_identified";

// A person may have taken it away again, and then the row stands rightly.
bool is_where_it_went_back(const FileLines& lines, FileLines::Item item) {
  const auto went_to = lines.last_seen(item);
  const auto now = lines.now(item);
  // Without a current place this still holds, as long as something lies where the item was last
  // seen.
  return went_to && file_facts(*went_to) && !(now && file_facts(*now));
}

}  // namespace

void identify_moved_folders(Database& db) {
  if (read_setting(db, kAreIdentified)) return;
  const FileLines lines = FileLines::read(db);
  std::map<std::string, std::string> identities;  // By their rows.
  for (int step = 0; step < lines.count(); ++step) {
    const FileLines::Step& row = lines.at(step);
    // Only the last step of a folder tells where it is now; earlier rows would name places it has
    // left.
    const bool is_last = row.is_folder && lines.last_step(row.item) == step;
    const auto place = is_last && !lines.identity(row.item) ? lines.now(row.item) : std::nullopt;
    const auto identity = place ? identity_of(*place) : std::nullopt;
    if (identity && is_recorded(row, *place)) identities.emplace(row.id, *identity);
  }
  Connection open(db);
  open.transaction([&] {
    for (const auto& [row, identity] : identities) set_identity(open, row, identity);
    write_setting(open, kAreIdentified, "true");
  });
}

void settle_old_rows(Database& db) {
  if (read_setting(db, kIsDone)) return;
  const FileLines lines = FileLines::read(db);
  std::vector<OperationKey> rows;
  std::map<std::string, std::string> undos;  // By the run that each has undone last.
  for (int undo = 0; undo < lines.count(); ++undo) {
    const FileLines::Step& back = lines.at(undo);
    if (back.by == FileLines::By::kRun) continue;
    // If a later step has moved the item again, the disk says nothing about this undo.
    const bool is_there = lines.last_step(back.item) == undo && is_where_it_went_back(lines, back.item);
    for (const int each : lines.settled_by(undo)) {
      const FileLines::Step& step = lines.at(each);
      // Later undos overwrite earlier ones: if steps 5 and 9 both settle rows of one run, the
      // session of step 9 stays. Filled before the check below, so each row collected has its run
      // here for at().
      undos[std::string(step.session)] = back.session;
      if (step.was_left_standing || (!step.undone && is_there)) rows.push_back(step.key());
    }
  }
  Connection open(db);
  open.transaction([&] {
    for (const std::string& run : settle_file_operations(open, rows))
      set_undone_at(open, run, get_session_created_at(open, undos.at(run)).value_or(""));
    write_setting(open, kIsDone, "true");
  });
  if (!rows.empty()) log_info("{} old row(s) of files that had gone back are settled", rows.size());
}

}  // namespace quorva
