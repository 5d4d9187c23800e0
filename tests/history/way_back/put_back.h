// An undo that decides first and moves after, on a person's real folder: the last of its four steps, as tests
// need it. For people it would also have to tell of each file, leave drives alone that are away, and mark
// rows while others still move.
//
//   LedgerRun ledger = LedgerRun::undo(*db, run);
//   const PutBack done = put_back(*db, {.rows = rows, .search = search}, ledger, stop);
//   ledger.close(done.moved);
//
// A person goes on working meanwhile. So each thing is looked at once more right before it moves, and after a
// surprise all that is left is thought out anew. A stop comes between two things. One that has stepped aside
// for another goes home first.
#pragma once

#include <sys/stat.h>

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <functional>
#include <string>
#include <thread>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "base/clock.h"
#include "base/task.h"
#include "db/ledger/file_operations.h"
#include "history/ledger/empty_folders.h"
#include "history/ledger/identity.h"
#include "history/ledger/ledger_run.h"
#include "history/way_back/find.h"

namespace quorva {

// Until everybody can see that it was there before whatever comes next: the system notes a birth by a clock
// that only ticks every few milliseconds.
inline void let_grow_older(const std::filesystem::path& folder) {
  const WallTime birth = folder_birth(folder).value_or(WallTime());
  while (wall_now() < birth + std::chrono::milliseconds(20))
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
}

struct PutBackRequest {
  std::vector<std::string> rows;  // Of the ledger, to undo.
  Finding::Answers answers = {};
  Finding::Search search;
  std::function<void()> after_each = {};  // When one more has moved.
};

struct PutBack {
  uint32_t moved = 0;  // Files and folders that went home.
  uint32_t folders_removed = 0;
};

// Makes the changes of one plan, until something isn't as it was found.
class Moving {
 public:
  Moving(const Finding& finding, const Plan& plan, const PutBackRequest& request, LedgerRun& ledger,
         const Run& run)
      : finding_(finding),
        plan_(plan),
        request_(request),
        ledger_(ledger),
        run_(run),
        now_(plan.decision.now) {
    for (const Item item : plan.decision.replaced) replaced_.insert(finding.things().at(item).place);
  }

  void make_changes() {
    for (const Change& change : plan_.changes) {
      if (change.kind != Change::Kind::kMove) move_planned();
      if (change.kind == Change::Kind::kRemoveFolder) {
        remove(change.item);  // Also after a stop: nobody would come back for it.
      } else if (has_ended()) {
        continue;
      } else if (change.kind == Change::Kind::kMakeFolder) {
        make_folder(change);
      } else {
        plan(change);
      }
    }
    move_planned();
    restore_rights();
  }

  bool was_surprised() const { return was_surprised_; }
  uint32_t folders_removed() const { return folders_removed_; }
  bool has_moved(Item item) const { return moved_.contains(item); }
  bool is_home(Item item) const {
    if (!finding_.things().contains(item) || plan_.decision.stays.contains(item)) return false;
    const auto wanted = plan_.decision.wanted.find(item);
    if (wanted == plan_.decision.wanted.end()) return true;  // An empty folder that is not wanted any more.
    const auto moved = moved_.find(item);
    return wanted->second == (moved == moved_.end() ? finding_.things().at(item).place : moved->second);
  }

 private:
  std::filesystem::path path(const Place& place) const {
    return (place.folder == kTopItem ? std::filesystem::path("/") : path(now_.at(place.folder))) / place.name;
  }

  // What has stepped aside goes home before a stop.
  bool has_ended() const { return was_surprised_ || (run_.stopped() && count_aside_ == 0); }

  // Many files move together. A folder takes along what is in it, so it moves alone.
  void plan(const Change& change) {
    const bool is_folder = finding_.things().at(change.item).is_folder;
    if (is_folder) move_planned();
    const std::filesystem::path from = path(now_.at(change.item));
    const bool replaces = replaced_.contains(change.place);
    moves_.push_back({.from = from,
                      .to = path(change.place),
                      .if_taken = replaces ? LedgerMove::IfTaken::kReplace : LedgerMove::IfTaken::kFail,
                      .may_move = [this, item = change.item, from] {
                        if (has_ended()) return false;
                        was_surprised_ = !finding_.is_still_at(item, from);
                        return !was_surprised_;
                      }});
    planned_.push_back(change);
    now_[change.item] = change.place;
    if (is_folder) move_planned();
  }

