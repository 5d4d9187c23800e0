#include "history/undo/undo_session.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <map>
#include <ranges>
#include <set>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "base/counted.h"
#include "base/log.h"
#include "base/paths.h"
#include "base/thread.h"
#include "db/ledger/sort_sessions.h"
#include "files/move/move.h"
#include "files/paths/drives.h"
#include "files/paths/file_names.h"
#include "history/ledger/empty_folders.h"
#include "history/ledger/failures.h"
#include "history/ledger/identity.h"
#include "history/undo/free_places.h"
#include "history/undo/gone_files.h"
#include "history/undo/moved_file_trace.h"
#include "history/undo/planned_moves.h"
#include "history/undo/undone_marks.h"
#include "os/file_facts.h"
#include "os/file_manager.h"
#include "os/system_error.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

// So the ledger can plan the next moves while others are made.
constexpr size_t kMovesPlanned = 5 * LedgerRun::kMovesAtOnce;

// Without the folders that may not be read, at which it would throw.
fs::recursive_directory_iterator open_tree(const fs::path& folder) {
  std::error_code error;
  return {folder, fs::directory_options::skip_permission_denied, error};
}

// The moves back of one session, under way. Without a ledger they are only planned: that is the check.
class SessionUndo {
 public:
  SessionUndo(Database& db, const std::string& session, UndoContext& context, LedgerRun* ledger,
              const std::vector<FileOperation>& operations,
              const std::vector<ConflictResolution>& resolutions)
      : db_(db),
        session_(session),
        context_(context),
        lines_(*context.lines),
        ledger_(ledger),
        operations_(operations),
        planned_(ledger, context.run) {
    for (const ConflictResolution& each : resolutions) {
      if (const auto step = lines_.find(each.operation_id)) actions_[lines_.at(*step).item] = each.action;
    }
    for (const FileOperation& operation : operations) {
      const int step = lines_.find(operation.id).value();
      if (!lines_.at(step).undone) oldest_.emplace(lines_.at(step).item, step);
    }
  }

  UndoResult run() {
    folder_ = get_session_folder_path(db_, session_);
    if (ledger_) ledger_->make_folders_again(lines_.removed_by(session_));
    try {
      put_files_back();
    } catch (...) {
      if (ledger_) finish_after_fault();
      throw;
    }
    if (ledger_) finish();
    count();
    return std::move(result_);
  }

 private:
  using End = WayBack::End;

  void put_files_back() {
    find_exchanged_files();
    read_contents();
    const std::string_view phase = ledger_ ? "restoring" : "checking";
    if (!context_.quiet) emit_undo_progress(context_, phase, 0, operations_.size());
    for (auto operation = operations_.rbegin(); operation != operations_.rend(); ++operation) {
      if (context_.run.stopped()) result_.cancelled = true;
      if (result_.cancelled) break;
      report_undo_progress(context_, phase, done(), operations_.size());
      put_back(*operation);
    }
    move_planned();
    put_back_postponed();
    marks_.store();
    if (result_.cancelled) log_info("Undo of {} was stopped after {} files", session_, done());
    const uint64_t end = result_.cancelled ? done() : operations_.size();
    if (!context_.quiet) emit_undo_progress(context_, phase, end, operations_.size());
  }

  // Of the same run, whatever had their places has gone home meanwhile, or they lie in each other's.
  void put_back_postponed() {
    while (!postponed_.empty() && !result_.cancelled) {
      const std::vector<const FileOperation*> again = std::exchange(postponed_, {});
      for (const FileOperation* operation : again) {
        if (context_.run.stopped()) result_.cancelled = true;
        if (result_.cancelled) return;
        --handled_;
        put_back(*operation);
      }
      move_planned();
      if (postponed_.size() == again.size() && !exchange_places()) must_decide_ = true;
    }
  }

  // One file or folder steps aside until its own place is free.
  bool exchange_places() {
    for (const FileOperation* operation : postponed_) {
      const std::vector<int> circle =
          circle_of(oldest_.at(lines_.at(lines_.find(operation->id).value()).item));
      if (circle.empty()) continue;
      const fs::path place = lines_.now(lines_.at(circle.front()).item).value();
      // Out of a folder that the run has made at the home of another, which goes there once it is empty.
      const bool is_inside = std::ranges::any_of(circle, [&](int step) {
        return place != lines_.home(step) && is_within(place.native(), lines_.home(step));
      });
      const fs::path beside = is_inside ? fs::path(lines_.home(circle.front())) : place;
      fs::path aside = beside.parent_path() / marked_name(beside.filename().native(), "moving");
      if (facts(aside)) aside = free_restored_name(beside, beside);  // A person may have put one back there.
      if (!move_now(circle.front(), place, aside)) return false;
      for (const int step : circle | std::views::reverse) {
        const std::string home = lines_.home(step);
        const bool is_taken = is_inside && occupant_of(home);
        if (is_taken || !move_now(step, lines_.now(lines_.at(step).item).value(), home)) {
          const bool is_back = move_now(circle.front(), aside, place);
          // Another of them may lie at home where the folder around its place was.
          if (!is_back) move_now(circle.front(), aside, free_restored_name(aside, beside));
          return false;
        }
        way(step).home = home;
        way(step).taken.reset();
        come_home(step);
        if (lines_.at(step).is_folder) send_guests_home(lines_.at(step).item);
      }
      return true;
    }
    return false;
  }

