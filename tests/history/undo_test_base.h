// A person's folder that is sorted and put back.
#pragma once

#include <stdlib.h>

#include <chrono>
#include <iterator>
#include <set>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "base/bytes.h"
#include "base/clock.h"
#include "db/ledger/sort_sessions.h"
#include "files/move/new_file.h"
#include "history/ledger/identity.h"
#include "history/ledger/ledger_run.h"
#include "history/ledger/recovery.h"
#include "history/undo/moved_file_trace.h"
#include "history/undo/undo_session.h"
#include "history/undo/undoing.h"
#include "os/file_facts.h"
#include "tests/disk_trouble.h"
#include "tests/history/folder_test_base.h"

namespace quorva {

// Until everybody can see that it was there before whatever comes next: the system notes a birth by a clock
// that only ticks every few milliseconds.
inline void let_grow_older(const std::filesystem::path& file) {
  const auto details = own_file_details(file);
  // When the file can't be read or has no known birth, a default time stands in. That is long
  // past, so there is no wait.
  const WallTime birth = details && details->created ? *details->created : WallTime();
  // Counted from the birth and not from the call: a file that is 50 milliseconds old costs about
  // 10 more, one older than 60 nothing.
  while (wall_now() < birth + std::chrono::milliseconds(60))
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
}

// Sorting writes to the database through a LedgerRun, and both ways of undoing start from what it
// has written there. The moves of a test are given relative to the folder.
class UndoTestBase : public FolderTestBase {
 protected:
  // Whatever looks up HOME from now on lands in the sandbox. The 1 replaces a value that is there
  // already, for the whole process.
  UndoTestBase() { setenv("HOME", sandbox_.path().c_str(), 1); }

  using Moves = std::vector<std::pair<std::string, std::string>>;
  // Answers the entry of History.
  std::string sort(const Moves& moves, std::string operation = "move") {
    return sort(*db, moves, std::move(operation));
  }
  std::string sort(Database& own, const Moves& moves, std::string operation = "move") {
    return sort_in(folder, own, moves, std::move(operation));
  }
  static std::string sort_in(const std::filesystem::path& chosen, Database& own, const Moves& moves,
                             std::string operation = "move") {
    // A random id makes each sort a session of its own, so that a test can undo one and leave
    // another as it is.
    LedgerRun run(own,
                  {.id = random_uuid(), .folder = chosen, .prompt = {}, .operation = std::move(operation)});
    std::vector<LedgerMove> planned;
    for (const auto& [from, to] : moves) planned.push_back({.from = chosen / from, .to = chosen / to});
    // A move that answers with a reason fails the test here, but the method still goes on and
    // closes the run.
    run.move_all(planned, {},
                 [](size_t, const LedgerMoveResult& result) { EXPECT_EQ(result.reason.text, ""); });
    return run.close().session_id;
  }

  // With the same answer for every file.
  UndoResult undo(const std::string& session, std::optional<UndoAction> action = {},
                  const quorva::Run& run = {}) {
    // Stays empty without an action: undo_session then gets no answers and has to choose by
    // itself.
    std::vector<ConflictResolution> resolutions;
    for (const FileOperation& operation : list_session_operations(db, session)) {
      if (action) resolutions.push_back({operation.id, *action});
    }
    UndoContext context = undo_search_roots(run, {});
    return undo_session(*db, session, resolutions, context);
  }

  // The undo that is being built. It undoes several runs at once.
  UndoResult undo_decided(const std::set<std::string>& runs, LedgerRun& ledger, const quorva::Run& run = {},
                          std::optional<UndoAction> action = {}) {
    UndoContext context = undo_search_roots(run, {});
    context.pause_between_reports = {};
    // The steps below are positions in just these lines, so the steps, the answers and Undoing all
    // have to use this one reading.
    context.lines = FileLines::read(*db);
    const std::vector<int> steps = steps_of(*context.lines, runs);
    std::vector<ConflictResolution> answers;
    for (const int step : steps) {
      if (action) answers.push_back({context.lines->at(step).id, *action});
    }
    const UndoResult result = Undoing(*db, context, steps, answers).put_back(ledger);
    // The caller opens the ledger, but it is closed here, with the number of files that came home.
    ledger.close(result.files_restored);
    return result;
  }
  static std::vector<int> steps_of(const FileLines& lines, const std::set<std::string>& runs) {
    std::vector<int> steps;
    for (const std::string& run : runs)
      std::ranges::copy(lines.steps_of_session(run), std::back_inserter(steps));
    // The set yields the runs by their ids, which say nothing of their order in time. With steps 4
    // and 5 from the first run and 1 and 2 from the second, this makes it 1, 2, 4, 5.
    std::ranges::sort(steps);
    return steps;
  }

  // For "x/a" the text starts with "a was not found." and then names the whole path, with the
  // folder in front.
  std::string not_found_but_other(const std::string& path) const {
    const std::filesystem::path place = folder / path;
    return place.filename().native() + " was not found. What is at " + place.native() +
           " now seems to be another one.";
  }
  static std::vector<std::string> texts(const std::vector<Sentence>& sentences) {
    std::vector<std::string> texts;
    for (const Sentence& each : sentences) texts.push_back(each.text);
    return texts;
  }

  // The clock by which the system notes births may run some milliseconds behind. A person takes longer.
  void let_clock_come_after() {
    const WallTime now = wall_now();
    // Writes a probe again and again until its birth lies after the moment of the call. Missing
    // details, or a missing birth, count as too early, since an empty optional is less than any
    // time.
    for (std::optional<FileDetails> newest; !newest || newest->created <= now;) {
      newest = own_file_details(sandbox_.write("newest", ""));
      std::filesystem::remove(sandbox_ / "newest");
    }
  }
  // No run notes this move, so the database still has the old place. The wait comes first, so that
  // parent folders made here are born after whatever was done before.
  void move_by_hand(const std::filesystem::path& from, const std::filesystem::path& to) {
    let_clock_come_after();
    std::filesystem::create_directories((folder / to).parent_path());
    std::filesystem::rename(folder / from, folder / to);
  }
  // Whoever copies a home has sorted it long before.
  void let_runs_grow_old() {
    // Only the century changes: 2024-06-11 becomes 1924-06-11, so the rows keep their order among
    // each other. An undone_at that is null stays null, as text joined to null gives null. The
    // times within renamed_folders have to move along with the others.
    Connection(db).batch(R"(
        UPDATE file_operations SET created_at = '19' || substr(created_at, 3);
        UPDATE sort_sessions SET created_at = '19' || substr(created_at, 3),
                                 undone_at = '19' || substr(undone_at, 3),
                                 renamed_folders = replace(renamed_folders, ' since 20', ' since 19'))");
  }
  // The folder itself goes as well, not just what is in it.
  void begin_anew() {
    std::filesystem::remove_all(folder);
    Connection(db).batch("DELETE FROM file_operations; DELETE FROM sort_sessions");
  }
  void start_again(const DiskKind& disk = {}) {
    // Lives until the method ends, so it covers both the opening of the database and the recovery.
    const DiskTrouble as_before(disk);
    db = Database::open(sandbox_ / "quorva.db", {});
    recover();
  }
  void recover() {
    remove_left_partial_files();
    // The interrupted runs are recovered first, as the answer to that is what the sessions are
    // reconciled with.
    reconcile_interrupted_sessions(db, recover_interrupted_runs(*db));
  }
};

}  // namespace quorva
