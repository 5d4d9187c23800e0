/*
 * Carries out a sort plan on disk. SortRun takes one request through checks, history entry,
 * planning, backup, moves and cleanup, and then words the answer. moves_ is the work handed from
 * step to step, while skipped files gather in result_ and failures in failures_. A stop leaves by
 * stopped_before_moving or stopped_while_moving, which put files back where needed.
 * preflight_sort_backup reads plan rows in the same way, but only to foretell what the backup will
 * do.
 */
#include "sort/apply/apply_sort.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <functional>
#include <map>
#include <optional>
#include <ranges>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "analytics/track.h"
#include "base/counted.h"
#include "base/log.h"
#include "base/meaning.h"
#include "base/paths.h"
#include "base/text.h"
#include "documents/facts/file_metadata.h"
#include "files/backup/backups.h"
#include "files/backup/presort_backup.h"
#include "files/backup/session_ids.h"
#include "files/move/file_groups.h"
#include "files/move/move.h"
#include "files/move/running_operations.h"
#include "files/paths/file_names.h"
#include "files/paths/file_paths.h"
#include "history/ledger/empty_folders.h"
#include "history/ledger/ledger_run.h"
#include "os/file_facts.h"
#include "sort/apply/apply_error.h"
#include "sort/apply/base_folder.h"
#include "sort/apply/continuation.h"
#include "sort/apply/plan_moves.h"
#include "sort/apply/stay_reasons.h"
#include "sort/apply/stopped_run.h"
#include "sort/apply/together.h"
#include "sort/apply/without_backup.h"
#include "sort/plan/progress.h"
#include "sort/plan/reasons.h"
#include "sort/plan/requirements.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

// File names on Unix are plain bytes and need not be valid UTF-8, but the sentences that quote
// them must be.
std::string shown_name(const fs::path& file) {
  return to_valid_utf8(file.filename().native());
}

// Whether the file is still the one that was planned. One that is gone is left to the move.
std::function<bool()> is_as_scanned(const fs::path& file, const std::optional<FileStamp>& stamp) {
  // A row without a stamp has nothing to compare with and gets an empty function.
  if (!stamp) return {};
  // Path and stamp are copied because the check runs much later, when the file's turn comes,
  // perhaps after a long backup. A file planned with 100 bytes that has 120 by then no longer
  // matches.
  return [file, stamp = *stamp] {
    const auto details = own_file_details(file);
    if (!details) return true;
    const FileMetadata now = file_info_from_outside(file, *details);
    return stamp == FileStamp{now.size, now.modified_at};
  };
}

// The first of the places on the way to the file's new folder, from the outside in.
std::optional<fs::path> first_on_the_way(const fs::path& folder, const LedgerMove& move,
                                         const std::function<bool(const fs::path&)>& is_wanted) {
  // For a move from "/s" to "/s/a/b/x.pdf" this asks about "/s/a" and then "/s/a/b". Neither the
  // sorted folder nor the file's own new place is asked about.
  fs::path place = folder;
  for (const fs::path& name : move.to.parent_path().lexically_relative(folder)) {
    place /= name;
    if (is_wanted(place)) return place;
  }
  return std::nullopt;
}

// For each move the one whose file still lies there, or where its new folder must be.
std::vector<std::optional<size_t>> moves_to_wait_for(const std::vector<LedgerMove>& moves) {
  // Moves that lead nowhere are left out, or they would wait for themselves. The keys are views
  // into the paths of `moves`, which must not change meanwhile.
  std::unordered_map<std::string_view, size_t> leaving;
  for (size_t i = 0; i < moves.size(); ++i)
    if (moves[i].from != moves[i].to) leaving.emplace(moves[i].from.native(), i);
  std::vector<std::optional<size_t>> others;
  for (const LedgerMove& move : moves) {
    // The target itself comes first, then the folders above it. If move 0 goes to "/s/taxes/a.pdf"
    // while move 1 takes "/s/taxes" elsewhere, the target isn't in the map but its folder is, so
    // move 0 waits for move 1.
    auto other = leaving.find(move.to.native());
    for (const std::string_view folder : folder_ancestors(move.to.native()))
      if (other == leaving.end()) other = leaving.find(folder);
    others.push_back(other == leaving.end() ? std::nullopt : std::optional(other->second));
  }
  return others;
}