  // The oldest steps of what lies where the one before is at home. Empty when there are none.
  std::vector<int> circle_of(int first) const {
    std::vector<int> circle;
    for (int step = first; std::ranges::count(circle, step) == 0;) {
      circle.push_back(step);
      const auto next = waits_in(lines_.home(step));
      if (!next || is_to_stay(*next)) return {};
      if (*next == first) return lies_any_in_another(circle) ? std::vector<int>() : circle;
      step = *next;
    }
    return {};
  }

  bool lies_any_in_another(const std::vector<int>& circle) const {
    return std::ranges::any_of(circle, [&](int folder) {
      return lines_.at(folder).is_folder && std::ranges::any_of(circle, [&](int step) {
               return step != folder && is_within(lines_.home(step), lines_.home(folder));
             });
    });
  }

  // So the person has answered about a file that a later run has moved.
  bool is_to_stay(int step) const {
    const auto way = context_.ways.find(lines_.at(step).item);
    const bool has_moved_on =
        way != context_.ways.end() && way->second.found.kind == TraceOutcome::Kind::kMovedOn;
    const auto action = this->action(step);
    return has_moved_on && (action == UndoAction::kSkip || action == UndoAction::kKeep);
  }

  // A person may have put it there.
  void find_out_what_lies_in(const fs::path& place) {
    const auto real = context_.disk.real(place);
    const auto file = lines_.file_with((real ? identity_of(*real) : std::nullopt).value_or(""));
    if (file && lines_.now(*file) != place) lines_.found_at(*file, place);
  }

  // The oldest step of the file or folder of this run that lies there and has yet to go home. Or it lies in a
  // folder that the run has made there.
  std::optional<int> waits_in(const std::string& place) const {
    const auto real = context_.disk.real(place);
    const auto facts = real ? file_facts(*real) : std::nullopt;
    const bool is_folder = facts && facts->kind == FileKind::kFolder;  // A file may have been there before.
    const auto item = is_folder ? lines_.folder_known_at(place) : lines_.item_at(place);
    const auto own = item ? oldest_.find(*item) : oldest_.end();
    if (own == oldest_.end()) return is_folder ? waits_within(place) : std::nullopt;
    return lines_.at(own->second).undone ? std::nullopt : std::optional(own->second);
  }

  std::optional<int> waits_within(const std::string& folder) const {
    for (const auto& [item, step] : oldest_) {
      const auto now = lines_.at(step).undone ? std::nullopt : lines_.now(item);
      if (!now || *now == folder || !is_within(*now, folder)) continue;
      const auto real = context_.disk.real(*now);  // A person may have put another one there.
      if (real && lines_.file_with(identity_of(*real).value_or("")) == item) return step;
    }
    return std::nullopt;
  }

  // What is only planned has yet to move.
  uint64_t done() const { return handled_ - std::min(handled_, still_to_move_); }

  // A person may have given one the place of another.
  void find_exchanged_files() {
    std::vector<FileLines::Item> files;
    for (const auto& [item, step] : oldest_) {
      if (!lines_.at(step).is_folder) files.push_back(item);
    }
    std::map<FileLines::Item, std::string> places;
    while (!files.empty()) {
      std::vector<std::optional<std::string>> there(files.size());
      share_work("identities", files.size(), [&](size_t i) {  // Each is asked of the disk.
        const auto place = lines_.now(files[i]);
        const auto real = place ? context_.disk.real(*place) : std::nullopt;
        if (real) there[i] = identity_of(*real);
      });
      std::vector<FileLines::Item> displaced;
      for (size_t i = 0; i < files.size(); ++i) {
        const auto other = there[i] ? lines_.file_with(*there[i]) : std::nullopt;
        if (other && *other != files[i] && places.emplace(*other, lines_.now(files[i]).value()).second)
          displaced.push_back(*other);
      }
      files = std::move(displaced);
    }
    for (const auto& [file, place] : places) lines_.found_at(file, place);
  }

  void read_contents() {
    context_.files_by_size.clear();
    std::vector<std::string> files;
    for (const auto& [item, step] : oldest_) {
      const auto now = lines_.now(item);
      const auto real = now && !lines_.at(step).is_folder ? context_.disk.real(*now) : std::nullopt;
      if (real) files.push_back(*real);
    }
    context_.contents.read(files, context_.run);
  }

