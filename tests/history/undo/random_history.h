// Any history of sorts, moved folders, merges, reverts and things moved by hand, with undos in any order,
// stops and kills. After every step the laws must hold that a test sets. SEED=7 RUNS=1 repeats one,
// STORY=file plays one as it was told.
#pragma once

#include <gmock/gmock.h>

#include <fstream>
#include <iostream>
#include <map>
#include <memory>
#include <random>
#include <regex>
#include <set>
#include <sstream>

#include "base/paths.h"
#include "db/ledger/file_tracing.h"
#include "db/ledger/session_history.h"
#include "history/ledger/file_lines.h"
#include "history/ledger/identity.h"
#include "history/undo/file_revert.h"
#include "history/undo/restore_everything.h"
#include "history/undo/undo_preflight.h"
#include "history/way_back/after_undo.h"
#include "os/file_facts.h"
#include "tests/disk_trouble.h"
#include "tests/history/undo_test_base.h"
#include "tests/seeds.h"

namespace quorva {

namespace fs = std::filesystem;

class RandomHistoryBase : public UndoTestBase {
 protected:
  size_t any(size_t count) { return std::uniform_int_distribution<size_t>(0, count - 1)(random_); }
  template <class List>
  const auto& one_of(const List& list) {
    return *std::next(list.begin(), any(list.size()));
  }
  void told(const std::string& step) {
    story_ += step + "\n";
    if (is_dying_) std::ofstream(sandbox_ / kLastWords, std::ios::app) << "  " << step << "\n";
  }

  using Identities = std::map<std::string, std::string>;  // Of folders, with their places.

  // Each file holds its own first place.
  std::vector<std::string> files() {
    std::vector<std::string> files;
    for (const auto& entry : fs::recursive_directory_iterator(folder)) {
      if (entry.is_regular_file()) files.push_back(short_path(entry.path()));
    }
    std::ranges::sort(files);
    return files;
  }
  std::vector<std::string> folders() {
    std::vector<std::string> folders;
    for (const auto& entry : fs::recursive_directory_iterator(folder)) {
      if (entry.is_directory()) folders.push_back(short_path(entry.path()));
    }
    std::ranges::sort(folders);
    return folders;
  }
  std::multiset<std::string> contents() {
    std::multiset<std::string> contents;
    for (const std::string& file : files()) contents.insert(read(file));
    return contents;
  }
  std::string where(const std::string& content) {
    for (const std::string& file : files()) {
      if (read(file) == content) return file;
    }
    return "";
  }

  std::string any_folder() {
    static const std::vector<std::string> kNames = {"A", "B", "C", "D"};
    const std::vector<std::string> there = folders();
    if (is_hard_) {  // Most trouble comes from places where a folder is or was at home.
      homes_.insert(there.begin(), there.end());
      if (any(2)) return one_of(homes_);
    }
    if (!there.empty() && any(3) > 0) return one_of(there);
    return there.empty() || any(2) ? one_of(kNames) : one_of(there) + "/" + one_of(kNames);
  }

  void run(const std::string& what, const std::string& id, bool continues,
           const std::function<void(LedgerRun&)>& moves) {
    const std::vector<std::string> there = folders();
    const Identities others = identities();
    const bool is_inside = is_hard_ && !is_dying_ && !there.empty() && any(4) == 0;
    works_inside_ = works_inside_ || is_inside;
    const fs::path chosen = is_inside ? folder / one_of(there) : folder;
    if (is_inside) told(" in " + short_path(chosen));
    LedgerRun ledger(*db, {.id = id, .folder = chosen, .prompt = what, .continues = continues});
    moves(ledger);
    if (close(ledger) && !continues) runs_.push_back(id);
    note_made_again(others);
  }
  // Answers whether it has an entry. As sorts do, it counts once what has moved twice.
  bool close(LedgerRun& ledger) { return ledger.close(std::exchange(moved_, {}).size()).has_entry; }

  bool was_moved_by(const std::string& run, const std::string& identity) {
    const auto rows = list_session_operations(db, run);
    return std::ranges::count(rows, std::optional(identity), &FileOperation::identity) > 0;
  }

  bool move(LedgerRun& ledger, const std::string& from, const std::string& to) {
    if (is_dying_) told("  " + from + " -> " + to);  // It may not come farther.
    const std::string identity = identity_of(folder / from).value_or("");
    if (only_takes_new_ones_ && !moved_.contains(identity) && was_moved_by(ledger.session_id(), identity))
      return false;
    const LedgerMoveResult result = ledger.move({.from = folder / from, .to = folder / to});
    const bool has_moved = result.state == LedgerMoveResult::State::kMoved;
    if (!is_dying_) told("  " + from + " -> " + (has_moved ? short_path(result.place) : "(stays)"));
    if (has_moved) moved_.insert(identity);
    return has_moved;
  }

  void sort() {
    const bool continues = !runs_.empty() && any(5) == 0;
    const std::string id = continues ? one_of(runs_) : "run " + std::to_string(++count_);
    told((continues ? "continue " : "") + id);
    has_continued_ = has_continued_ || continues;
    run("sort", id, continues, [&](LedgerRun& ledger) {
      for (size_t i = 0; i < 1 + any(3); ++i) {
        const std::string file = one_of(files());
        const std::string name =
            any(4) ? fs::path(file).filename().native() : "new " + std::to_string(any(4));
        const bool goes_to_the_top = is_hard_ && any(6) == 0;
        move(ledger, file, goes_to_the_top ? name : any_folder() + "/" + name);
      }
    });
  }

  void move_folder() {
    const std::vector<std::string> all = folders();
    if (all.empty()) return;
    const std::string from = one_of(all);
    const std::string name = fs::path(from).filename();
    const bool goes_to_the_top = is_hard_ && any(4) == 0;
    const std::string to = goes_to_the_top ? name : any(2) ? any_folder() + "/" + name : any_folder();
    if (is_within(to, from) || fs::exists(folder / to) || holds_folder_made_by_hand(from)) return;
    const std::string id = "run " + std::to_string(++count_);
    told(id + " moves a folder");
    run("folder", id, false, [&](LedgerRun& ledger) { move(ledger, from, to); });
  }