// Files that did not move, by what a person can do about it.
struct Failures {
  uint32_t in_use = 0;  // Another program has them.
  uint32_t denied = 0;
  uint32_t others = 0;
  Sentence first_reason;        // Of the others.
  std::vector<Sentence> lines;  // "\"a.pdf\": Permission denied"

  // Equals lines.size(), for each failure raises one counter and adds one line.
  uint32_t count() const { return in_use + denied + others; }

  void add(const LedgerMove& move, const LedgerMoveResult& result) {
    // These two errors mean that something is using the file. They and denied access are counted
    // apart, and the rest goes to the other add, which also keeps the first reason.
    const bool is_busy =
        result.error == std::errc::device_or_resource_busy || result.error == std::errc::text_file_busy;
    const Sentence line(kFileNotMoved, {{"file", shown_name(move.from)}, {"cause", result.reason}});
    if (!is_busy && !is_access_denied(result.error)) return add(line);
    ++(is_busy ? in_use : denied);
    lines.push_back(line);
  }
  void add(const Sentence& line) {
    if (others++ == 0) first_reason = line;
    lines.push_back(line);
  }

  // Continues a text that has no period at its end. The first sentence therefore starts with ". "
  // and later ones with a space: with in_use 1 and denied 2, only the sentence about the file in
  // use brings the period. Without failures the text is empty.
  std::string sentences() const {
    std::string text;
    if (in_use > 0) {
      text += fmt::format(
          ". {} could not be moved because {} open in another program — close it and re-run to move {}.",
          counted(in_use, "file", "files"), plural(in_use, "it was", "they were"),
          plural(in_use, "it", "them"));
    }
    if (denied > 0) {
      text += fmt::format("{} {} could not be moved because Quorva has no permission to move {}.",
                          text.empty() ? "." : "", counted(denied, "file", "files"),
                          plural(denied, "it", "them"));
    }
    if (others > 0) {
      text += fmt::format("{} {} could not be moved: {}.", text.empty() ? "." : "",
                          counted(others, "file", "files"), first_reason.text);
    }
    return text;
  }
};

// One run for one request, so apply() is called once. It owns the request, because planning may
// rewrite the plan, but only refers to the database and the Run, which must outlive it.
class SortRun {
 public:
  // Members are initialized in the order of their declaration, so request_ is filled before
  // continues_ and session_ read it. The parameter has been moved from by then.
  SortRun(Database& db, SortRequest request, const Run& run)
      : db_(db),
        request_(std::move(request)),
        run_(run),
        continues_(request_.session_id),
        session_(request_.session_id.value_or(new_session_id(request_.is_unattended))) {}
  // A copy would drop the same backup a second time when it is destroyed.
  SortRun(const SortRun&) = delete;
  // A backup of what never moved is of no use.
  ~SortRun() {
    // This also runs when apply() throws. A continued entry is left alone, since its earlier steps
    // may have moved files already.
    if (!continues_ && result_.moved_files == 0) drop_new_backup(backup_);
  }

  SortApplyResult apply() {
    // Both checks come before the history is opened, so a refused plan leaves no entry.
    check_base_folder(request_.folder, kSortRefused);
    check_required_roots();
    log_info("Applying sort plan with {} entries", request_.plan.size());

    LedgerRun ledger = open_history();  // Before a backup that may take long.
    plan_moves();
    back_up();
    emit_moves_progress(run_, 0, moves_.size());
    // The ledger is closed before stopped_before_moving, which may put back files of the same
    // session.
    if (run_.stopped()) {
      log_info("apply_sort cancelled during pre-sort backup");
      ledger.close();
      return stopped_before_moving();
    }
    const bool is_stopped = !move_files(ledger);
    // Needs the ledger open, as removed folders are noted there, and is left out after a stop,
    // when files may have to return to these folders.
    if (!is_stopped && result_.moved_files > 0) remove_emptied(ledger);
    finish(ledger.close(result_.moved_files));  // One that stepped aside has moved twice.
    // Added only after close, which must hear just what this run moved. Merged files were brought
    // to their places by earlier steps, but the person counts them as moved.
    result_.moved_files += merged_files_;
    return is_stopped ? stopped_while_moving() : finished();
  }

