/*
 * Moves checked items in order and counts what became of them. The free functions build the list,
 * in which an ItemOutcome stands for an item already decided. ItemsRun gathers moves in together_
 * and gives them to the ledger as a batch; an item whose place is held by one still to move goes
 * to waiting_ and is tried again, and when that frees nothing, a ring of waiting items is turned.
 * Final outcomes pass through record. A stop is kept in is_stopped_, after which finish has the
 * moves put back.
 */
#include "sort/apply/chosen_items.h"

#include <fmt/format.h>

#include <algorithm>
#include <ranges>
#include <utility>

#include "base/bytes.h"
#include "base/log.h"
#include "base/text.h"
#include "files/move/move.h"
#include "files/paths/file_names.h"
#include "files/paths/file_paths.h"
#include "files/paths/skip_rules.h"
#include "os/system_error.h"
#include "sort/apply/stay_reasons.h"
#include "sort/apply/stopped_run.h"
#include "sort/plan/progress.h"
#include "sort/plan/reasons.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

using Kind = ItemOutcome::Kind;

// "Move: By year", or "Move items"
std::string label_of(const ItemWords& words, const std::optional<std::string>& prompt) {
  const std::string_view wish = trim(prompt ? std::string_view(*prompt) : "");
  return wish.empty() ? fmt::format("{} {}", words.label, words.items)
                      : fmt::format("{}: {}", words.label, wish);
}

// Good for one run, as its counts and sets are not reset. It keeps references to the arguments
// except the entry, and pointers into the list of items, so these must outlive carry_out
// unchanged.
class ItemsRun {
 public:
  ItemsRun(Database& db, const ItemWords& words, const LedgerRun::Entry& entry, const TryFirst& try_first,
           const Run& run)
      : db_(db), words_(words), entry_(entry), try_first_(try_first), run_(run) {}

  ChosenItemsResult carry_out(const std::vector<CheckedItem>& items) {
    count_ = items.size();
    if (count_ > 0) emit_moves_progress(run_, 0, count_);
    // All sources are known before the first move, so that an item can wait for one that comes
    // later in the list.
    for (const CheckedItem& item : items) {
      if (const auto* chosen = std::get_if<ChosenItem>(&item)) still_to_move_.insert(chosen->from);
    }
    go_through(items);
    // With a to b and b to c, the first batch finds b taken and a waits; once b has gone to c, the
    // next pass moves a.
    while (!waiting_.empty() && !is_stopped_) {
      // The pass works on its own list, because items that still can't move are put into waiting_
      // again meanwhile.
      const std::vector<Waiting> waiting = std::exchange(waiting_, {});
      for (const auto& [item, outcome] : waiting) try_item(*item);
      move_together();
      // Another plain pass is worth it only if the last one settled something. As the list shrinks
      // each time, this ends.
      if (waiting_.size() < waiting.size()) continue;
      while (!waiting_.empty() && !has_stopped() && turn_round()) {
      }
      // A turned round may have freed a place for others, so they get another pass before their
      // outcomes become final.
      if (waiting_.size() < waiting.size() || is_stopped_) continue;
      for (const auto& [item, outcome] : std::exchange(waiting_, {})) record(outcome, item->is_asked_for);
    }
    return finish();
  }

 private:
  struct Waiting {
    const ChosenItem* item;
    ItemOutcome outcome;  // If the place doesn't become free.
  };

  // Gathered moves go out before an outcome that was decided earlier is recorded, which keeps the
  // errors in the order of the items.
  void go_through(const std::vector<CheckedItem>& items) {
    for (const CheckedItem& item : items) {
      if (const auto* chosen = std::get_if<ChosenItem>(&item)) {
        try_item(*chosen);
      } else {
        move_together();
        if (!has_stopped()) record(std::get<ItemOutcome>(item));
      }
    }
    move_together();
  }

  // No answer from try_first_ means an ordinary move, which joins the batch. An answer is final
  // unless the item can wait. Note that try_first_ is asked while earlier items may still lie
  // unmoved in together_.
  void try_item(const ChosenItem& item) {
    if (has_stopped()) return;
    open_history();
    std::optional<ItemOutcome> outcome = try_first_(item, *ledger_);
    if (!outcome) return together_.push_back(&item);
    if (waits(item, *outcome)) return;
    move_together();
    settle(item, *outcome);
  }