  void merge() {
    const std::vector<std::string> all = folders();
    if (all.size() < (moves_folders_ ? 1 : 2)) return;
    const std::string from = one_of(all);
    const std::string to = moves_folders_ ? any_folder() : one_of(all);
    if (is_within(to, from) || is_within(from, to) || holds_folder_made_by_hand(from)) return;
    if (std::ranges::any_of(all,
                            [&](const auto& each) { return is_within(each, from) && was_renamed(each); }))
      return;
    const std::string id = "run " + std::to_string(++count_);
    told(id + " merges " + from + " into " + to);
    run("merge", id, false, [&](LedgerRun& ledger) {
      bool has_moved = false;
      for (const std::string& file : files()) {
        if (is_within(file, from)) has_moved |= move(ledger, file, to + file.substr(from.size()));
      }
      if (has_moved) remove_left_folders(ledger, from);  // Else the program removes none.
    });
  }
  void remove_left_folders(LedgerRun& ledger, const std::string& from) {
    std::vector<fs::path> left = {folder / from};
    for (const std::string& each : folders()) {
      if (is_within(each, from)) left.push_back(folder / each);
    }
    ledger.remove_left_folders(left);
  }

  void swap() {
    const std::string one = one_of(files()), other = one_of(files());
    if (one == other) return;
    const std::string id = "run " + std::to_string(++count_);
    told(id + " lets two files change places");
    run("swap", id, false, [&](LedgerRun& ledger) {
      move(ledger, one, one + " (moving)");
      move(ledger, other, one);
      move(ledger, one + " (moving)", other);
    });
  }

  // The person renames a folder that the program has moved, or drags it into another one. A merge that has
  // removed it, or will, would leave nothing to know it by.
  std::vector<std::string> moved_folders() {
    const FileLines lines = FileLines::read(*db);
    std::vector<std::string> moved = folders();
    std::erase_if(moved, [&](const std::string& each) {
      if (is_around_moved(lines, each)) return false;
      const auto item = lines.item_at(folder / each);
      const std::string* identity = item ? lines.identity(*item) : nullptr;
      if (!identity || *identity != identity_of(folder / each) || !lines.has_standing_steps(*item))
        return true;
      // One that an undo has made again on its way home: nobody here knows whose place it has.
      const std::string home = first_place(lines, *item);
      const bool is_own = std::ranges::any_of(first_folders_, [&](const auto& first) {
        return first.first == home || home_of(first.first) == home;
      });
      return is_own && !own_.contains(*identity);
    });
    return moved;
  }
  // One that a run has made around it, and in which nothing is at home.
  bool is_around_moved(const FileLines& lines, const std::string& place) {
    for (const std::string& file : files()) {
      if (is_within(file, place) && home_of(read(file)) == file) return false;
    }
    const auto around = lines.folder_known_at(folder / place);
    const bool was_made = around && lines.was_made(*around) && lines.steps_of(*around).empty() &&
                          !own_.contains(identity_of(folder / place).value_or(""));
    return was_made && std::ranges::any_of(fs::directory_iterator(folder / place), [&](const auto& inner) {
             const auto moved = inner.is_directory() ? lines.item_at(inner.path()) : std::nullopt;
             return moved && lines.has_standing_steps(*moved);
           });
  }
  std::string first_place(const FileLines& lines, Item item) {
    std::string path;
    std::set<Item> seen;  // A damaged ledger may tell that they had lain in each other.
    while (lines.path(item) != folder && seen.insert(item).second) {
      const std::vector<int>& steps = lines.steps_of(item);
      const auto place = steps.empty() ? lines.belongs(item) : lines.home_place(steps.front());
      path = path.empty() ? place.name : place.name + "/" + path;
      item = place.folder;
    }
    return path;
  }
  void rename_by_hand() {
    const std::vector<std::string> at_home = own_folders();  // A kill may have come before they moved.
    for (const std::string& each : moved_folders()) {
      if (std::ranges::count(at_home, each) > 0) continue;
      const bool may_leave = is_hard_ && !works_inside_;  // The sorted folder: what has left it stays there.
      const std::string into = may_leave && any(2) ? one_of(folders()) + "/" : "";
      const std::string name = (into.empty() ? each : into + fs::path(each).filename().native()) +
                               " by hand" + (named_.empty() ? "" : " " + std::to_string(named_.size()));
      if (fs::exists(folder / name) || is_within(into, each)) continue;
      return drag(each, name);
    }
  }

  // One that a run has made for its files alone.
  std::vector<std::string> made_folders() {
    const FileLines lines = FileLines::read(*db);
    std::vector<std::string> made = folders();
    std::erase_if(made, [&](const std::string& each) {
      const auto item = lines.folder_known_at(folder / each);
      const bool is_made = item && lines.was_made(*item) && lines.steps_of(*item).empty() &&
                           !lines.fates(*item).empty() && !lines.fates(*item).front().removed;
      const bool has_folders = std::ranges::any_of(fs::directory_iterator(folder / each),
                                                   [](const auto& inner) { return inner.is_directory(); });
      const std::string identity = identity_of(folder / each).value();
      const bool is_persons =  // Who had removed it, and an undo has made it again.
          own_.contains(identity) || made_by_hand_.contains(identity) ||
          (item && removed_.contains(first_place(lines, *item)));
      return !is_made || has_folders || is_persons;
    });
    return made;
  }
  void drag_made_folder() {
    const std::vector<std::string> made = made_folders();
    if (made.empty() || works_inside_) return;
    const std::string from = one_of(made), into = one_of(folders());
    const std::string to = into + "/" + fs::path(from).filename().native();
    if (!is_within(to, from) && !fs::exists(folder / to) && !would_lie_in_itself(from, into)) drag(from, to);
  }
  // Then a moved folder has its old place within itself, and stays. The page says why.
  bool would_lie_in_itself(const std::string& from, const std::string& into) {
    const FileLines lines = FileLines::read(*db);
    const FileLines::Item own = lines.folder_known_at(folder / from).value();
    const auto goes_back_into_it = [&](std::string_view around) {
      const auto item = lines.folder_known_at(folder / around);
      if (!item || lines.steps_of(*item).empty()) return false;
      const auto above = lines.folders_above(lines.home_place(lines.steps_of(*item).front()).folder);
      return std::ranges::count(above, own) > 0;
    };
    return goes_back_into_it(into) || std::ranges::any_of(folder_ancestors(into), goes_back_into_it);
  }