 private:
  void check_required_roots() {
    const SortRequirements required = sort_requirements(request_.prompt.value_or(""));
    // A single row that fails refuses the whole plan. A row passes if it goes to the top while no
    // roots are asked for, if it stays in its folder, or if its target meets the roots.
    const bool is_right = std::ranges::all_of(request_.plan, [&](const SortingPlan& row) {
      const bool is_top = row.target_folder.empty() && required.roots.empty();
      return is_top || stays_in_folder(row, request_.folder) ||
             meets_required_roots(required, row.target_folder);
    });
    if (is_right) return;
    throw apply_error(ApplyInternalError{kOtherRootsThanAsked});
  }

  // With `continues` set, session_ is the id from the request, so the moves join an entry that
  // exists. Without a record nothing may move, hence the error.
  LedgerRun open_history() {
    try {
      return LedgerRun(db_, {.id = session_,
                             .folder = request_.folder,
                             .prompt = request_.prompt,
                             .continues = continues_,
                             .lasting_folders = request_.lasting_folders});
    } catch (const Error& error) {
      throw apply_error(ApplyInternalError{{kNotRecorded, {{"cause", error.sentence()}}}});
    }
  }

  void plan_moves() {
    // Earlier steps of this entry have moved files, so the plan's paths are brought up to date
    // first. It has to happen before rows are looked up and before wanted_by points into the plan.
    if (continues_) {
      moved_before_ = remap_plan_for_continuation(request_.plan, db_, session_);
      made_before_ = get_created_folders(db_, session_);
      if (const size_t changed = moved_before_.size()) {
        log_info("Remapped {} onto post-consolidation paths", counted(changed, "plan entry", "plan entries"));
      }
    }
    PlanMoves rows(request_.folder);
    std::map<PlannedMove::State, size_t> stay;
    std::vector<WantedMove> wanted;
    // wanted_by[i] is the row behind wanted[i]. The pointers lead into request_.plan, which must
    // stay unchanged until join_moves is through.
    std::vector<const SortingPlan*> wanted_by;
    wanted.reserve(request_.plan.size());
    wanted_by.reserve(request_.plan.size());
    for (const SortingPlan& row : request_.plan) {
      PlannedMove move = rows.plan_row_move_pair(row);
      if (move.state == PlannedMove::State::kMoves) {
        // The path of the sorted folder was repeated in front of the target.
        if (move.folder != plain_target_folder(row.target_folder)) ++stripped_targets_;
        wanted.push_back({move.from, move.to});
        wanted_by.push_back(&row);
      } else if (move.state == PlannedMove::State::kOutside) {
        // A target outside the folder counts as a failure. The states handled below it, such as a
        // file that is gone, are only skipped.
        failures_.add({kLeadsOutside, {{"folder", move.folder.native()}}});
      } else {
        skip(why_skipped(move.state), row.file);
        ++stay[move.state];
      }
    }
    join_moves(wanted, wanted_by);
    together_.keep(moves_);
    log_what_stays(stay);
  }

  // The names are those that `final_names` has told the person.
  void join_moves(const std::vector<WantedMove>& wanted, const std::vector<const SortingPlan*>& wanted_by) {
    std::vector<JointMove> planned = plan_jointly(wanted, {.takes_all = false});
    // A place is not free while a planned file still lies there: when "a" and "b" swap names, both
    // targets are in this set. The views point into `planned`, so it is read only before the last
    // loop moves the paths out.
    std::unordered_set<std::string_view> leaving;
    for (const JointMove& move : planned) leaving.insert(move.from.native());
    for (JointMove& move : planned) move.is_free &= !leaving.contains(move.to.native());  // Or not yet.
    moves_.reserve(planned.size());
    for (JointMove& move : planned) {
      // Such a file belongs to another one that can't move as planned. It stays and is told as a
      // failure.
      if (!move.stays_with.empty()) {
        failures_.add(
            {kStaysWith, {{"file", shown_name(move.from)}, {"other", shown_name(move.stays_with)}}});
        continue;
      }
      LedgerMove& next = moves_.emplace_back();
      // A companion has no row of its own, so there is no stamp to check. This must come before
      // `from` is moved out below.
      if (move.wanted) next.may_move = is_as_scanned(move.from, wanted_by[*move.wanted]->file_stamp);
      next.goes_along = !move.with.empty();
      next.is_free = move.is_free;
      next.from = std::move(move.from);
      next.to = std::move(move.to);
    }
  }