  // They wait for each other, as two that swap their names do. One steps aside, and all of that round move:
  // or none, when one of them can't. No stop in between, or one would keep a name that nobody wants.
  bool turn_round() {
    // Follows each item to the one that sits on its place, until nobody waiting holds it or the
    // walk meets itself.
    const auto holder_of_place = [&](const ChosenItem* item) {
      const auto holder =
          std::ranges::find(waiting_, item->to, [](const Waiting& other) { return other.item->from; });
      return holder == waiting_.end() ? nullptr : holder->item;
    };
    std::vector<const ChosenItem*> round;
    for (const ChosenItem* next = waiting_.front().item; next; next = holder_of_place(next)) {
      const auto met = std::ranges::find(round, next);
      if (met == round.end()) {
        round.push_back(next);
        continue;
      }
      // The walk may have entered the ring from outside. With a to b, b to c and c to b it
      // collects a, b, c and meets b again; a is dropped, and b and c turn.
      round.erase(round.begin(), met);
      return has_turned(round);
    }
    return false;
  }

  bool may_follow(const ChosenItem& item) const { return item.with.empty() || moved_.contains(item.with); }

  bool has_turned(const std::vector<const ChosenItem*>& round) {
    // Members of a round enter moved_ only after the whole turn, so a companion can't turn
    // together with its own file.
    if (!std::ranges::all_of(round, [&](const ChosenItem* item) { return may_follow(*item); })) return false;
    std::vector<LedgerMove> made;
    const auto move = [&](const fs::path& from, const fs::path& to, const fs::path& name) {
      const LedgerMove wanted{
          .from = from, .to = to, .if_taken = LedgerMove::IfTaken::kFail, .name = name.filename()};
      if (ledger_->move(wanted).state != LedgerMoveResult::State::kMoved) return false;
      made.push_back(wanted);
      return true;
    };
    const fs::path& first = round.front()->from;
    const fs::path aside = first.parent_path() / marked_name(first.filename().native(), "moving");
    // Each step fills the place just left. With a to b, b to c and c to a: a steps aside, c goes
    // to a, b goes to c, and a goes from aside to b.
    const bool is_done =
        move(first, aside, first) &&
        std::ranges::all_of(round | std::views::drop(1) | std::views::reverse,
                            [&](const ChosenItem* item) { return move(item->from, item->to, item->from); }) &&
        move(aside, round.front()->to, first);
    if (!is_done) {
      // Goes back last step first, so that each old place has been vacated again. The loop needs a
      // copy, because move adds its own steps to made.
      for (const LedgerMove& back : std::vector(made) | std::views::reverse)
        move(back.to, back.from, back.name);
      return false;
    }
    // They leave waiting_ before they are settled, or the next pass would try them again.
    std::erase_if(waiting_,
                  [&](const Waiting& item) { return std::ranges::find(round, item.item) != round.end(); });
    for (const ChosenItem* item : round) settle(*item, {.kind = Kind::kDone});
    return true;
  }

  // Once true it stays true, also when move_together found the stop.
  bool has_stopped() { return is_stopped_ = is_stopped_ || run_.stopped(); }

  // Called before an item is tried, so when History can't be opened, this run has moved nothing
  // yet.
  void open_history() {
    if (ledger_) return;
    try {
      ledger_.emplace(db_, entry_);
    } catch (const Error& error) {
      throw apply_error(ApplyInternalError{{words_.not_recorded, {{"cause", error.sentence()}}}});
    }
  }

  // History stores the rows of many moves at once, which is much faster.
  void move_together() {
    const std::vector<const ChosenItem*> items = std::exchange(together_, {});
    std::vector<LedgerMove> moves;
    for (const ChosenItem* item : items) {
      moves.push_back({.from = item->from, .to = item->to, .if_taken = LedgerMove::IfTaken::kFail});
      if (item->with.empty()) continue;
      // Asked through a callback and not decided here, because the file may be in this same batch,
      // and moved_ learns of it only when its result comes in.
      moves.back().may_move = [this, item] { return may_follow(*item); };
      moves.back().goes_along = true;
    }
    if (moves.empty()) return;
    size_t tried = 0;
    ledger_->move_all(moves, run_, [&](size_t i, const LedgerMoveResult& result) {
      if (result.error == std::errc::operation_canceled) return;
      ++tried;
      const ItemOutcome outcome = outcome_of(*items[i], moves[i], result);
      if (!waits(*items[i], outcome)) settle(*items[i], outcome);
    });
    // Canceled moves are not counted or settled. If 3 of 5 moves were tried, the 2 left over show
    // that the run was stopped.
    if (tried < moves.size()) is_stopped_ = true;
  }

  // Waiting makes sense only while the holder of the place has yet to be settled. After that, or
  // when something outside this run holds it, the outcome is final.
  bool waits(const ChosenItem& item, const ItemOutcome& outcome) {
    if (!still_to_move_.contains(outcome.taken_by)) return false;
    waiting_.push_back({&item, outcome});
    return true;
  }

  // A failed or skipped item also leaves still_to_move_, since its place will not become free and
  // nobody should wait for it any longer.
  void settle(const ChosenItem& item, const ItemOutcome& outcome) {
    still_to_move_.erase(item.from);
    if (outcome.kind == Kind::kDone) moved_.insert(item.from);
    record(outcome, item.is_asked_for);
  }

