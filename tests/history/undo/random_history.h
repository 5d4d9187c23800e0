// Any history of sorts, moved folders, merges and reverts, with undos, stops and kills, and perhaps with a
// person who moves things in between. These are the laws:
//
// 1. Every content is still there.
// 2. Undone from the newest run on, or all at once, what no person has touched lies where it was.
// 3. In any other order, and where a person has moved things: what a check says is what happens, and Activity
//    names whatever isn't back.
// 4. After a kill the next start ends what had begun, and the others hold.
//
// SEED=7 RUNS=1 repeats one, STORY=file plays one as it was told.
#pragma once

#include <gmock/gmock.h>

#include <algorithm>
#include <fstream>
#include <iostream>
#include <map>
#include <memory>
#include <optional>
#include <random>
#include <regex>
#include <set>
#include <sstream>

#include "base/paths.h"
#include "db/ledger/file_tracing.h"
#include "db/ledger/session_history.h"
#include "history/history_lists.h"
#include "history/ledger/failures.h"
#include "history/ledger/file_lines.h"
#include "history/ledger/identity.h"
#include "history/undo/file_revert.h"
#include "history/undo/restore_everything.h"
#include "history/undo/undo_preflight.h"
#include "os/file_facts.h"
#include "tests/disk_trouble.h"
#include "tests/history/undo_test_base.h"
#include "tests/seeds.h"

namespace quorva {

namespace fs = std::filesystem;

// Plays stories from a seed and holds them against the laws. Each file's content is its first
// path, so the tree itself tells where everything belongs. The text in story_ is also what
// repeat_step() reads, so a change to a told line needs the same change in its patterns there.
class RandomHistoryBase : public UndoTestBase {
 protected:
  // From 0 to count - 1, so any(2) is a coin. The count must not be 0: the subtraction would wrap
  // round to the largest number, and one_of() would run past the end of its list.
  size_t any(size_t count) { return std::uniform_int_distribution<size_t>(0, count - 1)(random_); }
  // Returns a reference into the list. With a list made on the spot, as in one_of(files()), the
  // caller has to copy the result in the same statement.
  template <class List>
  const auto& one_of(const List& list) {
    return *std::next(list.begin(), any(list.size()));
  }
  // The memory of a dying process is lost, so there each line also goes to a file, which is closed
  // again before the next thing happens. The two blanks make it a detail of the step "It dies at".
  void told(const std::string& step) {
    story_ += step + "\n";
    if (is_dying_) std::ofstream(sandbox_ / kLastWords, std::ios::app) << "  " << step << "\n";
  }

  // Sorted, as the system may list a folder in any order, and the same seed has to pick the same
  // files again.
  std::vector<std::string> all(bool are_folders) {
    std::vector<std::string> all;
    for (const auto& entry : fs::recursive_directory_iterator(folder)) {
      if (entry.is_directory() == are_folders) all.push_back(short_path(entry.path()));
    }
    std::ranges::sort(all);
    return all;
  }
  // Each holds its own first place.
  std::vector<std::string> files() { return all(false); }
  std::vector<std::string> folders() { return all(true); }
  // A multiset, so that a file which is there twice is noticed as well as a lost one.
  std::multiset<std::string> contents() {
    std::multiset<std::string> contents;
    for (const std::string& file : files()) contents.insert(read(file));
    return contents;
  }
  // An empty string when no file has this content.
  std::string where(const std::string& content) {
    const std::vector<std::string> all = files();
    const auto file = std::ranges::find(all, content, [&](const std::string& each) { return read(each); });
    return file == all.end() ? "" : *file;
  }
  std::map<std::string, fs::perms> rights_of_folders() {
    std::map<std::string, fs::perms> rights;
    for (const std::string& each : folders()) rights[each] = fs::status(folder / each).permissions();
    return rights;
  }

  // --- What the program does ---

  std::string any_folder() {
    // Outside the hard ones, and with folders there, two of three picks are an existing one; the
    // rest is split between one of these names at the top and one inside an existing folder. The
    // result needn't exist yet.
    static const std::vector<std::string> kNames = {"A", "B", "C", "D"};
    const std::vector<std::string> there = folders();
    // Adds the folders of the moment and drops none, so the set also has places that folders have
    // left since.
    homes_.insert(there.begin(), there.end());
    if (is_hard_ && any(2)) return one_of(homes_);  // Most trouble comes from where a folder is or was.
    if (!there.empty() && any(3) > 0) return one_of(there);
    return there.empty() || any(2) ? one_of(kNames) : one_of(there) + "/" + one_of(kNames);
  }