  static const Phrase& why_skipped(PlannedMove::State state) {
    if (state == PlannedMove::State::kGone) return kMeantFileGone;
    return state == PlannedMove::State::kUnknown ? kFileUnclear : kFileSetAside;
  }

  void skip(const Phrase& reason, const fs::path& file) {
    // Count and list grow together, so skipped_files equals the length of skipped.
    ++result_.skipped_files;
    result_.skipped.push_back({reason, {{"file", shown_name(file)}}});
  }

  // Takes the map as changeable because [] adds a 0 for states that didn't occur.
  void log_what_stays(std::map<PlannedMove::State, size_t>& stay) {
    const size_t unknown = stay[PlannedMove::State::kUnknown] + stay[PlannedMove::State::kGone];
    if (unknown > 0) {
      log_warn("apply_sort: {} row(s) of the plan mean no file, or more than one", unknown);
    }
    const size_t aside = stay[PlannedMove::State::kSetAside];
    const size_t into = stay[PlannedMove::State::kIntoReserved];
    if (aside + into == 0) return;
    log_warn("apply_sort: left {} set aside, and {} that the plan sent into a reserved folder where {}",
             counted(aside, "file", "files"), counted(into, "file", "files"),
             plural(into, "it was", "they were"));
  }

  void back_up() {
    const std::optional<uint64_t> limit = backup_size_limit(db_);
    result_.backup_limit_bytes = limit;
    if (request_.backup_mode == BackupMode::kSkip) {
      log_info("Sort backup skipped at the user's request after an earlier failure");
      result_.backup_skip_cause = BackupSkipCause::kByUser;
      return;
    }
    // Lists the files at their present places. It has to happen before clear_the_way, which
    // changes `from` for files that step aside.
    std::vector<fs::path> files;
    files.reserve(moves_.size());
    for (const LedgerMove& move : moves_) files.push_back(move.from);
    UnreadableFiles unreadable;
    // A failed backup ends the run before any move. One that is merely too large does not: the
    // sort goes on, and the result tells the cause.
    try {
      backup_ = backup_with_history(
          db_, session_, request_.folder, files,
          request_.backup_mode == BackupMode::kForce ? std::nullopt : limit, run_,
          [&](const BackupProgress& progress) { tell_backup_progress(progress); }, &unreadable);
    } catch (const Error& error) {
      log_warn("Sort backup failed, refusing to sort: {}", error.what());
      throw apply_error(ApplyBackupFailed{error.sentence()});
    }
    // What the backup couldn't read must not be moved without a copy. Holding it in together_
    // keeps the files that belong to it in place too.
    for (const Sentence& reason : leave_without_backup(moves_, unreadable)) failures_.add(reason);
    for (const auto& [file, error] : unreadable) together_.hold(file);
    switch (backup_.state) {
      case PresortBackup::State::kCreated:
        result_.backup_created = true;
        return log_info("Sort backup created at: {}", backup_.folder.native());
      case PresortBackup::State::kNothingBackedUp:
        result_.backup_skip_cause = BackupSkipCause::kNothingToBackUp;
        return log_info("Sort backup skipped (no files)");
      case PresortBackup::State::kSkippedTooLarge:
        result_.backup_skip_cause = BackupSkipCause::kTooLarge;
        // Told along with the limit, so that a page can show both sizes.
        result_.backup_total_bytes = backup_.total_bytes;
        log_warn("Sort backup skipped: {} over the {} limit", human_size(backup_.total_bytes),
                 human_size(limit.value_or(0)));
    }
  }