  // The person drags a sorted file elsewhere, or lets two of them change places. With both, nothing would be
  // left to find it by. After a run that did the same, the check may name a place halfway.
  virtual void drag_by_hand() {
    if (works_inside_) return;  // What has left the sorted folder stays there.
    const std::vector<std::string> sorted = sorted_files();
    if (sorted.empty()) return;
    const std::string one = one_of(sorted), other = one_of(sorted);
    const std::vector<std::string> there = folders();
    if (there.empty()) return;
    const std::string to = one == other ? one_of(there) + "/" + fs::path(one).filename().native() : other;
    if (one == other && fs::exists(folder / to)) return;
    drag(one, to);
  }
  // And then put one of their own in its place.
  void put_another_there() {
    const std::vector<std::string> sorted = sorted_files(), there = folders();
    if (sorted.empty() || there.empty()) return;
    const std::string file = one_of(sorted), to = one_of(there) + "/" + fs::path(file).filename().native();
    bool is_in_way =
        std::ranges::any_of(contents_, [&](const auto& each) { return is_within(home_of(each), file); });
    const FileLines lines = FileLines::read(*db);
    for (int step = 0; step < lines.count(); ++step)
      is_in_way = is_in_way || lines.at(step).from == folder / file || lines.home(step) == folder / file;
    for (const std::string_view around : folder_ancestors(file))
      is_in_way = is_in_way || has_home_at(std::string(around));
    if (is_in_way || is_own_file(read(file)) || fs::exists(folder / to)) return;
    drag(file, to);
    let_clock_come_after();
    put(file, kOwn + std::to_string(++count_put_));
    told("puts " + file);
    contents_ = contents();
  }
  // As editors do: it is another file then, in the same place. Elsewhere nothing would be left to know it by.
  void save_anew() {
    const std::vector<std::string> sorted = sorted_files();
    if (!sorted.empty()) save_anew(one_of(sorted));
  }
  void save_anew(const std::string& file) {
    told("saves " + file);
    let_clock_come_after();
    fs::rename(sandbox_.write("saved", read(file)), folder / file);
  }
  static bool is_own_file(const std::string& content) { return content.starts_with(kOwn); }
  // Before the next start: what a kill has left as "C (moving)".
  void drag_what_waits() {
    std::vector<std::string> waiting = folders();
    std::ranges::copy(files(), std::back_inserter(waiting));
    std::erase_if(waiting, [](const std::string& each) {
      return each.find("(moving", each.rfind('/') + 1) == each.npos;
    });
    if (waiting.empty() || works_inside_) return;
    const std::string into = one_of(folders()), name = fs::path(waiting.front()).filename();
    if (!fs::exists(folder / into / name) && !is_within(into, waiting.front())) {
      has_dragged_what_waits_ = true;
      drag(waiting.front(), into + "/" + name);
    }
  }
  // Or they remove a folder that a run has emptied. With its files it comes back.
  bool remove_by_hand() {
    std::vector<std::string> empty = own_folders();
    std::erase_if(empty, [&](const auto& each) { return !was_emptied(each); });
    if (!empty.empty()) remove_by_hand(one_of(empty));
    return !empty.empty();
  }
  void remove_by_hand(const std::string& own) {
    told("by hand: removes " + own);
    const auto known = own_.extract(identity_of(folder / own).value());
    removed_.insert(known.mapped());
    fs::remove(folder / own);
  }
  // One that a run makes in its place is as good as that.
  void note_made_again(const Identities& others) {
    for (const std::string& first : removed_) {
      const auto identity = identity_of(folder / home_of(first));
      if (identity && !others.contains(*identity)) own_.emplace(*identity, first);
    }
  }
  bool was_emptied(const std::string& own) {
    return fs::is_empty(folder / own) && !was_moved(own) &&
           std::ranges::any_of(contents_, [&](const auto& file) { return is_within(home_of(file), own); });
  }
  std::vector<std::string> sorted_files() {
    const FileLines lines = FileLines::read(*db);
    std::vector<std::string> sorted = files();
    std::erase_if(sorted, [&](const std::string& file) {
      const auto item = lines.file_with(identity_of(folder / file).value());
      // One that is at home, under the name that a run has given it, isn't sorted: there the person may put
      // it.
      const auto is_away = [&](int step) { return lines.at(step).stands() && !lines.only_renames(step); };
      return !item || lines.now(*item) != folder / file ||
             std::ranges::none_of(lines.steps_of(*item), is_away);
    });
    return sorted;
  }
  void drag(const std::string& from, const std::string& to) {
    const bool is_taken = fs::exists(folder / to);
    told("by hand: " + from + (is_taken ? " <-> " : " -> ") + to);
    const std::string identity = identity_of(folder / from).value_or("");
    const FileLines lines = FileLines::read(*db);
    const auto there = lines.folder_with(identity);
    const bool was_made = there && lines.was_made(*there);
    auto own = own_.find(identity);
    const Identities now = identities();
    for (const auto& [first, _] : first_folders_) {  // Else that one is elsewhere.
      const bool is_gone = std::ranges::none_of(
          own_, [&](const auto& each) { return each.second == first && now.contains(each.first); });
      if (own == own_.end() && was_made && is_gone && home_of(first) == from)
        own = own_.emplace(identity, first).first;
    }
    if (own != own_.end()) {  // A folder keeps its new name when it comes home.
      const std::string home = home_of(own->second);
      named_.emplace_back(home, fs::path(home).replace_filename(fs::path(to).filename()));
      // A run has made this one, where it had removed the first: that one may come back beside it.
      if (was_made) have_either_name_.insert(own->second);
      if (was_made) names_of_made_.insert(home);
    }
    move_by_hand(from, from + "~");
    if (is_taken) move_by_hand(to, from);
    move_by_hand(from + "~", to);
  }