  // The numbers follow from count_ alone, so die_at() can work out what the dead process called
  // its run.
  std::string new_run(const std::string& what = "") {
    const std::string id = "run " + std::to_string(++count_);
    told(id + what);
    return id;
  }
  // In the hard ones, one run in four has a subfolder as its chosen folder. That line starts with
  // one blank and comes first among the details, where repeat_step() looks for it.
  void run(const std::string& id, bool continues, const std::function<void(LedgerRun&)>& moves) {
    const std::vector<std::string> there = folders();
    const bool is_inside = is_hard_ && !is_dying_ && !there.empty() && any(4) == 0;
    const fs::path chosen = is_inside ? folder / one_of(there) : folder;
    if (is_inside) told(" in " + short_path(chosen));
    run_in(chosen, id, continues, moves);
  }
  // Gives close() the number of different files in moved_ and empties that for the next run. A run
  // is listed if history has an entry of it, and one that goes on isn't listed twice.
  void run_in(const fs::path& chosen, const std::string& id, bool continues,
              const std::function<void(LedgerRun&)>& moves) {
    LedgerRun ledger(*db, {.id = id, .folder = chosen, .prompt = {}, .continues = continues});
    moves(ledger);
    // As sorts do, it counts once what has moved twice.
    if (ledger.close(std::exchange(moved_, {}).size()).has_entry && !continues) runs_.push_back(id);
  }
  // A row without an identity doesn't match.
  bool was_moved_by(const std::string& run, const std::string& identity) {
    const auto rows = list_session_operations(db, run);
    return std::ranges::count(rows, std::optional(identity), &FileOperation::identity) > 0;
  }
  // Returns whether it has moved. The identity is read before, while the file is still at the old
  // path.
  bool move(LedgerRun& ledger, const std::string& from, const std::string& to) {
    if (is_dying_) told("  " + from + " -> " + to);  // It may not come farther.
    const std::string identity = identity_of(folder / from).value_or("");
    // When a run goes on, this leaves alone what it had moved in an earlier round, but not what it
    // has moved in the present one.
    if (only_takes_new_ones_ && !moved_.contains(identity) && was_moved_by(ledger.session_id(), identity))
      return false;
    const LedgerMoveResult result = ledger.move({.from = folder / from, .to = folder / to});
    const bool has_moved = result.state == LedgerMoveResult::State::kMoved;
    // The place may differ from the one asked for, so the story tells the real one. "(stays)"
    // begins with a bracket, by which repeat_step() knows that it is no move.
    if (!is_dying_) told("  " + from + " -> " + (has_moved ? short_path(result.place) : "(stays)"));
    if (has_moved) moved_.insert(identity);
    return has_moved;
  }

  // An older run goes on one time in five, but not when the order is kept: its new steps would
  // come after those of later runs, and there would be no plain order to undo them in.
  void sort() {
    const bool continues = !keeps_order_ && !runs_.empty() && any(5) == 0;
    const std::string id = continues ? one_of(runs_) : new_run();
    if (continues) told("continue " + id);
    run(id, continues, [&](LedgerRun& ledger) {
      // The limit is drawn anew on each pass. The first file is certain, a second comes two times
      // in three, a third then one time in three, and there is no fourth.
      for (size_t i = 0; i < 1 + any(3); ++i) {
        const std::string file = one_of(files());
        // Four new names are few enough that files often want the same place.
        const std::string name =
            any(4) ? fs::path(file).filename().native() : "new " + std::to_string(any(4));
        const bool goes_to_the_top = is_hard_ && any(6) == 0;
        move(ledger, file, goes_to_the_top ? name : any_folder() + "/" + name);
      }
    });
  }

  // Moves a folder into another one or to a new name. A target inside the folder itself, or one
  // that exists, ends it before a run is begun, so no number is used up.
  void move_folder() {
    const std::vector<std::string> all = folders();
    if (all.empty()) return;
    const std::string from = one_of(all), name = fs::path(from).filename();
    const bool goes_to_the_top = is_hard_ && any(4) == 0;
    const std::string to = goes_to_the_top ? name : any(2) ? any_folder() + "/" + name : any_folder();
    if (is_within(to, from) || fs::exists(folder / to)) return;
    run(new_run(" moves a folder"), false, [&](LedgerRun& ledger) { move(ledger, from, to); });
  }

  // Moves the files one by one and keeps their places below the folder: with A into B, A/C/d
  // becomes B/C/d. Neither may lie within the other.
  void merge() {
    const std::vector<std::string> all = folders();
    if (all.empty()) return;
    const std::string from = one_of(all), to = moves_folders_ ? any_folder() : one_of(all);
    if (is_within(to, from) || is_within(from, to)) return;
    run(new_run(" merges " + from + " into " + to), false, [&](LedgerRun& ledger) {
      bool has_moved = false;
      for (const std::string& file : files()) {
        if (is_within(file, from)) has_moved |= move(ledger, file, to + file.substr(from.size()));
      }
      if (has_moved) remove_left_folders(ledger, from);  // Else the program removes none.
    });
  }
  // Reads the tree again after the moves and hands over the folders that are still there at or
  // below the old place.
  void remove_left_folders(LedgerRun& ledger, const std::string& from) {
    std::vector<fs::path> left;
    for (const std::string& each : folders()) {
      if (is_within(each, from)) left.push_back(folder / each);
    }
    ledger.remove_left_folders(left);
  }

  // For a and b: a goes to "a (moving)", b to a, and "a (moving)" to b. These are three moves of
  // two files, and moved_ counts two. check_laws() later makes sure that no halfway name is left.
  void swap() {
    const std::string one = one_of(files()), other = one_of(files());
    if (one == other) return;
    run(new_run(" lets two files change places"), false, [&](LedgerRun& ledger) {
      move(ledger, one, one + " (moving)");
      move(ledger, other, one);
      move(ledger, one + " (moving)", other);
    });
  }

  // --- What a person does ---