  void tell_backup_progress(const BackupProgress& backup) {
    SortProgress progress;
    progress.status = SortStatus::kBackingUp;
    progress.phase = "backup";
    progress.files_processed = backup.files_processed;
    progress.total_files = backup.total_files;
    progress.bytes_processed = backup.bytes_processed;
    progress.total_bytes = backup.total_bytes;
    emit_sort_progress(run_, std::move(progress), std::chrono::milliseconds{100});
  }

  // "taxes" goes to "Documents" before two papers go into "taxes", or another file gets its name. Where files
  // wait for each other in a circle, as two that swap their names, one steps aside first.
  void clear_the_way() {
    // others[i] is the move that has to run before move i. When none waits, the order of the plan
    // is kept.
    const std::vector<std::optional<size_t>> others = moves_to_wait_for(moves_);
    if (std::ranges::none_of(others, [](const auto& other) { return other.has_value(); })) return;
    std::vector<LedgerMove> ordered;
    // A move that is met but not ordered can only be in the present line, because every line is
    // ordered in full before the next begins. Meeting one again therefore means a circle.
    std::vector<bool> is_met(moves_.size()), is_ordered(moves_.size());
    for (size_t first = 0; first < moves_.size(); ++first) {
      std::vector<size_t> line;
      for (std::optional<size_t> next = first; next && !is_ordered[*next]; next = others[*next]) {
        if (is_met[*next]) {
          // Take a to b as move 0 and b to a as move 1. The line is 0, 1 and then meets 0 again,
          // so a steps aside. Read backwards, the line adds b to a and then aside to b, which
          // gives three moves for two files.
          ordered.push_back(step_aside(moves_[*next]));
          break;
        }
        is_met[*next] = true;
        line.push_back(*next);
      }
      // The last of the line waits for nothing that is still open, so the line is carried out from
      // its end.
      for (const size_t i : line | std::views::reverse) {
        ordered.push_back(std::move(moves_[i]));
        is_ordered[i] = true;
      }
    }
    moves_ = std::move(ordered);
  }

  // Answers the move that comes first. This one then goes on from there.
  LedgerMove step_aside(LedgerMove& move) {
    const std::string name = move.from.filename();
    const fs::path wanted = move.from.parent_path() / marked_name(name, "moving");
    const fs::path aside = claim_destination_name(move.from, wanted).value_or(wanted);
    // Remembered by the place aside, both to recognize the two halves later and to bring the file
    // home if it gets stuck there.
    ways_back_[aside] = {.from = aside, .to = move.from, .name = name};
    // From now on `from` ends in the marked name, so the file's own name is kept here for telling
    // whether it got a new one.
    move.name = name;
    // The stamp check goes with the first step, since it looks at the old path, where the file
    // won't be afterwards.
    return {.from = std::exchange(move.from, aside),
            .to = aside,
            .if_taken = LedgerMove::IfTaken::kFail,
            .may_move = std::exchange(move.may_move, {})};
  }

  // False when it was stopped before the last one.
  bool move_files(LedgerRun& ledger) {
    // Taken before clear_the_way adds steps, so progress counts files and not moves. For two files
    // that swap names it stays 2, though three moves run.
    const size_t count = moves_.size();
    clear_the_way();
    size_t tried = 0, told = 0;
    ledger.move_all(moves_, run_, [&](size_t i, const LedgerMoveResult& result) {
      // Cancelled moves are not counted as tried, which is how the end of this method recognizes a
      // stop. Failed ones are counted.
      if (result.error == std::errc::operation_canceled) return;
      ++tried;
      if (is_told_otherwise(moves_[i], result)) return;
      take_result(moves_[i], result);
      emit_moves_progress(run_, ++told, count);
    });
    if (tried < moves_.size()) return false;
    // Only after a complete run. After a stop, put_back_stopped_run takes care of the session
    // instead.
    for (const auto& [aside, back] : ways_back_) {
      if (file_facts(aside)) ledger.move(back);  // It could not go where it should.
    }
    return true;
  }