  void put_back(const FileOperation& operation) {
    const int step = lines_.find(operation.id).value();
    if (lines_.at(step).undone) return void(++handled_);
    if (operation.target_path.empty() || operation.source_path.empty()) return settle(step);
    const FileLines::Item item = lines_.at(step).item;
    if (is_left_to_older_run(step)) return void(++handled_);
    // What is planned may free or take its places.
    const bool is_folder = is_folder_move(operation);
    if (is_folder || planned_items_.contains(item) || is_planned(lines_.home(step))) move_planned();
    if (lines_.at(step).undone) return void(++handled_);  // It went past this step at once.
    TraceOutcome found = find_moved_file(db_, context_, operation, folder_);
    // Where letter case doesn't count, what is planned may go by another name.
    const bool is_lost =
        found.kind == TraceOutcome::Kind::kFound || found.kind == TraceOutcome::Kind::kNotFound;
    if (is_planned(found.path.native()) || (is_lost && !planned_.empty())) {
      move_planned();
      found = find_moved_file(db_, context_, operation, folder_);
    }
    const bool gave_up = found.kind == TraceOutcome::Kind::kNotFound && context_.run.stopped();
    if (gave_up) return void(result_.cancelled = true);
    if (met_.insert(item).second) {
      ways_.push_back(item);
      const bool has_moved = context_.ways[item].has_moved;  // For an earlier run.
      WayBack& way = context_.ways[item] = {.operation_id = operation.id,
                                            .found = found,
                                            .home = {},
                                            .then = {},
                                            .taken = {},
                                            .reason = {},
                                            .has_moved = has_moved};
      way.found.path = context_.disk.real(found.path).value_or(found.path);
    }
    way(step).home = lines_.home(step);
    note_place(item, found);
    put_back(operation, step, found);
    ++handled_;
    if (is_folder || planned_.size() >= kMovesPlanned || planned_.have_waited_long()) move_planned();
  }

  // Of what a person has moved: from now on it goes along with the folders around it.
  void note_place(FileLines::Item item, const TraceOutcome& found) {
    using Kind = TraceOutcome::Kind;
    const bool is_known = found.kind != Kind::kFound && found.kind != Kind::kAlreadyHome;
    if (is_known || lines_.at(lines_.last_step(item)).is_folder || lines_.now(item) == found.path) return;
    lines_.found_at(item, found.path);
  }

  bool is_left_to_older_run(int step) const {
    if (context_.restored_runs.empty()) return false;
    return std::ranges::any_of(lines_.steps_of(lines_.at(step).item), [&](int each) {
      const FileLines::Step& other = lines_.at(each);
      return each < step && other.by == FileLines::By::kRun && !other.undone && other.session != session_ &&
             context_.restored_runs.contains(other.session);
    });
  }

  void put_back(const FileOperation& operation, int step, const TraceOutcome& found) {
    using Kind = TraceOutcome::Kind;
    switch (found.kind) {
      case Kind::kAlreadyHome:
        if (is_folder_move(operation)) lines_.found_home(step);
        return come_home(step);
      case Kind::kOutside:
        log_warn("{} not moved: the matching file at {} is outside the sort's folder", operation.file_name,
                 found.path.native());
        return fail(step, {kOnlyOutside, {{"file", operation.target_path}, {"place", found.path.native()}}});
      case Kind::kNotFound:
        return missing(operation, step, found.path);
      case Kind::kMovedOn: {
        // Whoever says so wants it to stay, whether or not its old place is taken.
        const auto action = this->action(step);
        if (action == UndoAction::kSkip || action == UndoAction::kKeep) return end(step, End::kStays);
        [[fallthrough]];
      }
      case Kind::kFound:
      case Kind::kAtTarget:
        return plan_move(operation, step, found.path);
    }
  }

  bool is_away(const fs::path& place) {
    const auto [known, is_new] = are_away_.try_emplace(place.parent_path().native());
    if (is_new) known->second = is_drive_away(db_, known->first);
    return known->second;
  }

  void missing(const FileOperation& operation, int step, const fs::path& last_known) {
    const fs::path place = last_known.empty() ? fs::path(operation.target_path) : last_known;
    if (is_away(place)) return fail(step, {kDriveAway, {{"folder", place.parent_path().native()}}});
    if (is_deleted_from_duplicates(operation, folder_)) {
      settle(step);
      return end(step, End::kDeleted);
    }
    // A merge has emptied and removed it. It goes back all the same, or nothing would be in its folder again.
    const FileLines::Item item = lines_.at(step).item;
    const auto rights = lines_.was_removed(item);
    if (is_folder_move(operation) && rights) {
      fs::path place = lines_.path(item);
      if (facts(place)) place = free_restored_name(place, place);  // Another folder lies there now.
      if (ledger_) ledger_->make_folders_again({{place, *rights}});
      free_places_.forget();
      plan_move(operation, step, place);
      move_planned();
      if (way(step).end != End::kBack) return;
      send_home(lines_.strays_of(item));
      removed_again_.push_back(item);
      return end(step, End::kGone);
    }
    if (last_known.empty()) {
      log_warn("Target file no longer exists and no subsequent moves found: {}", operation.target_path);
      return fail(step, {kFileGone, {{"file", operation.target_path}}});
    }
    log_warn("Traced file to {} but it doesn't exist on disk", last_known.native());
    fail(step, {kTracedButGone, {{"file", operation.target_path}, {"place", last_known.native()}}});
  }