  void touch_anything() {
    // The local name hides the method, hence this->.
    const std::vector<std::string> files = this->files(), there = folders();
    const std::string file = one_of(files), name = "by hand " + std::to_string(++count_touched_);
    const auto into = [&] { return there.empty() || any(4) == 0 ? "" : one_of(there) + "/"; };
    // The last two cases change which file has a path, so they are left out where identities are
    // to be kept. 4 and 5 have no case of their own and both move or delete a folder.
    switch (any(keeps_identities_ ? 6 : 8)) {
      case 0:
        // With four files or fewer it passes an empty path, which is refused, so there is always a
        // file to pick.
        return delete_by_hand(files.size() > 4 ? file : "");
      case 1:
        // If the file is away from home, its home may be free, and the person's own file then
        // takes that place.
        return put_by_hand(any(2) ? read(file) : into() + name);
      case 2:
        return make_folder_by_hand(any(2) && !homes_.empty() ? one_of(homes_) : into() + name);
      case 3: {  // Often it goes home.
        const fs::path home = read(file);
        const std::string around = any(2) ? home.parent_path().native() + "/" : into();
        return drag(file, around + (any(2) ? home.filename().native() : name));
      }
      case 6:
        return exchange(file, one_of(files));
      case 7:
        return save_anew(file);
      default:
        if (there.empty()) return;
        const std::string from = one_of(there);
        // Just empty folders are deleted, so no file goes with them unnoticed.
        if (fs::is_empty(folder / from) && any(2)) return delete_by_hand(from);
        const fs::path own = from;
        return drag(from, any(2) ? own.parent_path() / name : fs::path(into()) / own.filename());
    }
  }
  // The parent has to exist, since a person can't drop a thing into a folder that isn't there.
  bool is_free(const fs::path& place) {
    return !fs::exists(folder / place) && fs::is_directory((folder / place).parent_path());
  }
  // The home of a file from the top has no parent, so its place may come as "/a". relative_path()
  // makes that "a"; otherwise joining it to the sorted folder would lead to the root of the disk.
  void drag(const std::string& from, const fs::path& place) {
    const std::string to = place.relative_path().lexically_normal();
    if (!fs::exists(folder / from) || !is_free(to) || is_within(to, from)) return;
    told("by hand: " + from + " -> " + to);
    // Before the move, because touch() goes by the paths of the moment.
    touch(from);
    move_by_hand(from, to);
  }
  // Goes by way of a third name, as a direct rename would replace the other file.
  void exchange(const std::string& one, const std::string& other) {
    if (one == other || !fs::exists(folder / one) || !fs::exists(folder / other)) return;
    told("by hand: " + one + " <-> " + other);
    touch(one);
    touch(other);
    move_by_hand(one, one + "~");
    move_by_hand(other, one);
    move_by_hand(one + "~", other);
  }
  // As editors do: it is another file then, in the same place.
  void save_anew(const std::string& file) {
    if (!fs::exists(folder / file)) return;
    told("saves " + file);
    touch(file);
    let_clock_come_after();
    // The rename puts a newly written file over the old one. The content is the same, so contents_
    // needn't change.
    fs::rename(sandbox_.write("saved", read(file)), folder / file);
  }
  void delete_by_hand(const std::string& path) {
    if (path.empty() || !fs::exists(folder / path)) return;
    told("deletes " + path);
    touch(path);
    fs::remove_all(folder / path);
    // The person may delete, the program may not. So the expected contents are taken anew here, or
    // the first law would blame the program.
    contents_ = contents();
  }
  // The content starts with kOwn and is no path, so the last check doesn't look for a home of this
  // file.
  void put_by_hand(const std::string& file) {
    if (!is_free(file)) return;
    told("puts " + file);
    has_touched_ = true;
    let_clock_come_after();
    put(file, kOwn + std::to_string(++count_touched_));
    contents_ = contents();
  }
  void make_folder_by_hand(const std::string& place) {
    if (!is_free(place)) return;
    told("makes " + place);
    has_touched_ = true;
    let_clock_come_after();
    fs::create_directory(folder / place);
    let_grow_older(folder / place);
  }

  // As on a new disk, or by a backup or sync program: all is there, and the system takes it for something
  // else.
  void write_anew(const std::string& path) {
    told("writes " + path + " anew");
    // take_step() and play() look at this, so it happens once in a history.
    has_written_anew_ = true;
    let_clock_come_after();
    if (path == ".") let_runs_grow_old();
    const fs::path place = path == "." ? folder : folder / path, first = sandbox_ / "first";
    // Set aside and copied back. cp -a keeps times and rights, but the copies are new files to the
    // system. The quotes are for the blanks in names.
    fs::rename(place, first);
    ASSERT_EQ(std::system(("cp -a '" + first.native() + "' '" + place.native() + "'").c_str()), 0);
    fs::remove_all(first);
  }

  // What is at home in a folder belongs to it wherever that is. What only lies in it goes home, unless the
  // person has taken it out of the sorted folder.
  void touch(const std::string& path) {
    // Has to run before the disk changes. If the person moves a folder that was first A and also
    // holds B/a, then A/a and A/c count as touched, even if they lie elsewhere by now, while B/a
    // was just taken along.
    has_touched_ = true;
    const auto add = [&](const std::string& first, std::set<std::string>& contents) {
      std::ranges::copy_if(contents_, std::inserter(contents, contents.end()),
                           [&](const std::string& each) { return is_within(each, first); });
    };
    add(path, touched_);
    // The folders inside are looked up by identity, since they may have had other names at first.
    for (const std::string& each : folders()) {
      const auto first = first_places_.find(identity_of(folder / each).value_or(""));
      if (is_within(each, path) && first != first_places_.end()) add(first->second, touched_);
    }
    for (const std::string& file : files()) {
      if (is_within(file, path)) (file == path ? touched_ : taken_along_).insert(read(file));
    }
  }
  // Also those that were made again, perhaps where a run had put them: it is the one that was there last.
  void know_first_folders() {
    // Runs after each step that is checked, so a new folder is known before a later step moves it.
    for (const std::string& each : folders()) {
      const std::string identity = identity_of(folder / each).value_or("");
      const auto last = last_there_.find(each);
      // emplace() leaves a known folder as it is. One with a new identity takes over the first
      // place of whichever was last seen at this path.
      if (last != last_there_.end()) first_places_.emplace(identity, last->second);
      const auto known = first_places_.find(identity);
      // Say A was moved to D: D now stands for A, and a folder made again at D later belongs to A
      // as well.
      if (known != first_places_.end()) last_there_[each] = known->second;
    }
  }