  // Of a file that steps aside the person hears once: when it goes on from there, or could not go there.
  bool is_told_otherwise(const LedgerMove& move, const LedgerMoveResult& result) {
    // For any move that doesn't lead aside. Ordinary ones have no name set and are told. The
    // second half of a pair has one, and is told only while its entry in ways_back_ exists: if the
    // first half failed, the person has heard already.
    if (!ways_back_.contains(move.to)) return !move.name.empty() && !ways_back_.contains(move.from);
    const bool has_moved = result.state == LedgerMoveResult::State::kMoved;
    // Keeps in mind that something on disk has changed, even while moved_files is still 0.
    if (has_moved) ++stepped_aside_;
    if (!has_moved) ways_back_.erase(move.to);
    return has_moved;
  }

  void take_result(const LedgerMove& move, const LedgerMoveResult& result) {
    if (result.state == LedgerMoveResult::State::kMoved) {
      ++result_.moved_files;
      // Compares with the name the person knows. "a.pdf" that went aside and lands as "b.pdf" adds
      // 1, and landing as "a.pdf" adds 0.
      result_.new_names +=
          result.place.filename() != (move.name.empty() ? move.from.filename().native() : move.name);
      const fs::path folder = result.place.parent_path();
      // A file that an earlier step brought into this folder did not lie there for the person, so
      // it doesn't count as merely renamed.
      if (folder == move.from.parent_path() && !moved_before_.contains(move.from)) ++result_.renamed_files;
      filled_folders_.insert(folder);
      // If "/s/a" is known and a file leaves "/s/a/b", this adds "/s/a/b" and ends at "/s/a". That
      // needs the ancestors from the inside out. remove_emptied reads the set.
      for (const std::string_view left : folder_ancestors(move.from.native())) {
        if (!left_folders_.emplace(left).second) break;  // With those above it.
      }
      return;
    }
    // From here on, the files that belong with this one may not move either.
    if (result.state == LedgerMoveResult::State::kFailed) together_.hold(move.from);
    if (result.state == LedgerMoveResult::State::kNotAllowed) {
      const Fact file("file", shown_name(move.from));
      // A move can be forbidden for two reasons. If a file it belongs with is held back, that one
      // is named, else the file itself has changed since the scan.
      const auto other = together_.held_by(move.from);
      return failures_.add(other ? Sentence(kStaysWith, {file, {"other", shown_name(*other)}})
                                 : Sentence(kFileChanged, {file}));
    }
    // The error could also come from the target's side, so the old place is looked at again before
    // the file is called gone.
    const bool is_gone = result.error == std::errc::no_such_file_or_directory && !file_facts(move.from);
    if (result.state == LedgerMoveResult::State::kAlreadyThere || is_gone) {
      if (is_gone) return skip(kMeantFileGone, move.from);
      if (!moved_before_.contains(move.from)) return skip(kFileInPlace, move.from);
      // An earlier step has already put it where the plan wants it, so it counts as moved and not
      // as skipped.
      ++merged_files_;
      return;
    }
    // Whoever may not move the first file may most likely move none, and hears what to do about it.
    if (is_access_denied(result.error) && result_.moved_files + failures_.count() + stepped_aside_ == 0) {
      throw apply_error(apply_error_from_move(move, result));
    }
    log_warn("Could not move a file: {} — skipping it", result.reason.text);
    // If "/s/taxes" is a file, nothing can move to "/s/taxes/x.pdf". Naming that file helps more
    // than the system's error.
    const auto obstacle = first_on_the_way(request_.folder, move, [](const fs::path& place) {
      const auto facts = file_facts(place);
      return facts && facts->kind == FileKind::kFile;
    });
    if (obstacle) {
      return failures_.add(
          {kFileInTheWay, {{"file", shown_name(move.from)}, {"other", shown_name(*obstacle)}}});
    }
    failures_.add(move, result);
  }