  void move_planned() {
    ledger_.move_all(moves_, {}, [&](size_t i, const LedgerMoveResult& result) {
      if (result.state == LedgerMoveResult::State::kFailed) was_surprised_ = true;
      if (result.state != LedgerMoveResult::State::kMoved) return;
      const auto& [kind, item, place] = planned_[i];
      const bool was_aside = moved_.contains(item),
                 is_aside = plan_.decision.wanted.count(item) == 0 || plan_.decision.wanted.at(item) != place;
      count_aside_ += is_aside - was_aside;
      moved_[item] = place;
      if (request_.after_each) request_.after_each();
    });
    moves_.clear();
    planned_.clear();
  }

  // Only if it is empty. After a stop it may not lie where it was meant to be by now.
  void remove(Item folder) {
    folders_removed_ += remove_empty_parent_dirs({real_path(folder)});
    now_.erase(folder);
    count_aside_ -= moved_.contains(folder);
  }
  std::filesystem::path real_path(Item item) const {
    if (item == kTopItem) return "/";
    const auto moved = moved_.find(item);
    const Place& place = moved == moved_.end() ? finding_.things().at(item).place : moved->second;
    return real_path(place.folder) / place.name;
  }

  void make_folder(const Change& change) {
    now_[change.item] = moved_[change.item] = change.place;
    const auto rights = finding_.after().rights(change.item);  // Others are made for what goes into them.
    if (rights) ledger_.make_folders_again({{path(change.place), *rights}});
  }

  // Runs have made some of the person's own folders anew, with the rights of any new folder.
  void restore_rights() const {
    const AfterUndo& after = finding_.after();
    for (const auto& [folder, place] : now_) {
      if (after.ends_a_run_of(folder)) set_rights(folder, after.rights(folder));
    }
    for (const auto& [gone, folder] : plan_.decision.stand_ins) {
      const bool was_made = finding_.things().at(folder).when_empty == Thing::WhenEmpty::kGoes;
      if (was_made) set_rights(folder, after.rights(gone));
    }
  }

  void set_rights(Item folder, std::optional<uint32_t> rights) const {
    if (rights && now_.contains(folder)) chmod(real_path(folder).c_str(), *rights);
  }

  const Finding& finding_;
  const Plan& plan_;
  const PutBackRequest& request_;
  LedgerRun& ledger_;
  const Run& run_;
  Tree now_;  // As it will be when all that is planned has moved.
  std::unordered_set<Place, HashPlace> replaced_;
  std::vector<LedgerMove> moves_;
  std::vector<Change> planned_;  // The same moves.
  std::unordered_map<Item, Place> moved_;
  int count_aside_ = 0;
  bool was_surprised_ = false;
  uint32_t folders_removed_ = 0;
};

inline PutBack put_back(Database& db, const PutBackRequest& request, LedgerRun& ledger, const Run& run) {
  constexpr int kMostAttempts = 3;
  PutBack done;
  for (int attempt = 1; attempt <= kMostAttempts; ++attempt) {
    const FileLines lines = FileLines::read(db);
    std::vector<int> steps;
    for (const std::string& row : request.rows) {
      const auto step = lines.find(row);
      if (step && !lines.at(*step).undone) steps.push_back(*step);
    }
    Finding finding(lines, steps, request.answers, request.search);
    const Plan plan = finding.plan();
    Moving moving(finding, plan, request, ledger, run);
    moving.make_changes();
    std::vector<std::string> rows;
    for (const auto& [item, step] : finding.after().first_steps()) {
      if (!moving.is_home(item)) continue;
      std::ranges::copy(finding.after().rows_undone(item), std::back_inserter(rows));
      done.moved += moving.has_moved(item);
    }
    settle_file_operations(db, rows);
    done.folders_removed += moving.folders_removed();
    if (!moving.was_surprised()) break;
  }
  return done;
}

}  // namespace quorva