  // --- Undos ---

  void revert() {
    // Picks one of the places the file has been at. One that is occupied is left out, and so is
    // the halfway name of a swap.
    const std::string file = one_of(files());
    const auto past = file_history_by_path(db, (folder / file).native());
    if (past.empty()) return;
    const std::string& place = one_of(past).operation.source_path;
    if (!file_facts(place) && !place.ends_with(" (moving)")) revert(file, short_path(place));
  }
  // One file goes back out of turn, so the strict law about order no longer holds afterwards. A
  // refusal is told and is no failure.
  void revert(const std::string& file, const std::string& place) {
    told("revert " + file + " to " + place);
    leave_order();
    try {
      const auto result =
          execute_file_revert(*db, (folder / file).native(), (folder / place).native(), {}, false);
      told("  to " + short_path(result.restored_to.value_or("")));
    } catch (const Error& error) {
      told(std::string("  refused: ") + error.what());
    }
  }

  // Asks the program's own list, so the stories undo just what a person could.
  std::set<std::string> undoable() {
    std::set<std::string> undoable;
    for (const RestorableSession& session : list_restorable_sessions(db, {}, false))
      undoable.insert(session.id);
    return undoable;
  }
  // The run whose last standing step is the latest; one without any counts as -1. The set must not
  // be empty.
  std::string newest(const std::set<std::string>& runs) {
    const FileLines lines = FileLines::read(*db);
    const auto last_step = [&](const std::string& run) {
      const std::vector<int> steps = lines.standing_steps_of(run);
      return steps.empty() ? -1 : steps.back();
    };
    return *std::ranges::max_element(runs, {}, last_step);
  }
  // Looks from the run's first standing step on. If run 1 has moved something, then run 2, then
  // run 1 again, undoing run 1 leaves out the step of run 2 in between. A run with no standing
  // step leaves out none.
  bool leaves_out_a_newer_one(const std::string& id) {
    const FileLines lines = FileLines::read(*db);
    const std::vector<int> own = lines.standing_steps_of(id);
    for (int step = own.empty() ? lines.count() : own.front(); step < lines.count(); ++step) {
      if (lines.at(step).stands() && lines.at(step).session != id) return true;
    }
    return false;
  }
  // Kept as a file because a flag in memory would be lost with the process that dies. begin()
  // removes it.
  void leave_order() { sandbox_.write(kNotInOrder, ""); }  // The program may be about to die.
  bool is_in_order() { return !fs::exists(sandbox_ / kNotInOrder); }

  // Now and then the person stops an undo, at whatever it does to the disk just then.
  template <class Undo>
  void let_run(const Undo& undo) {
    // A new one each time, or the stop of an earlier undo would still hold.
    run_ = quorva::Run();
    UndoContext context = undo_search_roots(run_, {});
    std::optional<DiskTrouble> stop;
    if (is_hard_ && may_stop_ && any(3) == 0) stops_at_ = 1 + any(20);
    if (stops_at_ > 0) {
      told("  (to be stopped at step " + std::to_string(stops_at_) + ")");
      // Setting the number back to 0 lets just this one undo be stopped. The trouble stays in
      // place until the undo has returned.
      stop.emplace(std::exchange(stops_at_, 0), [this] { run_.stop("enough"); });
    }
    undo(context);
    if (run_.stopped()) told("  which was stopped");
  }
  // Nothing when it was refused.
  std::optional<UndoResult> let_undo(const std::string& id, const std::vector<ConflictResolution>& answers) {
    // Stays empty if the program refuses, which is told in the story and is no failure here.
    std::optional<UndoResult> result;
    let_run([&](UndoContext& running) {
      try {
        result = undo_session(*db, id, answers, running);
        told("  " + result->status_message);
        for (const Sentence& error : result->errors) told("  " + error.text);
      } catch (const Error& error) {
        told(std::string("  refused: ") + error.what());
      }
    });
    return result;
  }

  // Where the check says that each file will lie, by its content.
  std::map<std::string, std::string> promised_places(const PreflightResult& check) {
    std::map<std::string, std::string> promised;
    const auto rows = list_session_operations(db, check.session_id);
    for (const PreflightEntry& entry : check.operations) {
      // Where the check has found the file, or else the place that history has for it.
      const std::string now = entry.actual_location.value_or(entry.recorded_target);
      const bool stays =
          entry.status == PreflightStatus::kMissing || entry.status == PreflightStatus::kConflict;
      const auto row = std::ranges::find(rows, entry.operation_id, &FileOperation::id);
      const bool is_another =  // And the one that is missed was deleted.
          entry.status == PreflightStatus::kMissing && identity_of(now) != row->identity;
      // Folders and files that are gone have no promise. Nor has another file that now lies at the
      // path of a missing one, which its identity gives away.
      if (!fs::is_regular_file(now) || is_another) continue;
      std::string& place = promised[read(short_path(now))];
      place = stays ? now : entry.undo_destination;
      // This warning changes the promise: its first fact is compared with where the file lies now,
      // and the second is then taken as the place where it will be.
      for (const Sentence& warning : check.warnings) {
        const bool is_about_it =
            warning.code == kStaysInFolder.code && std::get<std::string>(warning.facts[0].value) == now;
        if (is_about_it) place = std::get<std::string>(warning.facts[1].value);
      }
    }
    return promised;
  }

