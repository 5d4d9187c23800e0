/*
 * Carries out a plan's changes in order, through the ledger, and tracks where each thing really
 * lies. Moves gather in a batch that runs when a folder moves, when a place must be freed first,
 * or at the end; emptied folders are tried after it. Two views go side by side: now_ runs ahead to
 * what is planned, while moved_ holds what has been done. The disk is looked at again just before
 * and after a move. When the plan ends early, what has stepped aside is brought home or back.
 */
#include "history/way_back/move.h"

#include <algorithm>
#include <system_error>
#include <utility>

#include "history/way_back/folder_rights.h"
#include "os/file_facts.h"
#include "os/remove.h"

namespace quorva {
namespace fs = std::filesystem;

using Kind = Change::Kind;
using State = LedgerMoveResult::State;

Moving::Moving(const Finding& finding, const Plan& plan, LedgerRun& ledger, const Run& run, Caller caller)
    : finding_(finding),
      plan_(plan),
      ledger_(ledger),
      run_(run),
      caller_(std::move(caller)),
      now_(plan.decision.now) {
  moves_.reserve(plan.changes.size());
  for (const Item item : plan.decision.replaced) replaced_.emplace(finding.things().at(item).place, item);
}

void Moving::make_changes() {
  try {
    make_all_possible();
  } catch (...) {  // What has begun ends all the same.
    is_lost_ = true;
    confirm_last();
    // Each folder that the plan would remove is tried, however far the plan got, as those that
    // still hold something stay.
    for (const Change& change : plan_.changes) {
      if (change.kind == Kind::kRemoveFolder) emptied_.push_back(change.item);
    }
    remove_emptied();
    take_back_what_is_aside();
    throw;
  }
}

void Moving::make_all_possible() {
  for (const Change& change : plan_.changes) {
    if (change.kind == Kind::kRemoveFolder) {  // Also after a stop: nobody would come back for it.
      emptied_.push_back(change.item);
      // The folder may still be there for a while, so a later change to this place runs the batch
      // first.
      left_by_folders_.insert(now_.at(change.item));
      // While it lies aside, count_aside_ keeps a stop from being obeyed, so it isn't left for a
      // later batch.
      if (is_aside(change.item, place(change.item))) move_planned();
      now_.erase(change.item);
    } else if (!has_ended()) {
      change.kind == Kind::kMakeFolder ? make_folder(change) : plan_move(change);
    }
  }
  move_planned();
  if (run_.stopped() && !is_lost_) end_what_belongs_together();
  take_back_what_is_aside();
  // Comes last: a folder with the rights 0555 may have needed 0755 while things went into it, and
  // without the write bit they couldn't.
  restore_rights();
}

bool Moving::has_ended() const {
  return is_lost_ || (run_.stopped() && count_aside_ == 0);
}

// --- Places ---

fs::path Moving::planned_path(const Place& place) const {
  // Right only once the waiting batch has moved, as now_ already counts it. For the disk as it is,
  // path() follows moved_.
  return "/" + path_in(now_, place);
}

fs::path Moving::path(const Place& place) const {
  return (place.folder == kTopItem ? fs::path("/") : path(this->place(place.folder))) / place.name;
}

Place Moving::place(Item item) const {
  const auto moved = moved_.find(item);
  return moved == moved_.end() ? finding_.things().at(item).place : moved->second;
}

// A folder that is to be removed has no wanted place, so once moved it counts as aside wherever it
// lies.
bool Moving::is_aside(Item item, const Place& place) const {
  const auto wanted = plan_.decision.wanted.find(item);
  return moved_.contains(item) && (wanted == plan_.decision.wanted.end() || wanted->second != place);
}

bool Moving::is_home(Item item) const {
  if (!finding_.things().contains(item) || plan_.decision.stays.contains(item)) return false;
  const auto wanted = plan_.decision.wanted.find(item);
  const bool is_gone = finding_.things().at(item).is_gone && !moved_.contains(item);
  // What is wanted nowhere is home when it is gone, be it from the start or through
  // remove_emptied.
  if (wanted == plan_.decision.wanted.end()) return is_gone || removed_.contains(item);
  return !is_gone && wanted->second == place(item);
}

bool Moving::was_cut_off() const {
  return run_.stopped() &&
         !std::ranges::all_of(plan_.changes, [&](const Change& change) { return has_moved(change.item); });
}

const Moving::Failure* Moving::failure(Item item) const {
  const auto failure = failures_.find(item);
  return failure == failures_.end() ? nullptr : &failure->second;
}

// --- Changes ---

// What lies in a folder goes along, so a folder moves alone.
void Moving::plan_move(const Change& change) {
  const bool is_folder = finding_.things().at(change.item).is_folder;
  // Moving a folder changes the paths of all that lies in it, so the files planned so far go
  // first, by the paths they were given.
  if (is_folder || left_by_folders_.contains(change.place)) move_planned();
  if (has_ended()) return;
  // Both paths are taken before now_ learns of this change; afterwards, the first would already
  // name the target.
  LedgerMove move{.from = planned_path(now_.at(change.item)),
                  .to = planned_path(change.place),
                  .if_taken = replaced_.contains(change.place) ? LedgerMove::IfTaken::kReplace
                                                               : LedgerMove::IfTaken::kFail,
                  .is_free = true};
  // Keeps an index and no reference, as both vectors may still grow. It fits both, since they are
  // filled in step.
  move.may_move = [this, i = planned_.size()] { return may_move(planned_[i], moves_[i]); };
  caller_.prepare(change.item, move);
  moves_.push_back(std::move(move));
  planned_.push_back(change);
  left_by_files_.insert(now_.at(change.item));
  now_[change.item] = change.place;
  if (is_folder) move_planned();
}

bool Moving::may_move(const Change& change, LedgerMove& move) {
  // Must be read before confirm_last, which empties last_. When files go one after another into
  // the same folder, the look that confirms one also serves the next.
  const bool is_same_folder = last_ && planned_[*last_].place.folder == change.place.folder;
  const bool is_last_there = confirm_last();
  if (has_ended()) return false;
  const Item item = change.item;
  const auto replaced = move.if_taken == LedgerMove::IfTaken::kReplace
                            ? replaced_.find(plan_.decision.wanted.at(item))
                            : replaced_.end();
  const bool is_folder_there =
      is_same_folder ? is_last_there : is_folder_still_at(change.place.folder, move.to.parent_path());
  move.seen = is_folder_there ? finding_.seen_at(item, move.from) : std::nullopt;
  const bool is_as_found =
      move.seen && (replaced == replaced_.end() || finding_.is_still_at(replaced->second, move.to));
  if (!is_as_found) must_decide_anew_ = true;
  // Later paths of the plan may lead through this folder, so the rest can't be made. A file that
  // fails leaves them valid.
  if (!is_as_found && finding_.things().at(item).is_folder) is_lost_ = true;
  return is_as_found;
}

// The person may have moved or renamed it. One that was gone is known once something lies in it.
bool Moving::is_folder_still_at(Item folder, const fs::path& path) const {
  if (folder == kTopItem) return true;
  if (!finding_.things().at(folder).is_gone) return finding_.is_still_at(folder, path);
  const auto made = made_.find(folder);
  const auto there = file_facts(path);
  if (made != made_.end()) return there && there->is_same_file(made->second);
  // Not known to be made yet: whatever is there will do unless it is a link, and if nothing is,
  // its parent is asked. For new folders a/b this climbs from b to a, and on to one that was there
  // before.
  return there ? there->kind != FileKind::kLink
               : is_folder_still_at(now_.at(folder).folder, path.parent_path());
}

void Moving::move_planned() {
  // The ledger itself must not stop before all are home that step aside.
  const bool may_stop = count_aside_ == 0 && std::ranges::all_of(planned_, [&](const Change& change) {
                          const auto wanted = plan_.decision.wanted.find(change.item);
                          return wanted != plan_.decision.wanted.end() && wanted->second == change.place;
                        });
  ledger_.move_all(moves_, may_stop ? run_ : Run(), [&](size_t i, const LedgerMoveResult& result) {
    // After a stop, others couldn't go where one should have stepped aside.
    if (result.state != State::kFailed || !has_ended()) after_move(i, result);
  });
  // No may_move follows the last move of a batch, so it is confirmed here.
  confirm_last();
  for (const size_t i : std::exchange(misplaced_, {})) {  // They go home once their folders are found again.
    must_decide_anew_ = true;
    moved_.erase(planned_[i].item);  // It isn't home, even if it can't go back.
    ledger_.move({.from = moves_[i].to, .to = moves_[i].from});
  }
  // Not earlier, as confirm_last and the loop above find their moves by index.
  moves_.clear();
  planned_.clear();
  remove_emptied();
  left_by_files_.clear();
  left_by_folders_.clear();
}

void Moving::after_move(size_t i, const LedgerMoveResult& result) {
  const auto& [kind, item, place] = planned_[i];
  // Neither is noted as a failure. If the disk had changed, may_move has set must_decide_anew_
  // itself.
  if (result.state == State::kNotAllowed || result.error == std::errc::operation_canceled) return;
  if (result.state == State::kFailed) {
    failures_.emplace(item, Failure{moves_[i], result});
    must_decide_anew_ = true;
    is_lost_ = is_lost_ || finding_.things().at(item).is_folder;
    return;
  }
  // Asked before moved_ changes, as count_aside_ grows by the difference: stepping aside gives 1 -
  // 0, going home from there 0 - 1, and going home directly 0 - 0.
  const bool was_aside = is_aside(item, this->place(item));
  moved_[item] = place;
  const bool is_new = place.folder != kTopItem && finding_.things().at(place.folder).is_gone;
  // The first thing to land in a folder that was gone shows which folder that is. From then on
  // is_folder_still_at accepts no other.
  if (is_new && !made_.contains(place.folder))
    made_.emplace(place.folder, file_facts(result.place.parent_path()).value_or(FileFacts()));
  count_aside_ += is_aside(item, place) - was_aside;
  // Setting last_ first would lose an earlier move that no may_move has confirmed.
  confirm_last();
  last_ = i;
}

// Answers whether its folder is still there. The person may have given that name to another one at the very
// moment when it moved.
bool Moving::confirm_last() {
  if (!last_) return true;
  const size_t i = *std::exchange(last_, std::nullopt);
  const auto& [kind, item, place] = planned_[i];
  const bool is_there = is_folder_still_at(place.folder, moves_[i].to.parent_path());
  const bool is_misplaced = !is_there && finding_.is_still_at(item, moves_[i].to);
  // The caller hears of a move only here, after the look at its folder, so a misplaced one is
  // never reported as home.
  is_misplaced ? misplaced_.push_back(i) : caller_.after_each(item, !is_aside(item, place));
  return is_there;
}

// Without rights it is made for what goes into it, by the ledger.
void Moving::make_folder(const Change& change) {
  // A folder is made at once, outside the batch, so its place must be free on the disk by now,
  // whoever leaves it.
  if (left_by_files_.contains(change.place) || left_by_folders_.contains(change.place)) move_planned();
  if (has_ended()) return;
  now_[change.item] = moved_[change.item] = change.place;
  ledger_.make_folder_again(planned_path(change.place), finding_.after().rights(change.item),
                            finding_.last_identity(change.item), finding_.rights_of_own(change.item));
}

// The system removes only empty ones. After a stop one may not lie where it was meant to be by now.
void Moving::remove_emptied() {
  // A folder that can't go yet stays in the list and is tried again next time.
  std::erase_if(emptied_, [&](Item folder) {
    // Asked before take_home_to_end, whose move would make the folder count as aside though
    // count_aside_ was never raised for it.
    const bool was_aside = is_aside(folder, place(folder));
    take_home_to_end(folder);
    if (remove_empty_folder(path(place(folder)))) return false;
    removed_.insert(folder);
    count_aside_ -= was_aside;
    return true;
  });
}

// The ledger takes whatever comes next to the place where it ends for the same folder.
void Moving::take_home_to_end(Item folder) {
  const auto& home = finding_.things().at(folder).home;
  std::error_code error;
  // If the folder can't be read, is_empty answers false, and it stays where it is.
  if (!home || *home == place(folder) || !fs::is_empty(path(place(folder)), error)) return;
  const fs::path to = path(*home);
  if (file_facts(to) || !file_facts(to.parent_path())) return;
  const LedgerMoveResult moved =
      ledger_.move({.from = path(place(folder)), .to = to, .if_taken = LedgerMove::IfTaken::kFail});
  if (moved.state == State::kMoved) moved_[folder] = *home;
}

// What the stop has parted, and whatever lies in its way. All else has ended by then.
void Moving::end_what_belongs_together() {
  const auto owner = [&](Item item) { return finding_.things().at(item).belongs_to.value_or(item); };
  std::unordered_set<Item> begun;
  for (const auto& [item, _] : moved_) begun.insert(owner(item));
  std::unordered_map<Place, Item, HashPlace> there;
  for (const Change& change : plan_.changes) {
    if (change.kind != Kind::kMove || is_home(change.item)) continue;
    there.emplace(place(change.item), change.item);
    const Thing& thing = finding_.things().at(change.item);  // Nobody would come back for a guest.
    if (thing.left_home == Thing::kNever && moved_.contains(thing.place.folder))
      begun.insert(owner(change.item));
  }
  // Whoever is drawn in may have something in its own way, so this repeats until a round adds
  // nobody. With 2 owners that become 3, it compares 0 with 2, 2 with 3, then 3 with 3, and ends.
  for (size_t known = 0; std::exchange(known, begun.size()) != begun.size();) {
    for (const Change& change : plan_.changes) {
      const auto other = there.find(change.place);
      const bool is_in_way = other != there.end() && other->second != change.item;
      if (is_in_way && begun.contains(owner(change.item)) && !is_home(change.item))
        begun.insert(owner(other->second));
    }
  }
  for (const Change& change : plan_.changes) {
    const Item item = change.item;
    if (change.kind != Kind::kMove || !begun.contains(owner(item)) || is_home(item)) continue;
    // One by one and by path(), since the planned paths count on changes that the stop has
    // prevented. The empty run below keeps that same stop from ending this, too.
    planned_ = {change};
    moves_ = {{.from = path(place(item)), .to = path(change.place), .if_taken = LedgerMove::IfTaken::kFail}};
    caller_.prepare(item, moves_.front());
    ledger_.move_all(moves_, {}, [&](size_t i, const LedgerMoveResult& result) { after_move(i, result); });
    confirm_last();
  }
  remove_emptied();
}

// The rest of the plan could not be made. Nobody wants to find "taxes (moving)".
void Moving::take_back_what_is_aside() {
  if (count_aside_ == 0) return;
  std::vector<Item> aside;
  for (const auto& [item, place] : moved_) {
    // Removed folders keep their entry in moved_, so they are left out here.
    if (is_aside(item, place) && !removed_.contains(item)) aside.push_back(item);
  }
  for (const Item item : aside) {
    const Place& before = finding_.things().at(item).place;
    const LedgerMoveResult back = ledger_.move({.from = path(place(item)), .to = path(before)});
    // Notes the name that the ledger reports, which need not be the old one.
    if (back.state == State::kMoved) moved_[item] = {before.folder, back.place.filename()};
  }
  count_aside_ = 0;
}

void Moving::restore_rights() const {
  for (const auto& [folder, place] : now_) {
    if (const auto rights = finding_.rights_of_own(folder)) give_rights(path(this->place(folder)), *rights);
  }
}

}  // namespace quorva