  // The person renames one of their own folders, or drags it into another one. So what belongs there has its
  // home there.
  std::string home_of(std::string first_place, bool has_all_names = true) const {
    std::vector<std::pair<std::string, std::string>> without;  // Names that don't count, from the last one.
    for (const auto& [before, now] : named_) {
      std::string from = before, to = now;
      for (const auto& [first, second] : without) {
        if (is_within(from, second)) from.replace(0, second.size(), first);
        if (is_within(to, second)) to.replace(0, second.size(), first);
      }
      if (!has_all_names && names_of_made_.contains(before)) {
        without.emplace(without.begin(), from, to);
      } else if (is_within(first_place, from)) {
        first_place.replace(0, from.size(), to);
      }
    }
    return first_place;
  }
  std::string place_of(const std::string& first) const {
    if (has_first_name(first) && fs::exists(folder / first)) return first;
    return home_of(first, fs::exists(folder / home_of(first)));
  }
  Identities identities() {
    Identities identities;
    for (const std::string& each : folders()) identities.emplace(identity_of(folder / each).value(), each);
    return identities;
  }
  // Those at home that were there at first, or that an undo has just made again.
  void note_own_folders(const Identities& others) {
    const FileLines lines = FileLines::read(*db);
    const Identities now = identities();
    for (const auto& [first, _] : first_folders_) {
      const auto identity = identity_of(folder / home_of(first));
      // Then it is another one that was made again there, on its way home.
      const bool is_elsewhere = std::ranges::any_of(
          own_, [&](const auto& own) { return own.second == first && others.contains(own.first); });
      // Or a run had made one there meanwhile, and then the undo of a merge has brought it back.
      const auto there_before = identity ? lines.folder_with(*identity) : std::nullopt;
      const bool is_as_good =
          there_before && lines.steps_of(*there_before).empty() && !was_removed_since(lines, *there_before) &&
          std::ranges::none_of(
              own_, [&](const auto& own) { return own.second == first && now.contains(own.first); });
      const bool is_other =  // That a run had moved there, and an undo has made again.
          there_before && !lines.steps_of(*there_before).empty() &&
          first_place(lines, *there_before) != first;
      if (identity && (!others.contains(*identity) || is_as_good) && !is_elsewhere && !is_other)
        own_.emplace(*identity, first);
      // The very folder came home while another one had its new name.
      const auto own = own_.find(identity_of(folder / first).value_or(""));
      const bool is_own = own != own_.end() && own->second == first && home_of(first) != first;
      const auto there = own_.find(identity.value_or(""));
      const bool is_taken =
          (identity && (there == own_.end() || there->second != first)) ||
          std::ranges::any_of(others, [&](const auto& other) {  // Until the same undo took it away.
            return other.second == home_of(first) && other.first != identity_of(folder / first);
          });
      if (is_own && is_taken && !was_moved(first)) have_first_names_.insert(first);
    }
  }
  // A run has removed it since it got its new name, or has given that to another one. Then it may come back
  // under either.
  void note_names_at_risk() {
    const Identities there = identities();
    for (const auto& [first, _] : first_folders_) {
      const std::string home = home_of(first);
      const auto is_it = [&](const auto& own) { return own.second == first && there.contains(own.first); };
      const auto other = own_.find(identity_of(folder / home).value_or(""));
      const bool is_taken = fs::exists(folder / home) && (other == own_.end() || other->second != first);
      if (home != first && (is_taken || std::ranges::none_of(own_, is_it))) have_either_name_.insert(first);
    }
  }
  bool has_first_name(const std::string& place) const {
    const auto is_in = [&](const std::string& first) { return is_within(place, first); };
    return std::ranges::any_of(have_first_names_, is_in) ||
           (fs::exists(folder / place) && std::ranges::any_of(have_either_name_, is_in));
  }
  std::vector<std::string> own_folders() {
    std::vector<std::string> all;
    for (const auto& [first, _] : first_folders_) {
      const std::string home = home_of(first);
      const auto own = own_.find(identity_of(folder / home).value_or(""));
      if (own != own_.end() && own->second == first) all.push_back(home);
    }
    return all;
  }
  bool was_moved(const std::string& own) {  // Then its undo brings it home from wherever it is.
    const FileLines lines = FileLines::read(*db);
    const auto there = lines.folder_with(identity_of(folder / own).value_or(""));
    const auto item = there ? there : lines.item_at(folder / own);
    return item && lines.has_standing_steps(*item);
  }
  bool is_home_of_moved(const std::string& place) {  // What is in its place may hold nothing of the person.
    const FileLines lines = FileLines::read(*db);
    for (Item item = 1; item < lines.count_items(); ++item) {
      const std::vector<int>& steps = lines.steps_of(item);
      const bool is_moved = lines.is_folder(item) && lines.has_standing_steps(item);
      if (is_moved && lines.home(steps.front()) == folder / place) return true;
    }
    return false;
  }
  void name_own_folder() {
    const std::vector<std::string> own = own_folders();
    if (own.empty()) return;
    const std::string from = one_of(own), into = any(3) || was_moved(from) ? "" : one_of(own);
    const std::string around = into.empty() ? fs::path(from).parent_path().native() : into;
    const std::string name = "own " + std::to_string(named_.size() + 1);
    const std::string to = around.empty() ? name : around + "/" + name;
    // Else one that a run had moved may come to lie in itself, and stays until the person helps.
    const bool is_in_moved = !into.empty() && (was_moved(into) || is_home_of_moved(into));
    if (is_within(to, from) || is_in_moved) return;
    told("names " + from + ": " + to);
    const FileLines lines = FileLines::read(*db);
    const std::string identity = identity_of(folder / from).value();
    const auto there = lines.folder_with(identity);
    const auto known = lines.folder_known_at(folder / from);  // Or an undo has made it for another file.
    if ((there && lines.was_made(*there)) || (known && !lines.fates(*known).empty())) {
      have_either_name_.insert(own_.at(identity));
      names_of_made_.insert(from);
    }
    move_by_hand(from, to);
    named_.emplace_back(from, to);
  }

  // An empty one, perhaps where another has been that is gone.
  void make_folder_by_hand() {
    const std::vector<std::string> there = folders();
    homes_.insert(there.begin(), there.end());
    for (int tries = 0; tries < 10; ++tries) {
      const std::string place = any(3) || there.empty() ? one_of(homes_) : one_of(there) + "/A";
      const bool is_free = !fs::exists(folder / place) && fs::is_directory((folder / place).parent_path());
      bool is_in_way = false;  // Also with those around it.
      for (fs::path each = place; !each.empty(); each = each.parent_path())
        is_in_way = is_in_way || has_home_at(each);
      if (is_free && !is_in_way) return make_folder_by_hand(place);
    }
  }
  void make_folder_by_hand(const std::string& place) {
    told("makes " + place);
    let_clock_come_after();
    fs::create_directory(folder / place);
    let_grow_older(folder / place);
    made_by_hand_.insert(identity_of(folder / place).value());
  }
  bool has_home_at(const std::string& place) {  // One that is elsewhere by now, or was.
    const FileLines lines = FileLines::read(*db);
    for (Item item = 1; item < lines.count_items(); ++item) {
      for (const int step : lines.is_folder(item) ? lines.steps_of(item) : std::vector<int>()) {
        if (lines.home(step) == folder / place || lines.target(step) == folder / place) return true;
      }
    }
    const auto is_home = [&](const std::string& first) { return home_of(first) == place; };
    if (std::ranges::any_of(removed_, is_home)) return true;  // One that the person makes anew is as good.
    return std::ranges::any_of(identities(), [&](const auto& there) {
      const auto own = own_.find(there.first);
      return there.second != place && own != own_.end() && home_of(own->second) == place;
    });
  }
  std::vector<std::string> folders_made_by_hand() {
    std::vector<std::string> all;
    for (const auto& [identity, place] : identities()) {
      if (made_by_hand_.contains(identity)) all.push_back(place);
    }
    return all;
  }
  bool holds_folder_made_by_hand(const std::string& place) {
    return std::ranges::any_of(folders_made_by_hand(),
                               [&](const auto& each) { return is_within(each, place); });
  }
  void rename_folder_made_by_hand() {
    const std::vector<std::string> all = folders_made_by_hand();
    if (all.empty()) return;
    const std::string from = one_of(all);
    const bool is_home_of_any = std::ranges::any_of(contents_, [&](const std::string& file) {
      return is_within(home_of(file), from) && where(file) == home_of(file);
    });
    const fs::path to = fs::path(from).replace_filename("mine " + std::to_string(++count_put_));
    if (is_home_of_any) return;
    told("renames " + from + " to " + to.native());
    move_by_hand(from, to);
  }