  void remove_emptied(LedgerRun& ledger) {
    const fs::path root = resolve_links(request_.folder);
    std::vector<fs::path> made, folders;
    // Of the folders that earlier steps made, only those go that something has left and that
    // nobody watches.
    for (const std::string& folder : made_before_) {
      if (left_folders_.contains(folder) && !watched_reason(request_.watchers, folder))
        made.push_back(folder);
    }
    // The person's own around them may go only then.
    remove_empty_parent_dirs(std::move(made),
                             [&](const std::string& identity) { ledger.note_gone(identity); });
    for (const std::string& emptied : request_.emptied_folders) {
      // An empty entry would mean the sorted folder itself.
      if (emptied.empty()) continue;
      const fs::path folder = request_.folder / emptied;
      // Links are resolved so that an entry leading to the sorted folder, or out of it, fails the
      // test for being inside.
      const fs::path real = resolve_links(folder);
      const bool is_inside = real != root && is_within(real.native(), root.native());
      if (is_inside && !watched_reason(request_.watchers, real)) folders.push_back(folder);
    }
    if (!folders.empty()) result_.folders_removed = ledger.remove_left_folders(folders);
  }

  void finish(const LedgerRun::Summary& summary) {
    if (summary.has_entry) result_.session_id = session_;
    // With "Docs" and "Docs/Taxes" new and files only in the latter, the count is 2 while
    // new_folders lists just "Docs/Taxes", relative to the sorted folder.
    result_.folders_created = summary.created_folders.size();
    for (const fs::path& folder : summary.created_folders) {
      // Those that only hold other new ones aren't told.
      if (filled_folders_.contains(folder)) {
        result_.new_folders.push_back(folder.lexically_relative(request_.folder));
      }
    }
  }

  SortApplyResult finished() {
    analytics_track(run_, "sort_target_prefix_stripped",
                    json::Value::Object{{"entries_stripped", stripped_targets_},
                                        {"total_entries", request_.plan.size()}});
    result_.failed_files = failures_.count();
    result_.not_moved = failures_.lines;
    const std::string counts = fmt::format(
        "Sort complete: {} moved, {} skipped, {} created", counted(result_.moved_files, "file", "files"),
        result_.skipped_files, counted(result_.folders_created, "new folder", "new folders"));
    // Joins the phrase with its facts to the full English text, which goes on with the failures by
    // kind.
    result_.status_message = meaning(ending(), counts + failures_.sentences());
    log_info("{}, {} failed", counts, result_.failed_files);  // The sentences name files.
    return result_;
  }

  // "count" means moved files in the first sentence but failures in the second, where the moved
  // ones have a fact of their own. The first failure stands for the others as the cause.
  Sentence ending() const {
    const Fact skipped("skipped", result_.skipped_files), folders("folders", result_.folders_created);
    if (failures_.lines.empty()) return {kSortComplete, {{"count", result_.moved_files}, skipped, folders}};
    return {kSortWithFailures,
            {{"count", failures_.count()},
             {"cause", failures_.lines.front()},
             {"moved", result_.moved_files},
             skipped,
             folders}};
  }

  SortApplyResult stopped_before_moving() {
    if (!continues_) {
      return stopped(kStoppedPutBackEarlier, 0, false);
    }
    // Set here because finish() does not run on this way out.
    result_.session_id = session_;
    const PutBack back = put_back_stopped_run(db_, session_, "apply_sort");
    if (back.is_whole) {
      return stopped(kStoppedPutBackEarlier, 0, false);
    }
    // The counts are unsigned, so min keeps the difference from wrapping: 5 moved and 3 restored
    // leave 2, while 2 moved and 3 restored leave 0.
    return stopped(kStoppedEarlierNotWhole, back.moved - std::min(back.moved, back.restored), true);
  }

  SortApplyResult stopped_while_moving() {
    const size_t moved = result_.moved_files;
    analytics_track(run_, "sort_cancelled",
                    json::Value::Object{{"files_moved_before_stop", moved},
                                        {"is_continuation", continues_},
                                        {"reason", run_.stop_reason().value_or("unknown")},
                                        {"stage", "apply"},
                                        {"total_files", request_.plan.size()}});
    // A file that stepped aside isn't counted as moved but lies under another name, so then there
    // is something to put back.
    if (!continues_ && moved + stepped_aside_ == 0) {
      log_info("apply_sort: cancelled before any file moved; folder untouched");
      return stopped(kStoppedEarly, 0, false);
    }
    const PutBack back = put_back_stopped_run(db_, session_, "apply_sort");
    if (back.is_whole) {
      log_info("apply_sort: stopped and fully rolled back ({} files restored)", back.restored);
      return stopped(kStoppedPutBack, 0, false);
    }
    log_warn(
        "apply_sort: stopped, restore INCOMPLETE ({} restored); session {} + backup retained for recovery",
        back.restored, session_);
    return stopped({kStoppedNotWhole, {{"restored", back.restored}, {"moved", back.moved}}},
                   moved - std::min(moved, back.restored), true);
  }