  // The promise has to be read before the undo changes anything. Afterwards each file is looked up
  // by its content and must lie exactly where the check had said.
  virtual void undo_one(const std::string& id) {
    UndoContext context = undo_search_roots({}, {});
    std::map<std::string, std::string> promised = promised_places(preflight_undo_session(*db, id, context));
    const bool keeps_both = !is_hard_ && !keeps_order_ && any(5) == 0;
    told("undo " + id + (keeps_both ? kBeside : ""));
    // Asked while the steps of this run still stand, as it goes by them.
    if (keeps_both || leaves_out_a_newer_one(id)) leave_order();
    std::vector<ConflictResolution> answers;
    for (const FileOperation& operation : list_session_operations(db, id)) {
      if (keeps_both) answers.push_back({operation.id, UndoAction::kRename});
    }
    let_undo(id, answers);
    if (run_.stopped() || keeps_both) return;  // The check can't know the new names.
    for (const auto& [content, place] : promised) EXPECT_EQ(folder / where(content), place) << content;
  }
  // Works through the runs that could be undone at the start. Undoing one may settle another, so
  // each is looked up again before its turn. Each pass takes one out, and so the loop ends.
  void undo_one_by_one() {
    told("undo one by one");
    for (std::set<std::string> runs = undoable(); !runs.empty();) {
      const std::string next = keeps_order_ ? newest(runs) : one_of(runs);
      if (undoable().contains(next)) undo_one(next);
      runs.erase(next);
    }
  }

  // The preview and the sweep must agree on the numbers of files and folders, unless the sweep was
  // stopped. As long as a run can be undone, the preview must have something to offer.
  virtual void put_everything_back() {
    UndoContext check = undo_search_roots({}, {});
    const RestorePreview preview = preview_restore_everything_scan(*db, {}, check);
    told("put everything back: " + std::to_string(preview.files_ready) + " promised");
    if (!undoable().empty())
      EXPECT_GT(preview.files + preview.only_marked, 0u) << "or its page has no button";
    let_run([&](UndoContext& running) {
      const RestoreResult result = restore_everything_sweep(*db, {}, running);
      told("  " + result.status_message);
      for (const Sentence& error : result.errors) told("  " + error.text);
      if (run_.stopped()) return;
      EXPECT_EQ(preview.files_ready, result.files_restored);
      EXPECT_EQ(preview.folders, result.folders_restored);
    });
  }
  // Takes back what belongs to one folder and may leave newer runs standing elsewhere, so the
  // order counts as left.
  void put_back_in(const std::string& chosen) {  // Of the runs that have worked in it.
    const RestoreScope scope{.folder = folder / chosen};
    UndoContext check = undo_search_roots({}, {});
    const RestorePreview preview = preview_restore_everything_scan(*db, scope, check);
    told("put back in " + chosen);
    leave_order();
    let_run([&](UndoContext& running) {
      const RestoreResult result = restore_everything_sweep(*db, scope, running);
      told("  " + result.status_message);
      if (!run_.stopped()) EXPECT_EQ(preview.files_ready, result.files_restored);
    });
  }

  // --- The laws ---

  virtual void check_laws() {
    if (std::getenv("TREES")) told("    now " + testing::PrintToString(tree()));
    // The first law. contents_ changes with what the person deletes or adds, so a difference here
    // comes from the program.
    EXPECT_EQ(contents(), contents_);
    for (const std::string& file : files()) EXPECT_FALSE(file.ends_with(" (moving)")) << "left halfway";
    // At the end of each check, so that folders made by this step are known before the next one.
    know_first_folders();
  }

  // As something that isn't back, or why it lies there, or a folder around it does.
  bool is_told(const std::string& file, bool only_as_taken) {
    const std::string place = folder / file, name = fs::path(file).filename();
    // An entry tells of the file if a fact gives its name or a folder around it, or if the entry
    // isn't undone and the file lies at or below its current path. With only_as_taken, the reason
    // must also be that something else has its place.
    const auto tells_of_it = [&](const SessionOperation& each) {
      const bool is_taken = each.why_it_stays.code == kStaysBesideOther.code;
      const bool is_named = std::ranges::any_of(each.why_it_stays.facts, [&](const Fact& fact) {
        const auto* text = std::get_if<std::string>(&fact.value);
        return text && (*text == name || is_within(place, *text));
      });
      const bool is_away = !each.operation.undone && is_within(place, each.current_path);
      return (is_taken || !only_as_taken) && (is_named || is_away);
    };
    return std::ranges::any_of(runs_, [&](const std::string& run) {
      return std::ranges::any_of(get_session_details(*db, run, true).operations, tells_of_it);
    });
  }