  void plan_move(const FileOperation& operation, int step, fs::path place) {
    // Straight to where the run had found it, as soon as what lies there has gone back itself. Only to change
    // the case of its letters it takes the name in between again.
    const int oldest = oldest_.at(lines_.at(step).item);
    const fs::path first = step == oldest ? place : fs::path(lines_.home(oldest));
    if (first == place || !same_file_path(place, first)) {
      if (step != oldest && has_yet_to_leave(first, place, step)) return;  // The older step decides.
      step = oldest;
    }
    fs::path home = lines_.home(step);
    if (home != place && is_within(home.native(), place.native())) {
      return fail(step, {kWaitsForFolder, {{"folder", place.native()}}});
    }
    if (is_away(home) && !is_away(place))
      return fail(step, {kDriveAway, {{"folder", home.parent_path().native()}}});
    find_removed_folders(lines_.at(oldest).from_folder);
    if (planned_.have_started() && !removed_folders_.empty()) move_planned();  // Else they are made too late.
    auto if_taken = LedgerMove::IfTaken::kFail;
    const bool is_shut_in = lies_alone_in(home, place, step);
    if (is_shut_in && context_.run.stopped()) return void(result_.cancelled = true);  // It would stay aside.
    if (is_shut_in && ledger_) place = step_out(home, place, step);
    const auto occupant = is_shut_in && !ledger_ ? std::nullopt : occupant_of(home);
    if (occupant) {
      if (place == home) lines_.found_home(step);  // A person has taken it there.
      if (place == home || same_file_path(place, home)) return come_home(step);
      if (step != oldest) return;  // The older step decides.
      find_out_what_lies_in(home);
      if (!must_decide_ && waits_in(home)) return postponed_.push_back(&operation);
      if (is_folder_move(operation) && occupant->kind == FileKind::kFolder && is_left_over(place, step)) {
        return forget_folder(step);
      }
      way(step).taken = occupant->size;
      if (is_folder_move(operation) && holds_only_guests(place, step)) return clear_out(place, step);
      const UndoAction action = this->action(step).value_or(UndoAction::kSkip);
      if (action == UndoAction::kSkip || action == UndoAction::kKeep) return end(step, End::kStays);
      // The answer was about what lay there before, not about a file that this undo has brought back.
      const bool must_stay =
          is_folder_move(operation) || occupant->kind == FileKind::kFolder || restored_places_.contains(home);
      if (action == UndoAction::kOverwrite && !must_stay) {
        if_taken = LedgerMove::IfTaken::kReplace;
      } else {
        home = free_restored_name(place, home);
      }
    }
    way(step).home = home;
    const ContentFingerprint* content = context_.contents.find(place);
    planned_.add({.from = place,
                  .to = home,
                  .if_taken = if_taken,
                  .name = operation.file_name,
                  .content = content ? std::optional(*content) : std::nullopt,
                  .is_free = if_taken != LedgerMove::IfTaken::kReplace});
    planned_steps_.push_back(step);
    if (ledger_) ++still_to_move_;
    planned_items_.insert(lines_.at(step).item);
    planned_places_.insert(place);
    planned_places_.insert(home);
    if (!ledger_ || planned_.size() != PlannedMoves::kMany) return;
    ledger_->make_folders_again(std::exchange(removed_folders_, {}));
    planned_.start();
  }

  // A merge has removed the person's own folder. It comes back with the rights that it had.
  void find_removed_folders(FileLines::Item folder) {
    if (homes_.insert(folder).second) removed_folders_.merge(removed_folders_above(folder));
  }

  FolderRights removed_folders_above(FileLines::Item folder) const {
    FolderRights removed;
    for (const FileLines::Item each : lines_.folders_above(folder)) {
      if (const auto rights = lines_.was_removed(each)) removed.emplace(lines_.path(each), *rights);
    }
    return removed;
  }

  bool has_yet_to_leave(const fs::path& place, const fs::path& for_file, int step) {
    if (place == for_file) return false;  // It lies at home.
    if (is_planned(place.native())) move_planned();
    const auto occupant = facts(place);
    if (!occupant) return false;
    if (occupant->kind == FileKind::kFolder) return !is_within(for_file.native(), place.native());
    const auto item = lines_.item_at(place);
    const auto own = item ? oldest_.find(*item) : oldest_.end();
    // One whose turn has been stays.
    return own != oldest_.end() && !lines_.at(own->second).undone && own->second < step;
  }

  std::optional<FileFacts> facts(const fs::path& place) {
    const auto real = context_.disk.real(place);
    return real && !free_places_.is_free(*real) ? file_facts(*real) : std::nullopt;
  }

  std::optional<FileFacts> occupant_of(const fs::path& place) {
    const auto occupant = facts(place);
    if (!occupant || occupant->kind != FileKind::kFolder) return occupant;
    // The run itself may have made a folder where a file had been. It goes when its files are back.
    move_planned();
    std::vector<fs::path> folders;
    for (const fs::path& folder : folders_to_remove()) {
      if (is_within(folder.native(), place.native())) folders.push_back(folder);
    }
    if (!ledger_) return std::ranges::count(folders, place) && will_be_empty(place) ? std::nullopt : occupant;
    remove_empty_parent_dirs(std::move(folders));
    return facts(place);
  }

  // A run had made this folder, and nothing is in it any longer. Then it goes instead of moving.
  bool is_left_over(const fs::path& folder, int step) {
    if (!lines_.was_made(lines_.at(step).item)) return false;
    move_planned();
    if (!will_be_empty(folder)) return false;
    if (!ledger_) return true;
    std::vector<fs::path> folders = folders_to_remove();
    std::erase_if(folders, [&](const fs::path& each) { return !is_within(each.native(), folder.native()); });
    folders.push_back(folder);
    remove_empty_parent_dirs(std::move(folders));
    return !facts(folder);
  }