  void record(const ItemOutcome& outcome, bool is_asked_for = true) {
    // Whoever may not move the first item may most likely move none, and hears what to do about it.
    if (outcome.denied && result_.done + result_.failed == 0) throw apply_error(*outcome.denied);
    if (outcome.kind == Kind::kDone) ++result_.done;
    // A companion that nobody asked for is not counted when it stays.
    if (outcome.kind == Kind::kSkipped && is_asked_for) ++result_.skipped;
    if (outcome.kind == Kind::kFailed) ++result_.failed;
    if (!outcome.text.empty()) result_.errors.push_back(outcome.text);
    emit_moves_progress(run_, result_.done + result_.skipped + result_.failed, count_);
  }

  // The entry is closed before put_back works on it. Without an entry, session_id stays empty.
  ChosenItemsResult finish() {
    result_.cancelled = is_stopped_;
    const auto summary = ledger_ ? ledger_->close(result_.done) : LedgerRun::Summary();
    if (!summary.has_entry) {
      log_info("{}: nothing {} ({} skipped, {} failed{})", words_.command, words_.done, result_.skipped,
               result_.failed, is_stopped_ ? ", stopped" : "");
      return result_;
    }
    result_.session_id = summary.session_id;
    if (is_stopped_) {
      put_back();
    } else {
      log_info("{}: {} {}, {} skipped, {} failed (session {}, {} ms)", words_.command, result_.done,
               words_.done, result_.skipped, result_.failed, summary.session_id, summary.duration_ms);
    }
    return result_;
  }

  void put_back() {
    const PutBack back = put_back_stopped_run(db_, entry_.id, words_.command);
    log_info("{}: stopped; {} put back, {} kept", words_.command, back.restored, back.kept);
    // If 5 items moved and 4 could be put back, done becomes 1. The counts of skipped and failed
    // stay as they were.
    result_.done = static_cast<uint32_t>(back.kept);
    if (back.kept == 0) return;
    result_.errors.push_back({words_.if_kept, {{"count", back.kept}}});
  }

  Database& db_;
  const ItemWords& words_;
  const LedgerRun::Entry entry_;
  const TryFirst& try_first_;
  const Run& run_;

  std::optional<LedgerRun> ledger_;  // From the first item on that may move.
  std::vector<const ChosenItem*> together_;
  std::vector<Waiting> waiting_;
  // Both hold source paths: still_to_move_ until the item is settled, moved_ once it has
  // succeeded.
  std::unordered_set<std::string> still_to_move_, moved_;
  bool is_stopped_ = false;  // Before everything was done.
  size_t count_ = 0;         // Of all items.
  ChosenItemsResult result_;
};

}  // namespace

// The `denied` part is filled only for refused access; record throws it if no item was done or
// failed before.
ItemOutcome failed_item(const IfFailed& if_failed, std::error_code error, const fs::path& place,
                        std::string operation) {
  ItemOutcome failed{.kind = Kind::kFailed, .text = if_failed.because(sentence_of(error))};
  if (is_access_denied(error)) failed.denied = apply_error_from_io(error, place, std::move(operation));
  return failed;
}

ItemOutcome outcome_of(const ChosenItem& item, const LedgerMove& move, const LedgerMoveResult& result) {
  using State = LedgerMoveResult::State;
  if (result.state == State::kMoved) return {.kind = Kind::kDone};
  // Counts as skipped, with nothing to tell and nobody to wait for.
  if (result.state == State::kAlreadyThere) return {};
  if (result.state == State::kNotAllowed) return {.taken_by = item.with};  // Until that one has moved.
  // The text is told only if the item doesn't get to wait for the holder named here.
  if (result.error == std::errc::file_exists) return {.text = item.if_taken, .taken_by = item.to};
  ItemOutcome failed{.kind = Kind::kFailed, .text = item.if_failed.because(result.reason)};
  if (is_access_denied(result.error)) failed.denied = apply_error_from_move(move, result);
  return failed;
}

Sentence IfFailed::because(const Sentence& cause) const {
  Sentence::Facts all = facts;
  all.emplace_back("cause", cause);
  return {phrase, std::move(all)};
}

Sentence not_done(const ItemWords& words, const std::string& name, const Sentence& cause) {
  return {words.not_done, {{"name", name}, {"cause", cause}}};
}

std::string display_name(const std::string& path) {
  // A path such as "/a/b/" has no file name after its last slash, so the whole path is shown.
  const std::string name = fs::path(path).filename();
  return name.empty() ? path : name;
}