  // Works on a copy, because the destructor still reads from result_ how many files had moved. New
  // folders and skipped files are no longer told after a stop.
  SortApplyResult stopped(Sentence message, size_t still_moved, bool is_incomplete) {
    SortApplyResult result = result_;
    result.cancelled = true;
    result.new_folders.clear();
    result.folders_created = 0;
    result.folders_removed = 0;
    result.skipped_files = 0;
    result.skipped.clear();
    result.moved_files = static_cast<uint32_t>(still_moved);
    result.restore_incomplete = is_incomplete;
    result.status_message = std::move(message);
    return result;
  }

  Database& db_;
  SortRequest request_;
  const Run& run_;
  const bool continues_;
  const std::string session_;

  // In the order of the plan at first, and in the order of carrying out after clear_the_way.
  std::vector<LedgerMove> moves_;
  Together together_;
  std::map<fs::path, LedgerMove> ways_back_;  // Of files that step aside, by their places then.
  // Counts only those that did get to their place aside.
  uint32_t stepped_aside_ = 0;
  PresortBackup backup_;
  // finish() compares these with the folders that the ledger says were created.
  std::unordered_set<std::string> filled_folders_;
  std::unordered_set<std::string> left_folders_;  // Out of which something has moved.
  std::vector<std::string> made_before_;          // Folders, by earlier steps of this entry, such as a merge.
  size_t stripped_targets_ = 0;
  Failures failures_;
  std::unordered_set<std::string> moved_before_;  // Places that earlier steps of this entry gave files.
  uint32_t merged_files_ = 0;                     // Of these, what lies where the plan wants it.
  SortApplyResult result_;                        // So far. A stop keeps how many files had moved.
};

}  // namespace

SortApplyResult run_apply_sort(Database& db, SortRequest request, const Run& run) {
  // Lasts until the return is done. The SortRun is a temporary and is destroyed before it, so a
  // useless backup is dropped while the operation still counts as running.
  const auto moving = begin_file_operation(db, FileOperationKind::kSort);
  return SortRun(db, std::move(request), run).apply();
}

BackupPreflight preflight_sort_backup(Database& db, const std::vector<SortingPlan>& plan,
                                      const fs::path& folder) {
  BackupPreflight preflight;
  preflight.limit_bytes = backup_size_limit(db);
  PlanMoves rows(folder);
  for (const SortingPlan& row : plan) {
    const PlannedMove move = rows.plan_row_move_pair(row);
    // Only rows that would move count, and of them only files whose size can be told.
    const auto size = move.state == PlannedMove::State::kMoves ? size_in_backup(move.from) : std::nullopt;
    if (!size) continue;
    preflight.total_bytes += *size;
    ++preflight.file_count;
  }
  // Asked first, since a total of 0 would otherwise pass as within the limit. A total equal to the
  // limit is still backed up: with a limit of 100 bytes, 100 passes and 101 is too large.
  if (preflight.file_count == 0) {
    preflight.skip_cause = BackupSkipCause::kNothingToBackUp;
  } else if (!preflight.limit_bytes || preflight.total_bytes <= *preflight.limit_bytes) {
    preflight.will_back_up = true;
  } else {
    preflight.skip_cause = BackupSkipCause::kTooLarge;
    preflight.free_bytes = backup_free_space();
    // No verdict means that nothing speaks against a backup above the limit, so can_override is
    // its exact opposite.
    preflight.override_blocked = backup_preflight_verdict(preflight.total_bytes, preflight.free_bytes);
    preflight.can_override = !preflight.override_blocked;
  }
  return preflight;
}

}  // namespace quorva