  // A run had made this folder, and it came to where another one had been. What is at home in that one has
  // come back there.
  bool holds_only_guests(const fs::path& folder, int step) {
    const FileLines::Item item = lines_.at(step).item;
    const fs::path real = context_.disk.real(folder).value_or("");
    if (!lines_.was_made(item) || real.empty()) return false;
    std::set<fs::path> guests;  // With the folders around them.
    for (const FileLines::Item guest : lines_.guests_of(item)) {
      const auto place = lines_.now(guest);
      fs::path each = place ? context_.disk.real(*place).value_or("") : "";
      for (; is_within(each.native(), real.native()); each = each.parent_path()) guests.insert(each);
    }
    const auto is_guest = [&](const fs::directory_entry& entry) { return guests.contains(entry.path()); };
    return !guests.empty() && std::ranges::all_of(open_tree(real), is_guest);
  }

  // It steps aside, and they go into the folder that is theirs. Then nothing is left of it.
  void clear_out(const fs::path& folder, int step) {
    const fs::path aside = folder.parent_path() / marked_name(folder.filename().native(), "moving");
    end(step, End::kStays);
    if (facts(aside) || !move_now(step, folder, aside)) return;
    send_guests_home(lines_.at(step).item);
    if (!is_left_over(aside, step)) {  // One of them could not leave it.
      move_now(step, aside, free_restored_name(aside, folder));
      return;
    }
    forget_folder(step);
    way(step).taken.reset();
    end(step, End::kBack);
  }

  // With all its moves: none has anything left to put back.
  void forget_folder(int step) {
    const std::vector<int>& steps = lines_.steps_of(lines_.at(step).item);
    for (const int each : steps) {
      if (lines_.at(each).by == FileLines::By::kRun && !lines_.at(each).undone) settle(each);
    }
    lines_.found_home(steps.front());
    end(step, End::kGone);
  }

  // "taxes" has become "taxes/taxes": a run has made a folder in its old place, and has put it in there.
  bool lies_alone_in(const fs::path& folder, const fs::path& place, int step) {
    if (place == folder || !is_within(place.native(), folder.native())) return false;
    move_planned();
    const std::vector<fs::path> left = folders_left_by(step);
    const auto goes = [&](const fs::path& each) { return std::ranges::count(left, each) > 0; };
    std::error_code error;
    for (const auto& entry : open_tree(folder)) {
      const bool stays = entry.is_directory(error) && !goes(entry.path()) && context_.disk.real(entry.path());
      if (stays && !is_within(entry.path().native(), place.native())) return false;
    }
    return goes(folder) && will_be_empty(folder, place);
  }

  std::vector<fs::path> folders_left_by(int step) const {
    std::vector<int> steps = lines_.later(step);
    steps.push_back(step);
    return lines_.left_folders(steps, session_);
  }

  // Beside that folder, which can go then. Answers where it lies now.
  fs::path step_out(const fs::path& folder, const fs::path& place, int step) {
    const std::vector<fs::path> left = folders_left_by(step);
    const fs::path aside = folder.parent_path() / marked_name(folder.filename().native(), "moving");
    const LedgerMoveResult moved = ledger_->move({.from = place, .to = aside});
    if (moved.state != LedgerMoveResult::State::kMoved) return place;
    note_move(step, place, moved.place);
    std::vector<fs::path> empty;
    for (const fs::path& each : left) {
      if (is_within(each.native(), folder.native())) empty.push_back(each);
    }
    remove_empty_parent_dirs(std::move(empty));
    if (!facts(folder)) return moved.place;
    const LedgerMoveResult back = ledger_->move({.from = moved.place, .to = place});  // Something is in it.
    if (back.state == LedgerMoveResult::State::kMoved) note_move(step, moved.place, back.place);
    return back.place;
  }

  bool will_be_empty(const fs::path& folder, const fs::path& without = {}) const {
    std::error_code error;
    for (const auto& entry : open_tree(folder)) {
      const bool stays = without.empty() || !is_within(entry.path().native(), without.native());
      if (stays && !entry.is_directory(error) && context_.disk.real(entry.path())) return false;
    }
    return !context_.disk.will_be_filled(folder, without);
  }

  fs::path free_restored_name(const fs::path& file, const fs::path& home) {
    for (int number = 1;; ++number) {
      const fs::path name = restored_name(home, number);
      const bool has_it = name == file;  // The person has put back this one before.
      if (has_it || (!facts(name) && !is_planned(name.native()))) return name;
    }
  }

  bool is_planned(const std::string& place) const { return planned_places_.contains(place); }

  void after_move(size_t i, const LedgerMoveResult& result) {
    if (result.error == std::errc::operation_canceled) return;
    --still_to_move_;
    if (result.state == LedgerMoveResult::State::kFailed) return fail_move(i, result);
    has_moved(planned_steps_[i], planned_[i].from, result.place);
    report_undo_progress(context_, "restoring", done(), operations_.size());
  }