std::variant<FoundItem, ItemOutcome> find_chosen_item(const ItemWords& words, const BaseFolder& base,
                                                      const std::string& path, const IfFailed& if_failed) {
  const auto stays = [&](const Sentence& reason) {
    return ItemOutcome{.text = not_done(words, display_name(path), reason)};
  };
  const auto facts = file_facts(path);
  if (!facts) {
    const std::error_code error = last_error();
    const bool is_gone = error == std::errc::no_such_file_or_directory || error == std::errc::not_a_directory;
    if (is_gone) return stays(kItemGone);
    return failed_item(if_failed, error, path, "stat");
  }
  // Must come before the path is resolved, which would follow the link and judge its target
  // instead.
  if (facts->kind == FileKind::kLink) return stays(words.if_link);
  if (facts->kind != FileKind::kFile && words.if_no_file) return stays(*words.if_no_file);

  std::error_code error;
  const fs::path real = fs::canonical(path, error);
  if (error) return failed_item(if_failed, error, path, "stat");
  // Compares real paths, so a linked folder on the way can't lead out of the base folder. An empty
  // way is the base folder itself, which is refused too.
  const auto way = relative_path_under(real, base.real);
  if (!way || way->empty()) {
    log_warn("{}: refusing an item outside the folder", words.command);
    return ItemOutcome{.text = not_done(words, path, {kItemOutside, {{"folder", base.path.native()}}})};
  }
  if (is_app_library_folder(real.parent_path())) {
    return stays(kItemInPackage);
  }
  // A name that changes when made valid UTF-8 could not be written as text and still name the same
  // item.
  if (to_valid_utf8(way->filename().native()) != way->filename()) {
    return stays(kItemNameUnreadable);
  }
  return FoundItem{*way, facts->kind};
}

// Replaces a repeated item where it stands, so that the list keeps its length and the positions of
// the others.
std::vector<CheckedItem> without_repeated(const ItemWords& words, std::vector<CheckedItem> items) {
  std::unordered_set<std::string> accepted;
  for (CheckedItem& item : items) {
    const auto* chosen = std::get_if<ChosenItem>(&item);
    if (!chosen || accepted.insert(chosen->from).second) continue;
    item = ItemOutcome{.text = {words.if_repeated, {{"name", chosen->from.filename().native()}}}};
  }
  return items;
}

std::vector<std::vector<CheckedItem>> with_companions(
    const ItemWords& words, std::vector<CheckedItem> items,
    const std::function<WantedMove::Number(size_t item)>& may_get_number) {
  std::vector<std::vector<CheckedItem>> answer(items.size());
  std::vector<WantedMove> moves;
  // Leads from an index in moves back to one in items. If the second of three items is already
  // decided, places is 0, 2.
  std::vector<size_t> places;
  for (size_t i = 0; i < items.size(); ++i) {
    if (const auto* chosen = std::get_if<ChosenItem>(&items[i])) {
      moves.push_back({chosen->from, chosen->to, may_get_number(i)});
      places.push_back(i);
    } else {
      answer[i].push_back(std::move(items[i]));
    }
  }
  // Relies on plan_jointly listing a file before its companions, and on `wanted` being set for
  // each move without `with`.
  size_t file = 0;  // To which the companions behind it belong.
  for (JointMove& move : plan_jointly(moves)) {
    if (move.with.empty()) file = places[*move.wanted];
    const std::string name = move.from.filename();
    if (!move.stays_with.empty()) {
      const Sentence reason(kBelongsTo, {{"file", move.stays_with.filename().native()}});
      answer[file].push_back(ItemOutcome{.text = not_done(words, name, reason)});
      continue;
    }
    // A companion that was not requested borrows the sentences of its file.
    const auto& asked = std::get<ChosenItem>(items[move.wanted ? places[*move.wanted] : file]);
    if (!move.is_free && !move.may_become_free && !same_file_path(move.from, move.to)) {
      // A requested companion still gets an outcome, though without text; one that was not
      // requested is dropped silently.
      if (move.wanted)
        answer[file].push_back(ItemOutcome{.text = move.with.empty() ? asked.if_taken : Sentence()});
      continue;
    }
    ChosenItem& next = std::get<ChosenItem>(answer[file].emplace_back(asked));
    next.from = std::move(move.from);
    next.to = std::move(move.to);
    next.with = std::move(move.with);
    next.is_asked_for = move.wanted.has_value();
  }
  return answer;
}

ChosenItemsResult carry_out_items(Database& db, const ItemWords& words, const fs::path& folder,
                                  const std::optional<std::string>& prompt,
                                  const std::vector<CheckedItem>& items, const TryFirst& try_first,
                                  const Run& run) {
  // Each call gets an id of its own, by which put_back later finds the moves of this run.
  const LedgerRun::Entry entry{.id = random_uuid(), .folder = folder, .prompt = label_of(words, prompt)};
  return ItemsRun(db, words, entry, try_first, run).carry_out(items);
}

}  // namespace quorva