  virtual void expect_all_as_before() {
    check_laws();
    for (const std::string& file : files()) {
      const std::string home = read(file);
      // Files at home are fine. What the person has moved, or put there, has no home that the
      // program must bring it to.
      if (file == home || touched_.contains(home) || home.starts_with(kOwn)) continue;
      // In order, the one excuse for a file that isn't home is that its place was taken. Out of
      // order, or when it was taken along, any entry that tells of it will do.
      const bool must_be_home = is_in_order() && !taken_along_.contains(home);  // Unless a person's is there.
      EXPECT_TRUE(is_restored_name(file, home) || is_told(file, must_be_home)) << home << " lies at " << file;
    }
    // The folders and their rights can be compared exactly only if no run was left out and no
    // person has interfered.
    if (!is_in_order() || has_touched_) return;
    auto now = rights_of_folders();
    std::erase_if(now, [&](const auto& each) {  // After a kill, one that a run had made may be left.
      const bool may_stay = has_written_anew_ || (has_died_ && fs::is_empty(folder / each.first));
      // A first folder isn't excused, so one that is missing or has other rights still shows.
      return may_stay && !first_folders_.contains(each.first);
    });
    EXPECT_EQ(now, first_folders_);
  }

  // Else Activity doesn't tell that these are back.
  void expect_marks() {
    // Looks at the undo that history ends with, if it ends with one: whatever that has settled
    // must be marked as undone. With no lines the loop doesn't run, so the last line isn't asked
    // for.
    const FileLines lines = FileLines::read(*db);
    for (int undo = 0; undo < lines.count(); ++undo) {
      const bool was_just_made = lines.at(undo).session == lines.at(lines.count() - 1).session;
      if (lines.at(undo).by != FileLines::By::kUndo || !was_just_made) continue;
      for (const int step : lines.settled_by(undo))
        EXPECT_TRUE(lines.at(step).undone) << lines.at(step).to << " is back, and isn't marked";
    }
  }

  // --- Stories ---

  virtual void take_step() {
    // Not while dying, and neither is the person's turn below: what they note in the members would
    // be lost with the process, and the laws need it afterwards.
    if (writes_anew_ && !has_written_anew_ && !is_dying_ && any(5) == 0) {
      const std::vector<std::string> there = folders();
      return write_anew(there.empty() || any(2) ? "." : one_of(there));
    }
    if (touches_things_ && !is_dying_ && any(4) == 0) return touch_anything();
    // Seven steps of eight move or merge folders here, three moves to one merge. The eighth goes
    // on to the usual choice.
    if (moves_folders_ && any(8) > 0) return any(4) ? move_folder() : merge();
    switch (any(10)) {
      case 0:
      case 1:
        return move_folder();
      case 2:
        return merge();
      case 3:
        // A revert would leave the order, so a history that keeps it lets files change places
        // instead.
        return keeps_order_ ? swap() : revert();
      case 4:
        if (is_hard_ && !keeps_order_ && any(3) == 0 && !folders().empty())
          return put_back_in(one_of(folders()));
        if (!undoable().empty()) undo_one(keeps_order_ ? newest(undoable()) : one_of(undoable()));
        return;
      case 5:
        return swap();
      // 6 to 9, so four of these ten are plain sorts.
      default:
        return sort();
    }
  }

  // The program dies at that step, and starts again.
  void die_at(int step, const std::function<void()>& what) {
    // The step runs in a process of its own, which the system ends at the given disk step. The
    // parent then reads what was told, lets the program recover as at a start, and checks the
    // marks.
    told("It dies at step " + std::to_string(step) + " of:");
    const bool has_died = dies_at(step, {}, [&] {
      const auto* of_parent = new std::shared_ptr(db);  // Which is not to be closed here.
      // The new process works with a database connection of its own.
      db = Database::open(sandbox_ / "quorva.db", {});
      is_dying_ = true;
      what();
    });
    const std::string words = sandbox_.read(kLastWords);
    // The last line may have been cut off, so a line break is added where it lacks one; the next
    // step has to start on a line of its own.
    story_ += words + (words.empty() || words.ends_with('\n') ? "" : "\n") +
              (has_died ? "" : "  which had ended before\n");
    has_died_ = has_died_ || has_died;
    fs::remove(sandbox_ / kLastWords);
    recover();
    expect_marks();
    // Counts as the dead process did: after run 4, its new run was run 5. The number is used up
    // even if there was no new run, and it is listed if history knows it.
    const std::string run = "run " + std::to_string(++count_);
    if (get_session_status(db, run)) runs_.push_back(run);
  }

  // Some steps, each followed by the laws, then the undos and the final check. There are 4 to 13
  // steps in the hard ones, 4 to 23 where folders are moved, and 4 to 8 otherwise.
  void play() {
    keeps_order_ = any(2);
    for (size_t steps = 4 + any(is_hard_         ? 10
                                : moves_folders_ ? 20
                                                 : 5);
         steps > 0 && !HasFailure(); --steps) {
      is_hard_&& any(20) == 0 ? die_at(1 + any(25), [&] { take_step(); }) : take_step();
      check_laws();
    }
    if (HasFailure()) return;
    // If chance hasn't brought it about, it happens now, so a test about this does see it.
    if (writes_anew_ && !has_written_anew_) write_anew(".");
    // From here on the undos have to finish, or the last check would blame them for what a stop
    // has left.
    may_stop_ = false;
    const bool is_one_by_one = any(3);
    if (is_one_by_one) undo_one_by_one();
    // When the runs were undone in order and nobody has interfered, that alone must have brought
    // all home, so no second undo helps.
    if (!is_one_by_one || !is_in_order() || has_touched_) put_everything_back();
    expect_all_as_before();
  }