  void move_planned() {
    if (ledger_) {
      if (!planned_.have_started()) ledger_->make_folders_again(std::exchange(removed_folders_, {}));
      planned_.finish([this](size_t i, const LedgerMoveResult& result) { after_move(i, result); });
      if (still_to_move_ > 0) result_.cancelled = true;
    } else {
      std::map<fs::path, bool> are_taken;
      for (size_t i = 0; i < planned_.size(); ++i) {
        const fs::path folder = planned_[i].to.parent_path();
        const auto [is_taken, is_new] = are_taken.try_emplace(folder);
        if (is_new) is_taken->second = has_file_in_its_place(folder);
        if (is_taken->second) {
          const Sentence cause = sentence_of(std::make_error_code(std::errc::not_a_directory));
          fail(planned_steps_[i], {kOldFolderNotMade, {{"folder", folder.native()}, {"cause", cause}}});
          continue;
        }
        context_.disk.move(planned_[i].from, planned_[i].to, lines_.at(planned_steps_[i]).is_folder);
        has_moved(planned_steps_[i], planned_[i].from, planned_[i].to);
      }
    }
    planned_.clear();
    planned_steps_.clear();
    planned_items_.clear();
    planned_places_.clear();
  }

  // Then nothing can be put into it.
  bool has_file_in_its_place(const fs::path& folder) const {
    for (fs::path above = folder; above.has_relative_path(); above = above.parent_path()) {
      const auto real = context_.disk.real(above);
      if (const auto facts = real ? file_facts_behind_links(*real) : std::nullopt)
        return facts->kind != FileKind::kFolder;
    }
    return false;
  }

  void has_moved(int step, const fs::path& from, const fs::path& to) {
    note_move(step, from, to);
    restored_places_.insert(to);
    come_home(step);
    const FileLines::Step& each = lines_.at(step);
    if (each.is_folder) return send_guests_home(each.item);
    const fs::path folder = from.parent_path();
    const bool was_put_there = std::ranges::any_of(lines_.steps_of(each.item), [&](int other) {
      return fs::path(lines_.at(other).to).parent_path() == folder;
    });
    if (!was_put_there) context_.persons_folders.insert(folder);
  }

  void note_move(int step, const fs::path& from, const fs::path& to) {
    left_by_.push_back(lines_.add_undo(step, ledger_ ? ledger_->session_id() : "", from, to));
    const auto way = context_.ways.find(lines_.at(step).item);
    if (way != context_.ways.end()) way->second.has_moved = true;
    free_places_.forget();
    if (!ledger_) return;
    context_.contents.has_moved(from, to);
    context_.locator.has_moved(from, to, lines_.at(step).is_folder);
  }

  // Out of a folder that a run has made, they take the folders around them along.
  void send_guests_home(FileLines::Item folder) {
    const std::vector<FileLines::Item> guests = lines_.guests_of(folder);
    const fs::path top = lines_.path(folder);
    std::set<fs::path> around;
    for (const FileLines::Item guest : guests) {
      fs::path each = fs::path(lines_.now(guest).value_or("")).parent_path();
      for (; each != top && is_within(each.native(), top.native()); each = each.parent_path())
        around.insert(each);
    }
    send_home(guests);
    if (ledger_ && lines_.was_made(folder)) remove_empty_parent_dirs({around.begin(), around.end()});
  }

  // What was at home already, until its folder or the one around it moved.
  void send_home(const std::vector<FileLines::Item>& items) {
    for (const FileLines::Item item : items) {
      const int first = lines_.steps_of(item).front();
      const std::string home = lines_.home(first);
      for (const auto& place : {lines_.now(item), lines_.last_seen(item)}) {
        if (!place || is_within(home, *place) || !facts(*place) || facts(home)) continue;
        if (ledger_) ledger_->make_folders_again(removed_folders_above(lines_.at(first).from_folder));
        if (move_now(first, *place, home)) break;
      }
    }
  }

  bool move_now(int step, const fs::path& from, const fs::path& to) {
    const LedgerMove move{.from = from, .to = to, .if_taken = LedgerMove::IfTaken::kFail};
    if (ledger_ && ledger_->move(move).state != LedgerMoveResult::State::kMoved) return false;
    if (!ledger_) context_.disk.move(from, to, lines_.at(step).is_folder);
    note_move(step, from, to);
    return true;
  }

  void fail_move(size_t i, const LedgerMoveResult& result) {
    const LedgerMove& move = planned_[i];
    const std::string folder = move.to.parent_path();
    if (result.step == LedgerMoveResult::Step::kMakeFolder) {
      log_warn("Failed to recreate directory {}: {}", folder, result.reason.text);
      return fail(planned_steps_[i], {kOldFolderNotMade, {{"folder", folder}, {"cause", result.reason}}});
    }
    const Sentence reason = result.error ? reason_of_failed_move(move, result) : result.reason;
    log_warn("Failed to undo {} -> {}: {}", move.from.native(), move.to.native(), reason.text);
    fail(planned_steps_[i], {kNotPutBack, {{"file", move.name}, {"cause", reason}}});
  }

  std::optional<UndoAction> action(int step) const {
    const auto found = actions_.find(lines_.at(step).item);
    return found == actions_.end() ? std::nullopt : std::optional(found->second);
  }

  // --- What has become of each ---

  WayBack& way(int step) { return context_.ways[lines_.at(step).item]; }

  void end(int step, End end) { way(step).end = end; }
  void come_home(int step) {
    settle(step);
    end(step, End::kBack);
  }
  void fail(int step, Sentence reason) {
    if (step != oldest_.at(lines_.at(step).item)) return;  // The older step tries, too.
    end(step, End::kFailed);
    way(step).reason = std::move(reason);
  }