  void delete_by_hand(const std::string& path) {
    told("deletes " + path);
    fs::remove_all(folder / path);
    contents_ = contents();
  }
  // It is no file of the first ones, and has no home. Where a run has left another one, nothing would tell
  // the two apart: an editor may save so.
  void put_by_hand(const std::string& file) {
    if (FileLines::read(*db).item_at(folder / file)) return;
    told("puts " + file);
    let_clock_come_after();
    put(file, file + " #" + std::to_string(++count_put_));
    contents_ = contents();
  }

  static bool was_renamed(const std::string& path) { return path.find("by hand") != std::string::npos; }

  void revert() {
    const std::string file = one_of(files());
    if (is_own_file(read(file))) return;  // Its path is known, and the person may take it there.
    const auto past = file_history_by_path(db, (folder / file).native());
    if (past.empty()) return;
    const std::string& place = one_of(past).operation.source_path;
    if (!file_facts(place) && !place.ends_with(" (moving)")) revert(file, short_path(place));
  }
  void revert(const std::string& file, const std::string& place) {
    told("revert " + file + " to " + place);
    const Identities others = identities();
    try {
      const auto result =
          execute_file_revert(*db, (folder / file).native(), (folder / place).native(), {}, false);
      told("  to " + short_path(result.restored_to.value_or("")));
      note_own_folders(others);
    } catch (const Error& error) {
      told(std::string("  refused: ") + error.what());
    }
  }

  std::set<std::string> undoable() {
    std::set<std::string> undoable;
    for (const RestorableSession& session : list_restorable_sessions(db, {}, false))
      undoable.insert(session.id);
    return undoable;
  }

  // Now and then the person stops an undo, at whatever it does to the disk just then.
  template <class Undo>
  void let_run(const Undo& undo) {
    const Identities others = identities();
    run_ = quorva::Run();
    UndoContext context = undo_search_roots(run_, {});
    std::optional<DiskTrouble> stop;
    if ((is_hard_ || names_own_folders_) && may_stop_ && any(3) == 0) stops_at_ = 1 + any(20);
    if (stops_at_ > 0) {
      told("  (to be stopped at step " + std::to_string(stops_at_) + ")");
      stop.emplace(std::exchange(stops_at_, 0), [this] { run_.stop("enough"); });
    }
    undo(context);
    note_own_folders(others);
    if (run_.stopped()) told("  which was stopped");
  }

