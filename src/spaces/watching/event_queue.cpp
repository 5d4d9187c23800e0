/*
 * Each Space has a lane with its own debouncer, and one mutex guards all lanes and both takers.
 * `add` feeds a lane; `take` picks the open lane whose event is due first, or naps with the lock
 * released until that time comes or an earlier event stops the nap. What was taken stays in its
 * taker's `handled` until the same work asks again, so the other methods can still see it, bring
 * it back or wait for its end. A paused lane keeps what waits in it and is passed over; a closed
 * one is gone, and its number tells late answers apart from those for a successor.
 */
#include "spaces/watching/event_queue.h"

#include <algorithm>
#include <utility>

#include "base/log.h"
#include "base/paths.h"
#include "files/move/placed_paths.h"

namespace quorva::spaces {
namespace {
using namespace std::chrono_literals;

constexpr uint64_t kMostWaiting = 100'000;
constexpr auto kLongestWaitForEnd = 2s;
// With nothing due, a nap has to end some time; the loops then look again and go back to sleep.
constexpr auto kLongestNap = 24h;

Debouncer::Now now() {
  return {steady_now(), wall_now()};
}

}  // namespace

void EventQueue::open(const std::string& space_id) {
  const std::lock_guard lock(mutex_);
  const auto [lane, is_new] = lanes_.try_emplace(space_id);
  if (is_new) lane->second.number = ++lanes_so_far_;
  // A paused lane, or one from `bring_back`, keeps its number and what waits in it and gets a new
  // run. A lane that is open already keeps its run, or the event being handled for it would be
  // stopped.
  if (is_new || lane->second.run.stopped()) lane->second.run = life_.child();
  // While the lane was paused, `first_due` passed over it, so a taker may have settled for a nap
  // that is too long.
  if (lane->second.waiting.size() > 0) wake_takers(lane->second);
}

void EventQueue::tell_watch_began(const std::string& space_id) {
  const std::lock_guard lock(mutex_);
  const auto lane = lanes_.find(space_id);
  if (lane == lanes_.end()) return;
  lane->second.waiting.put_back({.kind = WatchEvent::Kind::kWatchBegun, .path = ""}, now());
  wake_takers(lane->second);
}

void EventQueue::pause(const std::string& space_id) {
  std::unique_lock lock(mutex_);
  const auto lane = lanes_.find(space_id);
  const std::optional<Run> run = lane == lanes_.end() ? std::nullopt : std::optional(lane->second.run);
  lock.unlock();
  // No taker needs waking: one that naps for an event of this lane wakes at its time, finds the
  // lane stopped and chooses again.
  if (run) run->stop("not watched");
}

void EventQueue::close(const std::string& space_id) {
  std::unique_lock lock(mutex_);
  // The node takes all that waits along with it. An event taken from it earlier now carries a
  // number that `lane_of` no longer finds, so putting it back does nothing.
  const auto lane = lanes_.extract(space_id);
  lock.unlock();
  if (lane) lane.mapped().run.stop("not watched");
}

void EventQueue::wait_until_done_with(const std::string& space_id) {
  std::unique_lock lock(mutex_);
  // `take` clears `handled` and then notifies, so an event ends only when its thread comes back
  // for the next one. After two seconds this returns all the same, without telling the caller
  // which it was.
  handled_.wait_for(lock, kLongestWaitForEnd, [&] {
    return std::ranges::none_of(
        takers_, [&](const Taker& taker) { return taker.handled && taker.handled->space_id == space_id; });
  });
}

void EventQueue::add(const std::string& space_id, const TreeEvent& event) {
  // Whatever comes there next may be the same once more.
  if (event.kind == TreeEvent::Kind::kRemoved) forget_placed_path(event.path);
  // A move frees the old path, so that is the one to forget. This comes before the look at the
  // lane, so it also happens for paused Spaces and for events that are dropped.
  if (event.kind == TreeEvent::Kind::kMoved) forget_placed_path(event.from);
  const std::lock_guard lock(mutex_);
  const auto lane = lanes_.find(space_id);
  if (lane == lanes_.end() || lane->second.run.stopped()) return;
  Debouncer& waiting = lane->second.waiting;
  // Whoever is at work on a file under its old path may find it gone. It comes again.
  for (const Taker& taker : takers_) {
    const bool is_at_work =
        taker.handled && taker.handled->space_id == space_id && is_remembered(taker.handled->event);
    // It is put back under its old path before the debouncer hears of the move below. So it is
    // among the waiting files whose paths follow the folder.
    if (is_at_work && event.kind == TreeEvent::Kind::kFolderMoved &&
        is_within(taker.handled->event.path, event.from))
      waiting.put_back(taker.handled->event, now());
  }
  // What waits already must go on hearing of its file, or it would be taken while it is written.
  const bool is_about_waiting =
      waiting.holds(event.path) || waiting.holds(event.from) || event.kind == TreeEvent::Kind::kFolderMoved;
  // The order matters, as `has_room` counts a drop whenever it says no. Events about waiting paths
  // and folder moves never ask it, so the queue can grow a little past its limit.
  if (!is_about_waiting && !has_room(space_id)) return;
  waiting.add(event, now());
  wake_takers(lane->second);
}

void EventQueue::count_overflow() {
  const std::lock_guard lock(mutex_);
  // Only the total grows. The count of the burst belongs to `has_room`, which logs its end.
  ++dropped_;
}

bool EventQueue::holds(const std::string& space_id, const std::string& path) const {
  const std::lock_guard lock(mutex_);
  const auto lane = lanes_.find(space_id);
  // A file in the reader's hands whose kind is not kUnread has its rules still ahead of it. For a
  // kUnread one they are done, so it does not count.
  const auto& read = takers_[static_cast<size_t>(Work::kReading)].handled;
  const bool is_read_first = read && read->space_id == space_id && read->event.path == path &&
                             read->event.kind != WatchEvent::Kind::kUnread;
  return is_read_first || (lane != lanes_.end() && lane->second.waiting.holds(path));
}

bool EventQueue::has_unread(const std::string& space_id) const {
  const std::lock_guard lock(mutex_);
  const auto lane = lanes_.find(space_id);
  const auto& read = takers_[static_cast<size_t>(Work::kReading)].handled;
  return (read && read->space_id == space_id) || (lane != lanes_.end() && !lane->second.run.stopped() &&
                                                  lane->second.waiting.next_due(Work::kReading));
}

void EventQueue::put_off(const SpaceEvent& taken) {
  const std::lock_guard lock(mutex_);
  if (Lane* lane = lane_of(taken)) lane->waiting.put_off(taken.event.path, now());
}

void EventQueue::put_back(const SpaceEvent& taken) {
  const std::lock_guard lock(mutex_);
  Lane* lane = lane_of(taken);
  if (!lane) return;
  lane->waiting.put_back(taken.event, now());
  // The event may now be for the other thread, which could be napping for hours. In a paused lane
  // nothing can be taken, so there is nobody to wake.
  if (!lane->run.stopped()) wake_takers(*lane);
}

WaitingFiles EventQueue::waiting_files() const {
  const std::lock_guard lock(mutex_);
  WaitingFiles files;
  for (const auto& [id, lane] : lanes_) {
    std::vector<std::string> arrivals = lane.waiting.arrivals();
    for (const Taker& taker : takers_) {
      // The number is compared, too: a Space may have been closed and opened again under the same
      // id, and a file from its former lane must not be listed for the new one.
      const bool is_at_work =
          taker.handled && taker.handled->space_id == id && taker.handled->lane == lane.number;
      if (is_at_work && is_remembered(taker.handled->event)) arrivals.push_back(taker.handled->event.path);
    }
    if (!arrivals.empty()) files.emplace(id, std::move(arrivals));
  }
  return files;
}

void EventQueue::bring_back(const WaitingFiles& files) {
  const std::lock_guard lock(mutex_);
  for (const auto& [id, paths] : files) {
    Lane& lane = lanes_[id];
    // `open` numbers only lanes that it creates itself, so this one needs its number here. The
    // stopped run keeps the files from being taken until then.
    lane.number = ++lanes_so_far_;
    lane.run.stop("not watched yet");
    for (const std::string& path : paths) lane.waiting.put_off(path, now());
  }
}

bool EventQueue::has_work() const {
  const std::lock_guard lock(mutex_);
  return is_at_work() || count_waiting() > 0;
}

bool EventQueue::wait_for_work(const Run& run) {
  std::unique_lock lock(mutex_);
  while (!run.stopped() && !is_at_work() && count_waiting() == 0) {
    // The lull is set before the lock is released. An event that arrives between the unlock and
    // the wait finds it and stops it, so the wake-up is not lost.
    const Run lull = lull_.emplace(run.child());
    lock.unlock();
    lull.wait_for(kLongestNap);
    lock.lock();
    lull_.reset();
  }
  return !run.stopped();
}

std::optional<SpaceEvent> EventQueue::take(const Run& run, Work work) {
  std::unique_lock lock(mutex_);
  Taker& taker = takers_[static_cast<size_t>(work)];
  taker.handled.reset();
  handled_.notify_all();
  while (!run.stopped()) {
    const auto lane = first_due(work);
    taker.nap_end = lane == lanes_.end() ? steady_now() + kLongestNap : *lane->second.waiting.next_due(work);
    // Rounded up, so that nothing is taken early: 300 microseconds left become a nap of 1 ms,
    // where cutting off would give 0 and take the event at once.
    const auto left = std::chrono::ceil<Run::Milliseconds>(taker.nap_end - steady_now());
    if (lane != lanes_.end() && left <= 0ms) {
      auto& [id, space] = *lane;
      // Leaving the debouncer and entering `handled` happen under one lock. At no moment would
      // `waiting_files` or `has_work` find the event in neither place.
      return taker.handled = SpaceEvent{id, space.waiting.take(work), space.run, space.number};
    }
    const Run nap = taker.nap.emplace(run.child());
    lock.unlock();
    nap.wait_for(left);
    lock.lock();
    taker.nap.reset();
  }
  return std::nullopt;
}

uint64_t EventQueue::depth() const {
  const std::lock_guard lock(mutex_);
  return count_waiting();
}

uint64_t EventQueue::dropped() const {
  const std::lock_guard lock(mutex_);
  return dropped_;
}

// Nothing once the event's Space was deleted or got another folder.
EventQueue::Lane* EventQueue::lane_of(const SpaceEvent& taken) {
  const auto lane = lanes_.find(taken.space_id);
  return lane != lanes_.end() && lane->second.number == taken.lane ? &lane->second : nullptr;
}

EventQueue::Lanes::iterator EventQueue::first_due(Work work) {
  auto first = lanes_.end();
  for (auto lane = lanes_.begin(); lane != lanes_.end(); ++lane) {
    if (lane->second.run.stopped()) continue;
    const auto due = lane->second.waiting.next_due(work);
    // With equal times the lane that comes first in the map stays chosen.
    if (due && (first == lanes_.end() || due < first->second.waiting.next_due(work))) first = lane;
  }
  return first;
}

void EventQueue::wake_takers(const Lane& lane) {
  for (const Work work : {Work::kRules, Work::kReading}) {
    const Taker& taker = takers_[static_cast<size_t>(work)];
    // A taker is woken only for something earlier than its own end: one that naps until second 10
    // sleeps on when an event due at second 14 arrives. With nothing due, both sides are equal and
    // it sleeps on as well.
    if (taker.nap && lane.waiting.next_due(work).value_or(taker.nap_end) < taker.nap_end)
      taker.nap->stop("event");
  }
  if (lull_) lull_->stop("event");
}

bool EventQueue::is_at_work() const {
  return std::ranges::any_of(takers_, &std::optional<SpaceEvent>::has_value, &Taker::handled);
}

uint64_t EventQueue::count_waiting() const {
  uint64_t count = 0;
  for (const auto& [id, lane] : lanes_) {
    if (!lane.run.stopped()) count += lane.waiting.size();
  }
  return count;
}

// Counts the event as dropped when there is none.
bool EventQueue::has_room(const std::string& space_id) {
  if (count_waiting() < kMostWaiting) {
    // A burst is logged twice, however long it is: after three drops, the first has given one
    // warning, and the next event with room gives another that names three. The burst is shared by
    // all Spaces.
    if (const uint64_t lost = std::exchange(dropped_in_burst_, 0)) {
      log_warn("Watcher: queue accepting events again; {} were dropped during the burst (space {})", lost,
               space_id);
    }
    return true;
  }
  ++dropped_;
  if (++dropped_in_burst_ == 1) {
    log_warn(
        "Watcher: queue full; dropping events for space {} until it drains. Files arriving now will not be "
        "indexed or sorted until they change again",
        space_id);
  }
  return false;
}

}  // namespace quorva::spaces