  // The file is past all that had moved it since, whichever run that was.
  void settle(int step) {
    std::vector<int> steps = lines_.later(step);
    steps.push_back(step);
    const std::string home = lines_.home(step);
    int before = lines_.at(step).before;  // A person may have taken it home before this run came.
    for (; before != FileLines::kNone && lines_.home(before) == home; before = lines_.at(before).before) {
      if (!lines_.at(before).undone) steps.push_back(before);
    }
    lines_.mark(steps, true);
    for (const int each : steps) {
      left_by_.push_back(each);
      context_.settled_runs.insert(lines_.at(each).session);
      if (ledger_) marks_.add(lines_.at(each).id);
    }
  }

  // Some files may be back that it hasn't heard of yet.
  void finish_after_fault() {
    try {
      planned_.give_up([this](size_t i, const LedgerMoveResult& result) { after_move(i, result); });
      finish();
    } catch (const std::exception& fault) {
      log_warn("Undo of {} leaves the rest to the next start: {}", session_, fault.what());
    }
  }

  void finish() {
    if (context_.running) context_.running->set_stage("cleaning_up");
    for (const std::string& run : marks_.ended_runs()) {
      if (run != session_) ledger_->make_folders_again(lines_.removed_by(run));
    }
    result_.directories_removed = remove_empty_parent_dirs(folders_to_remove());
    result_.folders_left_empty = persons_empty_folders(context_);
    if (context_.running) context_.running->set_stage("finishing");
    marks_.store();
    if (!marks_.are_stored()) throw Error(kNotMarkedUndone);
  }

  std::vector<fs::path> folders_to_remove() const {
    std::vector<fs::path> folders = lines_.left_folders(left_by_, session_);
    for (const FileLines::Item folder : removed_again_) folders.push_back(lines_.path(folder));
    return folders;
  }

  void count() {
    for (const FileLines::Item item : ways_) {
      const WayBack& way = context_.ways.at(item);
      if (way.end == End::kFailed) result_.errors.push_back(way.reason);
      result_.files_restored += way.was_put_back();
      result_.folders_restored += way.was_put_back() && lines_.at(lines_.last_step(item)).is_folder;
      result_.files_skipped += way.end == End::kStays || way.end == End::kDeleted;
      result_.files_already_deleted += way.end == End::kDeleted;
      result_.files_failed += way.end == End::kFailed;
      result_.files_traced += way.was_put_back() && way.found.kind == TraceOutcome::Kind::kMovedOn;
    }
  }

  Database& db_;
  const std::string& session_;
  UndoContext& context_;
  FileLines& lines_;
  LedgerRun* const ledger_;
  const std::vector<FileOperation>& operations_;
  std::unordered_map<FileLines::Item, UndoAction> actions_;
  std::unordered_map<FileLines::Item, int> oldest_;  // The first step of this run for each.
  std::optional<std::string> folder_;
  std::unordered_map<std::string, bool> are_away_;  // By folder: whether its drive is.

  // Moves that don't depend on each other are made together, see `LedgerRun::move_all`.
  PlannedMoves planned_;
  std::vector<int> planned_steps_;
  std::unordered_set<FileLines::Item> planned_items_;
  std::unordered_set<std::string> planned_places_;

  std::unordered_set<FileLines::Item> homes_;  // Folders into which files go back.
  FolderRights removed_folders_;               // Those of them that are gone.
  FreePlaces free_places_;
  std::unordered_set<std::string> restored_places_;  // Where this undo has put files.
  std::vector<int> left_by_;                         // The steps that may have left empty folders.
  std::vector<FileLines::Item> removed_again_;

  std::vector<const FileOperation*> postponed_;  // Their places are taken by others that go back, too.
  bool must_decide_ = false;                     // None of those has any hope left.

  uint64_t handled_ = 0;
  uint64_t still_to_move_ = 0;
  std::vector<FileLines::Item> ways_;  // That this run has moved, in the order in which they go back.
  std::unordered_set<FileLines::Item> met_;
  UndoneMarks marks_{db_};
  UndoResult result_;
};

std::string status_message(const UndoResult& result) {
  const std::string traced =
      result.files_traced ? fmt::format(" ({} traced through cascaded sorts)", result.files_traced) : "";
  const std::string deleted =
      result.files_already_deleted
          ? fmt::format(" ({} already deleted from _Duplicates)", result.files_already_deleted)
          : "";
  return fmt::format("{}: {} restored{}, {} skipped{}, {} failed, {} removed",
                     result.cancelled ? "Undo stopped" : "Undo complete",
                     counted(result.files_restored, "file", "files"), traced, result.files_skipped, deleted,
                     result.files_failed,
                     counted(result.directories_removed, "empty directory", "empty directories"));
}

// What there is to put back. Throws when there is nothing.
std::vector<FileOperation> operations_to_undo(Database& db, const std::string& session_id,
                                              UndoContext& context) {
  const auto created =
      read_history("Session lookup failed", [&] { return get_session_created_at(db, session_id); });
  if (!created) throw Error(kNoSuchEntry);
  const auto read = [&] {
    return read_history("Failed to get session operations",
                        [&] { return list_session_operations(db, session_id); });
  };
  std::vector<FileOperation> operations = read();
  if (operations.empty()) throw Error(kNothingRecorded);
  read_contents_of(context, operations);
  if (!context.lines) context.lines = FileLines::read(db);
  if (let_stand_again(db, context, operations)) operations = read();
  if (!has_standing_moves(db, context, operations)) throw Error(kAlreadyUndone);
  return operations;
}