  // In the hard ones several folders have subfolders of the same name, and the person has empty ones with
  // rights of their own.
  void lay_out(int seed) {
    random_.seed(-seed);  // Its history has numbers of its own.
    std::vector<std::string> files = {"a", "b", "A/a", "A/c", "B/a", "B/C/d", "B/C/e"};
    static const std::vector<std::string> kFolders = {"", "A/", "B/", "C/", "A/C/", "B/C/", "C/A/", "D/C/"};
    // With a single file, the moves are nearly all about folders.
    if (moves_folders_) files = {"A/a"};  // So that each soon has the place of another.
    for (std::string& file : files) {
      // Two files may get the same path. The second then replaces the first, and the history
      // simply has fewer files.
      if (is_hard_ && any(2)) file = one_of(kFolders) + fs::path(file).filename().native();
      put(file, file);
    }
    if (!is_hard_) return;
    for (const auto& [path, rights] : kEmptyFolders) {
      fs::create_directories(folder / path);
      fs::permissions(folder / path, rights);
    }
  }
  // A file written last is younger than all that was laid out. Once it is old enough, so is the
  // rest, and one wait serves for all.
  void let_all_grow_older() {
    const fs::path newest = sandbox_.write("newest", "");
    let_grow_older(newest);
    fs::remove(newest);
  }

  // The database is shared by all seeds, so the runs of the one before have to go. The tree must
  // be in place by now, as the first contents, folders and rights are read from it.
  void begin() {
    Connection(db).batch("DELETE FROM file_operations; DELETE FROM sort_sessions");
    fs::remove(sandbox_ / kNotInOrder);
    contents_ = contents();
    first_folders_ = rights_of_folders();
    first_places_.clear();
    last_there_.clear();
    // Before know_first_folders(), which takes the first places from here.
    for (const auto& [first, _] : first_folders_) last_there_.emplace(first, first);
    know_first_folders();
    touched_.clear();
    taken_along_.clear();
    homes_.clear();
    runs_.clear();
    // The first line is the tree, from which repeat() lays it out again.
    story_ = testing::PrintToString(tree()) + "\n";
    count_ = 0;
    may_stop_ = true;
    has_touched_ = keeps_order_ = has_written_anew_ = has_died_ = false;
  }

  // Each person's folder has to grow older before the first run, so those of many are made at once.
  template <class Play>
  void play_all(const Play& play, int usual_runs = 60) {
    // With 250 seeds the trees are laid out at 0, 100 and 200, and each waits in the sandbox under
    // its seed. The rename into place keeps the folders the same to the system, so they don't have
    // to grow older again.
    constexpr size_t kAtOnce = 100;
    const std::vector<int> all = seeds(usual_runs);
    for (size_t i = 0; i < all.size() && !HasFailure(); ++i) {
      fs::remove_all(folder);
      if (i % kAtOnce == 0) {
        for (size_t next = i; next < std::min(i + kAtOnce, all.size()); ++next) {
          lay_out(all[next]);
          fs::rename(folder, sandbox_ / std::to_string(all[next]));
        }
        let_all_grow_older();
      }
      fs::rename(sandbox_ / std::to_string(all[i]), folder);
      // Seeded anew after the layout, so a seed plays the same history alone as among many.
      random_.seed(all[i]);
      begin();
      play();
      if (HasFailure()) ADD_FAILURE() << "SEED=" << all[i] << "\n" << story_;
      if (std::getenv("TREES")) std::cout << "SEED=" << all[i] << "\n" << story_;  // To compare two builds.
    }
  }

  // A history as it was told. So one that has failed can be repeated with less in it.
  void repeat(const std::string& story) {
    // Takes the tree from the first line, then the steps, and puts everything back at the end even
    // if the story doesn't say so.
    fs::remove_all(folder);
    fs::create_directories(folder);
    std::istringstream in(story);
    std::vector<std::string> lines;
    for (std::string line; std::getline(in, line);) lines.push_back(line);
    // "A/a: A/a" is a file, and what stands before the colon is used as both its path and its
    // content. "E/" is an empty folder.
    const std::regex file("\"(.+?)(/|: .+?)\"");
    for (std::sregex_iterator each(lines[0].begin(), lines[0].end(), file), end; each != end; ++each) {
      const std::string path = (*each)[1];
      (*each)[2] == "/" ? void(fs::create_directories(folder / path)) : put(path, path);
    }
    // The story doesn't tell rights, so these folders get theirs again if they are in it.
    for (const auto& [path, rights] : kEmptyFolders) {
      if (fs::exists(folder / path)) fs::permissions(folder / path, rights);
    }
    let_all_grow_older();
    begin();
    // So an undo is stopped only where the story says so.
    may_stop_ = false;
    repeat_steps({lines.begin() + 1, lines.end()});
    put_everything_back();
    expect_all_as_before();
  }

  // A step is a line without a blank in front, together with the lines below it that have one. The
  // laws are left to the parent while a process is dying.
  void repeat_steps(std::vector<std::string> lines) {
    for (auto step = lines.begin(); step != lines.end();) {
      const auto next =
          std::find_if(step + 1, lines.end(), [](const auto& line) { return !line.starts_with(" "); });
      repeat_step(*step, {step + 1, next});
      if (!is_dying_) check_laws();
      step = next;
    }
  }