  // Where the check says that each file will lie, by its content.
  std::map<std::string, std::string> promised_places(const PreflightResult& check) {
    std::map<std::string, std::string> promised;
    for (const PreflightEntry& entry : check.operations) {
      const std::string now = entry.actual_location.value_or(entry.recorded_target);
      const bool stays =
          entry.status == PreflightStatus::kMissing || entry.status == PreflightStatus::kConflict;
      if (!fs::is_regular_file(now)) continue;
      std::string& place = promised[read(short_path(now))];
      place = stays ? now : entry.undo_destination;
      for (const Sentence& warning : check.warnings) {
        const bool is_about_it =
            warning.code == kStaysInFolder.code && std::get<std::string>(warning.facts[0].value) == now;
        if (is_about_it) place = std::get<std::string>(warning.facts[1].value);
      }
    }
    return promised;
  }
  // Nothing when it was refused.
  std::optional<UndoResult> let_undo(const std::string& id, const std::vector<ConflictResolution>& answers) {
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

  virtual void undo_one(const std::string& id) {
    const std::set<std::string> before = undoable();
    UndoContext context = undo_search_roots({}, {});
    std::map<std::string, std::string> promised = promised_places(preflight_undo_session(*db, id, context));
    const bool keeps_both = !is_hard_ && any(5) == 0;  // Then the check can't know the new name.
    told("undo " + id + (keeps_both ? kBeside : ""));
    std::vector<ConflictResolution> answers;
    for (const FileOperation& operation : list_session_operations(db, id)) {
      if (keeps_both) answers.push_back({operation.id, UndoAction::kRename});
    }
    let_undo(id, answers);
    if (run_.stopped() || keeps_both) promised.clear();
    for (const auto& [content, place] : promised) EXPECT_EQ(folder / where(content), place) << content;
    for (const std::string& run : undoable()) {
      const bool is_new = !before.contains(run) && !run_.stopped();
      EXPECT_TRUE(!is_new || was_put_there_by_hand(run)) << run << " can be undone again";
    }
  }
  // The person has put a file back where the run had sorted it.
  bool was_put_there_by_hand(const std::string& run) {
    const FileLines lines = FileLines::read(*db);
    return std::ranges::any_of(lines.standing_steps_of(run), [&](int step) {
      return story_.find("by hand: ") != std::string::npos &&
             lines.target(step) == lines.now(lines.at(step).item) && file_facts(lines.target(step));
    });
  }

  virtual void check_laws() {
    if (std::getenv("TREES")) told("    now " + testing::PrintToString(tree()));
    EXPECT_EQ(contents(), contents_);
    note_names_at_risk();
    for (const std::string& file : files()) {
      if (!has_dragged_what_waits_) EXPECT_FALSE(file.ends_with(" (moving)")) << "left halfway";
      const std::string home = home_of(read(file));
      if (is_restored_name(file, home) && fs::exists(folder / home)) came_beside_.insert(file);
    }

    FoundFolders found;  // As an undo looks for them.
    for (const std::string& file : files()) found.others.insert(identity_of(folder / file).value());
    const FileLines lines = FileLines::read(*db, found);
    for (const std::string& file : files()) {
      const auto own = lines.file_with(identity_of(folder / file).value());
      const auto is_held = [&](Item item) { return lines.has_standing_steps(item); };
      bool stands = own && (is_held(*own) ||
                            std::ranges::any_of(lines.folders_above(lines.belongs(*own).folder), is_held));
      // After a kill it may wait for its own folder, and goes on to that with the next undo.
      stands = stands || (own && AfterUndo(lines, {}).home_of_guest(*own));
      // What came back to a folder that stands in for its own.
      for (const int step : own ? lines.steps_of(*own) : std::vector<int>())
        stands = stands || std::ranges::any_of(lines.folders_above(lines.home_place(step).folder), is_held);
      for (fs::path each = folder / file; each != folder; each = each.parent_path()) {
        const std::string identity = identity_of(each).value();
        const auto item = lines.item_at(each), around = lines.folder_with(identity);
        stands = stands || (item && is_held(*item)) || (around && is_held(*around)) ||
                 lines.lost_folders().contains(identity);
      }
      if (!stands) expect_home(file, "has no standing row");
    }
  }

  void expect_home(const std::string& file, const std::string& why) {
    const std::string home = home_of(read(file));
    if (is_own_file(home)) return;  // Wherever that was.
    if (file == home || file == home_of(read(file), false) || came_beside_.contains(file)) return;
    if (file == read(file) && has_first_name(fs::path(file).parent_path())) return;
    // A folder that came back beside another one.
    std::string plain = file;
    for (size_t mark; (mark = plain.find(" (restored")) != std::string::npos;)
      plain.erase(mark, plain.find(')', mark) + 1 - mark);
    if (plain == home && plain != file) return;
    ADD_FAILURE() << home << " lies at " << file << " and " << why;
  }

  virtual void put_everything_back() {
    UndoContext check = undo_search_roots({}, {});
    const RestorePreview preview = preview_restore_everything_scan(*db, {}, check);
    told("put everything back: " + std::to_string(preview.files_ready) + " promised");
    if (!undoable().empty())
      EXPECT_GT(preview.files + preview.only_marked, 0u) << "or its page has no button";
    let_run([&](UndoContext& running) {
      const RestoreResult result = restore_everything_sweep(*db, {}, running);
      told("  " + result.status_message);
      if (run_.stopped()) return;
      EXPECT_EQ(preview.files_ready, result.files_restored);
      EXPECT_EQ(preview.folders, result.folders_restored);
    });
  }

  // Of the runs that have worked in it.
  void put_back_in(const std::string& chosen) {
    const RestoreScope scope{.folder = folder / chosen};
    UndoContext check = undo_search_roots({}, {});
    const RestorePreview preview = preview_restore_everything_scan(*db, scope, check);
    told("put back in " + chosen);
    let_run([&](UndoContext& running) {
      const RestoreResult result = restore_everything_sweep(*db, scope, running);
      told("  " + result.status_message);
      if (!run_.stopped()) EXPECT_EQ(preview.files_ready, result.files_restored);
    });
  }

  // Things of two runs may lie in each other's places. Neither run may move what belongs to the other.
  void expect_way_out_is_told() {
    for (const std::string& id : undoable()) {
      UndoContext context = undo_search_roots({}, {});
      const PreflightResult check = preflight_undo_session(*db, id, context);
      const bool is_told = std::ranges::any_of(check.warnings, [](const Sentence& warning) {
        return warning.code == kTakenByOtherSort.code || warning.code == kWaitsForFolder.code;
      });
      const bool goes_by_now = std::ranges::any_of(check.operations, [](const PreflightEntry& entry) {
        return entry.status == PreflightStatus::kOk || entry.status == PreflightStatus::kFound;
      });
      EXPECT_TRUE(is_told || goes_by_now) << id << " can't be undone alone, and its check says only: "
                                          << testing::PrintToString(texts(check.warnings));
    }
  }

  // In the hard ones several folders have subfolders of the same name, and the person has empty ones with
  // rights of their own.
  void lay_out(int seed) {
    random_.seed(-seed);  // Its history has numbers of its own.
    std::vector<std::string> files = {"a", "b", "A/a", "A/c", "B/a", "B/C/d", "B/C/e"};
    static const std::vector<std::string> kFolders = {"", "A/", "B/", "C/", "A/C/", "B/C/", "C/A/", "D/C/"};
    if (moves_folders_) files = {"A/a"};  // So that each soon has the place of another.
    for (std::string& file : files) {
      if (is_hard_ && any(2)) file = one_of(kFolders) + fs::path(file).filename().native();
      put(file, file);
    }
    if (!is_hard_) return;
    for (const auto& [path, rights] : kEmptyFolders) {
      fs::create_directories(folder / path);
      fs::permissions(folder / path, rights);
    }
  }
  std::map<std::string, fs::perms> rights_of_folders() {
    std::map<std::string, fs::perms> rights;
    for (const std::string& each : folders()) rights[each] = fs::status(folder / each).permissions();
    return rights;
  }
  void expect_first_folders() {
    auto now = rights_of_folders();
    std::map<std::string, fs::perms> wanted;
    for (const auto& [first, rights] : first_folders_) wanted[place_of(first)] = rights;
    for (const std::string& first : removed_) {  // Nobody knows which rights it had.
      const auto own = now.find(place_of(first));
      if (own != now.end()) wanted[own->first] = own->second;
    }
    for (const std::string& own : folders_made_by_hand()) wanted[own] = now.at(own);
    EXPECT_EQ(folders_made_by_hand().size(), made_by_hand_.size()) << "The person's own is gone";
    // One of a run stays when the person has named it, and around what the person put there.
    std::set<std::string> excused;
    for (const auto& [place, _] : now) {
      if (!was_renamed(fs::path(place).filename()) && !wanted.contains(place)) continue;
      for (fs::path each = place; !each.empty(); each = each.parent_path()) excused.insert(each);
    }
    std::erase_if(now, [&](const auto& each) {
      return !wanted.contains(each.first) && (has_continued_ || excused.contains(each.first));
    });
    EXPECT_EQ(now, wanted);
  }

  virtual void take_step() {
    if (moves_folders_ && any(8) > 0) return any(4) ? move_folder() : merge();
    if (names_own_folders_ && !is_dying_ && any(4) == 0) return name_own_folder();
    if (puts_others_there_ && any(4) == 0) return any(2) ? put_another_there() : save_anew();
    if (makes_folders_ && !is_dying_ && any(4) == 0)
      return any(3) ? make_folder_by_hand() : rename_folder_made_by_hand();
    if (is_hard_ && !is_dying_ && any(5) == 0 && remove_by_hand()) return;
    switch (any(is_dying_ ? 9 : 12)) {  // The program dies only while it works itself.
      case 0:
      case 1:
        return move_folder();
      case 2:
        return merge();
      case 3:
        return revert();
      case 4:
        if (is_hard_ && any(3) == 0 && !folders().empty()) return put_back_in(one_of(folders()));
        if (!runs_.empty()) undo_one(one_of(runs_));
        return;
      case 9:
        return swap();
      case 10:
        return any(2) ? rename_by_hand() : drag_made_folder();
      case 11:
        return drag_by_hand();
      default:
        return sort();
    }
  }

  // Else Activity doesn't tell that these are back.
  void expect_marks() {
    const FileLines lines = FileLines::read(*db);
    for (int undo = 0; undo < lines.count(); ++undo) {
      const bool was_just_made = lines.at(undo).session == lines.at(lines.count() - 1).session;
      if (lines.at(undo).by != FileLines::By::kUndo || !was_just_made) continue;
      for (const int step : lines.settled_by(undo))
        EXPECT_TRUE(lines.at(step).undone) << lines.at(step).to << " is back, and isn't marked";
    }
  }

  // The program dies at that step, and starts again.
  void die_at(int step, const std::function<void()>& what) {
    told("It dies at step " + std::to_string(step) + " of:");
    const Identities others = identities();
    const bool has_died = dies_at(step, {}, [&] {
      const auto* of_parent = new std::shared_ptr(db);  // Which is not to be closed here.
      db = Database::open(sandbox_ / "quorva.db", {});
      is_dying_ = true;
      what();
    });
    const std::string words = sandbox_.read(kLastWords);
    story_ += words + (words.empty() || words.ends_with('\n') ? "" : "\n") +
              (has_died ? "" : "  which had ended before\n");
    fs::remove(sandbox_ / kLastWords);
    has_continued_ = has_continued_ || words.find("continue") != std::string::npos;
    drag_what_waits();
    note_made_again(others);
    if (any(3) == 0) any(2) ? rename_by_hand() : drag_made_folder();
    recover();
    note_made_again(others);
    expect_marks();
    const std::string run = "run " + std::to_string(++count_);
    if (get_session_status(db, run)) runs_.push_back(run);
  }

  void play() {
    for (size_t steps = 4 + any(is_hard_         ? 10
                                : moves_folders_ ? 20
                                                 : 5);
         steps > 0 && !HasFailure(); --steps) {
      if (is_hard_ && any(20) == 0) {
        die_at(1 + any(25), [&] { take_step(); });
      } else {
        take_step();
      }
      check_laws();
    }
    if (HasFailure()) return;
    may_stop_ = false;
    any(3) ? undo_one_by_one() : put_everything_back();
    expect_all_as_before();
  }

  // Until none can be undone alone.
  void undo_one_by_one() {
    told("undo one by one");
    const auto now = [&] { return std::pair(tree(), undoable()); };
    for (auto before = std::pair(std::vector<std::string>(), std::set<std::string>());
         !undoable().empty() && before != now();) {
      before = now();
      const std::set<std::string> left = undoable();
      std::vector<std::string> order(left.begin(), left.end());
      std::ranges::shuffle(order, random_);
      for (const std::string& id : order) {
        if (undoable().contains(id)) undo_one(id);
      }
    }
    if (undoable().empty()) return;
    expect_way_out_is_told();
    put_everything_back();
  }

  // A place may have become free since the last undo.
  bool is_anything_left() {
    UndoContext check = undo_search_roots({}, {});
    return preview_restore_everything_scan(*db, {}, check).files > 0;
  }

  virtual void expect_all_as_before() {
    if (is_anything_left()) put_everything_back();
    check_laws();
    EXPECT_THAT(undoable(), testing::IsEmpty());
    for (const std::string& file : files()) expect_home(file, "all is undone");
    if (is_hard_) expect_first_folders();
    UndoContext check = undo_search_roots({}, {});
    const RestorePreview preview = preview_restore_everything_scan(*db, {}, check);
    EXPECT_EQ(preview.files, 0u) << testing::PrintToString(texts(preview.errors));
  }

  void let_all_grow_older() {
    const fs::path newest = sandbox_.write("newest", "");
    let_grow_older(newest);
    fs::remove(newest);
  }

  // Each person's folder has to grow older before the first run, so those of many are made at once.
  void prepare(const std::vector<int>& seeds) {
    for (const int seed : seeds) {
      lay_out(seed);
      fs::rename(folder, sandbox_ / std::to_string(seed));
    }
    let_all_grow_older();
  }

  template <class Play>
  void play_all(const Play& play, int usual_runs = 60) {
    constexpr size_t kAtOnce = 100;
    const std::vector<int> all = seeds(usual_runs);
    for (size_t i = 0; i < all.size() && !HasFailure(); ++i) {
      if (i % kAtOnce == 0) fs::remove_all(folder);
      if (i % kAtOnce == 0) prepare({all.begin() + i, all.begin() + std::min(i + kAtOnce, all.size())});
      fs::remove_all(folder);
      fs::rename(sandbox_ / std::to_string(all[i]), folder);
      random_.seed(all[i]);
      begin();
      play();
      if (HasFailure()) ADD_FAILURE() << "SEED=" << all[i] << "\n" << story_;
      if (std::getenv("TREES")) std::cout << "SEED=" << all[i] << "\n" << story_;  // To compare two builds.
    }
  }

  void begin() {
    Connection(db).batch("DELETE FROM file_operations; DELETE FROM sort_sessions");
    contents_ = contents();
    first_folders_ = rights_of_folders();
    named_.clear();
    made_by_hand_.clear();
    removed_.clear();
    own_.clear();
    note_own_folders({});
    homes_.clear();
    story_ = testing::PrintToString(tree()) + "\n";
    runs_.clear();
    count_ = 0;
    may_stop_ = true;
    works_inside_ = has_continued_ = has_dragged_what_waits_ = false;
    came_beside_.clear();
    have_first_names_.clear();
    have_either_name_.clear();
    names_of_made_.clear();
  }

  // A history as it was told. So one that has failed can be repeated with less in it.
  void repeat(const std::string& story) {
    fs::remove_all(folder);
    fs::create_directories(folder);
    std::istringstream in(story);
    std::vector<std::string> lines;
    for (std::string line; std::getline(in, line);) lines.push_back(line);
    const std::regex file("\"(.+?)(/|: .+?)\"");
    for (std::sregex_iterator each(lines[0].begin(), lines[0].end(), file), end; each != end; ++each) {
      const std::string path = (*each)[1];
      (*each)[2] == "/" ? void(fs::create_directories(folder / path)) : put(path, path);
    }
    for (const auto& [path, rights] : kEmptyFolders) {
      if (fs::exists(folder / path)) fs::permissions(folder / path, rights);
    }
    let_all_grow_older();
    begin();
    may_stop_ = false;
    repeat_steps({lines.begin() + 1, lines.end()});
    if (!undoable().empty()) put_everything_back();
    expect_all_as_before();
  }

  void repeat_steps(std::vector<std::string> lines) {
    for (auto step = lines.begin(); step != lines.end();) {
      const auto next =
          std::find_if(step + 1, lines.end(), [](const auto& line) { return !line.starts_with(" "); });
      repeat_step(*step, {step + 1, next});
      if (!is_dying_) check_laws();
      step = next;
    }
  }

  void repeat_step(const std::string& step, std::vector<std::string> details) {
    std::smatch part;
    const auto says = [&](const char* text, const std::string& line) {
      return std::regex_match(line, part, std::regex(text));
    };
    if (says("It dies at step (\\d+) of:", step)) {
      for (std::string& line : details) line.erase(0, 2);
      die_at(std::stoi(part[1]), [&] { repeat_steps(details); });
    } else if (says("(continue )?(run \\d+)( merges (.+) into .+| .+)?", step)) {
      const std::string merged = part[4];
      LedgerRun::Entry entry{.id = part[2], .folder = folder, .prompt = {}, .continues = part[1].matched};
      told(step);
      has_continued_ = has_continued_ || entry.continues;
      if (!details.empty() && says(" in (.+)", details[0])) entry.folder = folder / part[1].str();
      const Identities others = identities();
      LedgerRun run(*db, entry);
      bool has_moved = false;
      for (const std::string& line : details) {
        const bool is_move = says("  (.+) -> ([^(].*)", line) && fs::exists(folder / part[1].str());
        has_moved |= is_move && move(run, part[1], part[2]);
      }
      if (has_moved && !merged.empty()) remove_left_folders(run, merged);
      close(run);
      note_made_again(others);
    } else if (says("undo (run \\d+)(, .+)?", step) && undoable().contains(part[1])) {
      const std::string run = part[1];
      answer_ = part[2];
      if (!details.empty() && says("  \\(to be stopped at step (\\d+)\\)", details[0]))
        stops_at_ = std::stoi(part[1]);
      undo_one(run);
    } else if (says("by hand: removes (.+)", step)) {
      const std::string own = part[1];
      if (std::ranges::count(own_folders(), own) > 0 && was_emptied(own)) remove_by_hand(own);
    } else if (says("by hand: (.+) (<->|->) (.+)", step)) {
      const std::vector<std::string> sorted = sorted_files();
      const bool is_there = std::ranges::count(sorted, part[1]) > 0 ||
                            std::ranges::count(moved_folders(), part[1]) > 0 ||
                            std::ranges::count(made_folders(), part[1]) > 0;
      const fs::path to = folder / part[3].str();
      const bool is_free = fs::exists(to.parent_path()) && !fs::exists(to);
      if (is_there && (part[2] == "->" ? is_free : std::ranges::count(sorted, part[3]) > 0))
        drag(part[1], part[3]);
    } else if (says("names (.+): (.+)", step)) {
      const std::vector<std::string> own = own_folders();
      const std::string from = part[1], to = part[2];
      const bool can_move = std::ranges::count(own, from) && fs::exists((folder / to).parent_path());
      const bool only_renames = fs::path(from).parent_path() == fs::path(to).parent_path();
      if (can_move && !is_within(to, from) && (only_renames || !was_moved(from))) {
        told(step);
        move_by_hand(from, to);
        named_.emplace_back(from, to);
      }
    } else if (says("makes (.+)", step) && !fs::exists(folder / part[1].str()) &&
               fs::is_directory((folder / part[1].str()).parent_path())) {
      make_folder_by_hand(part[1]);
    } else if (says("renames (.+) to (.+)", step) && fs::exists(folder / part[1].str())) {
      told(step);
      move_by_hand(part[1].str(), part[2].str());
    } else if (says("deletes (.+)", step) && fs::exists(folder / part[1].str())) {
      delete_by_hand(part[1]);
    } else if (says("saves (.+)", step)) {
      if (fs::exists(folder / part[1].str())) save_anew(part[1]);
    } else if (says("puts (.+)", step) && !fs::exists(folder / part[1].str()) &&
               fs::is_directory((folder / part[1].str()).parent_path())) {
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
  static constexpr const char* kLastWords = "last words";
  static constexpr const char* kOwn = "own file ";
  static constexpr const char* kBeside = ", beside what has their places";
  bool is_hard_ = false;
  bool moves_folders_ = false;  // And little else.
  bool names_own_folders_ = false;
  bool makes_folders_ = false;
  bool puts_others_there_ = false;
  bool only_takes_new_ones_ = false;                        // When a run goes on.
  std::vector<std::pair<std::string, std::string>> named_;  // In that order.
  std::map<std::string, std::string> own_;  // The person's own folders: their first places, by identity.
  std::set<std::string> removed_;           // Own ones, by their first places.
  std::set<std::string> made_by_hand_;      // Since, by identity.
  bool may_stop_ = true;
  int stops_at_ = 0;
  std::string answer_;     // ", beside what has their places": of the next undo, for a test that asks for it.
  bool is_dying_ = false;  // In a process of its own.
  bool works_inside_ = false;
  bool has_dragged_what_waits_ = false;  // It has that name until the next undo.
  bool has_continued_ = false;
  quorva::Run run_;
  std::map<std::string, fs::perms> first_folders_;
  std::set<std::string> homes_;  // Where folders are or were.
  std::mt19937 random_;
  std::string story_;
  std::set<std::string> moved_;  // By the run that goes on, by identity.
  int count_ = 0;
  int count_put_ = 0;
  std::vector<std::string> runs_;
  std::multiset<std::string> contents_;
  std::set<std::string> came_beside_;       // Files whose places were taken when they came back.
  std::set<std::string> have_first_names_;  // Folders of which the new names were taken then.
  std::set<std::string> have_either_name_;
  std::set<std::string> names_of_made_;  // Before the person renamed them: the first ones may come back so.
};

}  // namespace quorva