void close_earlier_undos(Database& db, const std::string& session_id) {
  try {
    const int64_t closed = close_undo_children(db, session_id);
    if (closed > 0) log_info("Undo of {} finishes {} earlier run(s) that did not end", session_id, closed);
  } catch (const DatabaseError& error) {
    log_warn("Could not close earlier undo runs of {}: {}", session_id, error.what());
  }
}

UndoResult run_undo(Database& db, const std::string& session_id, UndoContext& context, LedgerRun& ledger,
                    const std::vector<FileOperation>& operations,
                    const std::vector<ConflictResolution>& resolutions) {
  const SteadyTime started = steady_now();
  log_info("Undo of {} started: {} operations, undo session {}", session_id, operations.size(),
           ledger.session_id());
  look_for_files_of(context, operations);
  UndoResult result = SessionUndo(db, session_id, context, &ledger, operations, resolutions).run();
  result.undo_session_id = ledger.session_id();
  result.duration_ms = std::chrono::duration_cast<std::chrono::milliseconds>(steady_now() - started).count();
  result.status_message = status_message(result);
  log_info("{}", result.status_message);
  return result;
}

}  // namespace

UndoResult undo_session(Database& db, const std::string& session_id,
                        const std::vector<ConflictResolution>& resolutions, UndoContext& context) {
  const std::vector<FileOperation> operations = operations_to_undo(db, session_id, context);
  close_earlier_undos(db, session_id);
  LedgerRun ledger = or_throw(kUndoNotRecorded, {{"details", "Failed to create undo session"}},
                              [&] { return LedgerRun::undo(db, session_id); });
  const UndoResult result = run_undo(db, session_id, context, ledger, operations, resolutions);
  GoneFiles(db, *context.lines).add_from(context);
  ledger.close(result.files_restored);
  return result;
}

UndoResult undo_session(Database& db, const std::string& session_id, UndoContext& context,
                        LedgerRun& restore) {
  const std::vector<FileOperation> operations = list_session_operations(db, session_id);
  context.contents.forget();  // A person may have edited some since the runs before this one.
  close_earlier_undos(db, session_id);
  return run_undo(db, session_id, context, restore, operations, {});
}

UndoResult rollback_session_via_undo(Database& db, const std::string& session_id) {
  UndoContext context = undo_search_roots({}, {});
  return undo_session(db, session_id, {}, context);
}

void refuse_running_sort(Database& db, const std::string& session_id) {
  if (get_session_status(db, session_id) != "in_progress") return;
  throw Error(kSortStillRuns);
}

void refuse_undo_of_undo(Database& db, const std::string& session_id) {
  const auto type = get_session_type(db, session_id);
  if (type != "undo" && type != "revert") return;
  throw Error(kIsAnUndo);
}

bool let_stand_again(Database& db, UndoContext& context, const std::vector<FileOperation>& operations) {
  const FileLines& lines = *context.lines;
  const auto is_there = [&](const FileOperation& operation, const std::optional<std::string>& place) {
    return place && op_path_exists(operation, *place);
  };
  std::set<int> standing;
  for (const FileOperation& operation : operations) {
    const int own = lines.find(operation.id).value();
    const FileLines::Item item = lines.at(own).item;
    if (!lines.at(own).undone || is_there(operation, lines.now(item))) continue;
    const std::vector<int>& steps = lines.steps_of(item);
    const auto back = std::ranges::find_if(steps.rbegin(), steps.rend(), [&](int each) {
      const FileLines::Step& step = lines.at(each);
      const std::string place = lines.target(each);
      const auto other = lines.item_at(place);
      return step.by == FileLines::By::kRun && step.undone && (!other || other == item) &&
             is_recorded(step, place);
    });
    if (back == steps.rend()) continue;
    for (const int each : lines.led_to(*back)) standing.insert(each);
  }
  if (standing.empty()) return false;
  log_info("{} move(s) stand again, because their files are back in their sorted places", standing.size());
  std::vector<std::string> ids;
  for (const int each : standing) ids.push_back(lines.at(each).id);
  try {
    let_file_operations_stand(db, ids);
    context.lines = FileLines::read(db);
  } catch (const DatabaseError& error) {
    log_warn("Failed to let them stand again: {}", error.what());
  }
  return true;
}

bool has_standing_moves(Database& db, UndoContext& context, const std::vector<FileOperation>& operations) {
  std::vector<std::string> settled;
  bool has_any = false;
  for (const FileOperation& operation : operations) {
    const bool stands = !context.lines->at(context.lines->find(operation.id).value()).undone;
    has_any = has_any || stands;
    if (!stands && !operation.undone) settled.push_back(operation.id);
  }
  if (!settled.empty()) settle_file_operations(db, settled);  // Earlier versions have left them so.
  return has_any;
}

void plan_undo(Database& db, const std::string& session_id, UndoContext& context,
               const std::vector<FileOperation>& operations) {
  look_for_files_of(context, operations);
  SessionUndo(db, session_id, context, nullptr, operations, {}).run();
}

}  // namespace quorva