  // Lines that fit no pattern are passed over, and a step whose file or run is gone does nothing.
  // So steps can be cut from a story and the rest still plays.
  void repeat_step(const std::string& step, std::vector<std::string> details) {
    std::smatch part;
    // Each call overwrites part, so what is still needed from one match has to be copied before
    // the next.
    const auto says = [&](const char* text, const std::string& line) {
      return std::regex_match(line, part, std::regex(text));
    };
    if (says("It dies at step (\\d+) of:", step)) {
      // Takes off the two blanks that told() put in front, so that the lines read as steps again.
      for (std::string& line : details) line.erase(0, 2);
      die_at(std::stoi(part[1]), [&] { repeat_steps(details); });
    } else if (says("(continue )?(run \\d+)( merges (.+) into .+| .+)?", step)) {
      // "run 3 merges A into B" gives run 3 and A. With other words after the number, merged stays
      // empty and no folders are removed.
      const std::string id = part[2], merged = part[4];
      const bool continues = part[1].matched;
      told(step);
      const bool is_inside = !details.empty() && says(" in (.+)", details[0]);
      run_in(is_inside ? folder / part[1].str() : folder, id, continues, [&](LedgerRun& ledger) {
        bool has_moved = false;
        for (const std::string& line : details) {
          // Moves that were told as "(stays)", or whose source isn't there, are left out.
          const bool is_move = says("  (.+) -> ([^(].*)", line) && fs::exists(folder / part[1].str());
          has_moved |= is_move && move(ledger, part[1], part[2]);
        }
        if (has_moved && !merged.empty()) remove_left_folders(ledger, merged);
      });
    } else if (says("undo (run \\d+)(, .+)?", step) && undoable().contains(part[1])) {
      const std::string run = part[1];
      answer_ = part[2];
      if (!details.empty() && says("  \\(to be stopped at step (\\d+)\\)", details[0]))
        stops_at_ = std::stoi(part[1]);
      undo_one(run);
    } else if (says("by hand: (.+) -> (.+)", step)) {
      drag(part[1], part[2].str());
    } else if (says("by hand: (.+) <-> (.+)", step)) {
      exchange(part[1], part[2]);
    } else if (says("makes (.+)", step)) {
      make_folder_by_hand(part[1]);
    } else if (says("deletes (.+)", step)) {
      delete_by_hand(part[1]);
    } else if (says("writes (.+) anew", step)) {
      write_anew(part[1]);
    } else if (says("saves (.+)", step)) {
      save_anew(part[1]);
    } else if (says("puts (.+)", step)) {
      put_by_hand(part[1]);
    } else if (says("revert (.+) to (.+)", step)) {
      revert(part[1], part[2]);
    } else if (step == "undo one by one") {
      undo_one_by_one();
    } else if (says("put back in (.+)", step)) {
      if (fs::exists(folder / part[1].str())) put_back_in(part[1]);
    } else if (says("put everything back.*", step)) {
      put_everything_back();
    }
  }

  // STORY takes the place of the stories given by the test, and its file counts as a single one.
  // The first failure ends it, with the story as it went this time.
  void play_stories(std::vector<std::string> stories) {
    if (const char* file = std::getenv("STORY")) {
      std::ifstream in(file);
      stories = {{std::istreambuf_iterator<char>(in), {}}};
    }
    for (const std::string& story : stories) {
      repeat(story);
      if (std::getenv("STORY")) std::cout << story_;
      if (HasFailure()) FAIL() << story_;
    }
  }

  const std::map<std::string, fs::perms> kEmptyFolders = {{"E", fs::perms(0750)}, {"B/E", fs::perms(0700)}};
  // These two are names of files in the sandbox, because a process that dies can leave nothing
  // else behind.
  static constexpr const char* kLastWords = "last words";
  static constexpr const char* kNotInOrder = "an undo has left out a newer run";
  // No path begins like this, so such a content is known as the person's.
  static constexpr const char* kOwn = "own file ";
  // Part of the told line of an undo; repeat_step() puts it into answer_.
  static constexpr const char* kBeside = ", beside what has their places";

  // What a test is about:
  bool is_hard_ = false;
  bool moves_folders_ = false;  // And little else.
  bool touches_things_ = false;
  bool writes_anew_ = false;          // Once.
  bool keeps_identities_ = false;     // Then nothing is saved anew, or has another's place by hand.
  bool only_takes_new_ones_ = false;  // When a run goes on.

  // Each draw shifts those after it, so adding or removing one changes what a given seed plays.
  std::mt19937 random_;
  std::string story_;
  bool keeps_order_ = false;  // All undos take back the newest run.
  bool may_stop_ = true;
  // 0 means that the next undo isn't stopped. A story can set it, or let_run() draws it.
  int stops_at_ = 0;
  std::string answer_;     // ", beside what has their places": of the next undo, for a test that asks for it.
  bool is_dying_ = false;  // In a process of its own.
  // The full name is needed, since testing::Test has a member called Run.
  quorva::Run run_;
  int count_ = 0;
  int count_touched_ = 0;
  std::vector<std::string> runs_;
  std::set<std::string> moved_;  // By the run that goes on, by identity.
  std::set<std::string> homes_;  // Where folders are or were.
  // What must still be there. Set at the start, and again after the person has deleted or added
  // something.
  std::multiset<std::string> contents_;
  std::map<std::string, fs::perms> first_folders_;
  std::map<std::string, std::string> first_places_;  // Of folders, by identity,
  std::map<std::string, std::string> last_there_;    // and by where each was seen last.
  bool has_written_anew_ = false;
  bool has_died_ = false;
  bool has_touched_ = false;           // A person anything.
  std::set<std::string> touched_;      // What lies, or was at home, in what they have moved,
  std::set<std::string> taken_along_;  // or only lay in it.
};

}  // namespace quorva
