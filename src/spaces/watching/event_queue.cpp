#include "spaces/watching/event_queue.h"

#include <utility>

#include "base/log.h"
#include "base/paths.h"
#include "files/move/placed_paths.h"

namespace quorva::spaces {
namespace {
using namespace std::chrono_literals;

constexpr uint64_t kMostWaiting = 100'000;
constexpr auto kLongestWaitForEnd = 2s;
constexpr auto kLongestNap = 24h;

Debouncer::Now now() {
  return {steady_now(), wall_now()};
}

}  // namespace

void EventQueue::open(const std::string& space_id) {
  const std::lock_guard lock(mutex_);
  const auto [lane, is_new] = lanes_.try_emplace(space_id);
  if (is_new) lane->second.number = ++lanes_so_far_;
  if (is_new || lane->second.run.stopped()) lane->second.run = life_.child();
  if (lane->second.waiting.size() + lane->second.unread.size() == 0) return;
  if (nap_) nap_->stop("opened");
  if (lull_) lull_->stop("opened");
}

void EventQueue::pause(const std::string& space_id) {
  std::unique_lock lock(mutex_);
  const auto lane = lanes_.find(space_id);
  const std::optional<Run> run = lane == lanes_.end() ? std::nullopt : std::optional(lane->second.run);
  lock.unlock();
  if (run) run->stop("not watched");
}

void EventQueue::close(const std::string& space_id) {
  std::unique_lock lock(mutex_);
  const auto lane = lanes_.extract(space_id);
  lock.unlock();
  if (lane) lane.mapped().run.stop("not watched");
}

void EventQueue::wait_until_done_with(const std::string& space_id) {
  std::unique_lock lock(mutex_);
  handled_.wait_for(lock, kLongestWaitForEnd,
                    [&] { return !being_handled_ || being_handled_->space_id != space_id; });
}

void EventQueue::add(const std::string& space_id, const TreeEvent& event) {
  // Whatever comes there next may be the same once more.
  if (event.kind == TreeEvent::Kind::kRemoved) forget_placed_path(event.path);
  if (event.kind == TreeEvent::Kind::kMoved) forget_placed_path(event.from);
  const std::lock_guard lock(mutex_);
  const auto lane = lanes_.find(space_id);
  if (lane == lanes_.end() || lane->second.run.stopped()) return;
  Debouncer& waiting = lane->second.waiting;
  // Whoever is at work on a file under its old path may find it gone. It comes again.
  const bool is_at_work = being_handled_ && being_handled_->space_id == space_id && being_handled_->arrival;
  if (is_at_work && event.kind == TreeEvent::Kind::kFolderMoved &&
      is_within(*being_handled_->arrival, event.from))
    waiting.put_off(*being_handled_->arrival, now());
  // What waits already must go on hearing of its file, or it would be taken while it is written.
  const bool is_about_waiting =
      waiting.holds(event.path) || waiting.holds(event.from) || event.kind == TreeEvent::Kind::kFolderMoved;
  if (!is_about_waiting && !has_room(space_id)) return;
  waiting.add(event, now());
  if (nap_ && waiting.next_due().value_or(nap_end_) < nap_end_) nap_->stop("event");
  if (lull_) lull_->stop("event");
}

void EventQueue::count_overflow() {
  const std::lock_guard lock(mutex_);
  ++dropped_;
}

void EventQueue::put_off(const SpaceEvent& taken) {
  const std::lock_guard lock(mutex_);
  if (Lane* lane = lane_of(taken)) lane->waiting.put_off(taken.event.path, now());
}

bool EventQueue::holds(const std::string& space_id, const std::string& path) const {
  const std::lock_guard lock(mutex_);
  const auto lane = lanes_.find(space_id);
  return lane != lanes_.end() && lane->second.waiting.holds(path);
}

void EventQueue::put_back(const SpaceEvent& taken) {
  const std::lock_guard lock(mutex_);
  Lane* lane = lane_of(taken);
  if (!lane) return;
  if (taken.event.kind == WatchEvent::Kind::kUnread) return lane->unread.push_front(taken.event.path);
  lane->waiting.put_back(taken.event, now());
}

void EventQueue::read_later(const SpaceEvent& taken, const std::string& path) {
  const std::lock_guard lock(mutex_);
  if (Lane* lane = lane_of(taken)) lane->unread.push_back(path);
}

WaitingFiles EventQueue::waiting_files() const {
  const std::lock_guard lock(mutex_);
  WaitingFiles files;
  for (const auto& [id, lane] : lanes_) {
    std::vector<std::string> arrivals = lane.waiting.arrivals();
    arrivals.insert(arrivals.end(), lane.unread.begin(), lane.unread.end());
    const bool is_at_work =
        being_handled_ && being_handled_->space_id == id && being_handled_->lane == lane.number;
    if (is_at_work && being_handled_->arrival) arrivals.push_back(*being_handled_->arrival);
    if (!arrivals.empty()) files.emplace(id, std::move(arrivals));
  }
  return files;
}

void EventQueue::bring_back(const WaitingFiles& files) {
  const std::lock_guard lock(mutex_);
  for (const auto& [id, paths] : files) {
    Lane& lane = lanes_[id];
    lane.number = ++lanes_so_far_;
    lane.run.stop("not watched yet");
    for (const std::string& path : paths) lane.waiting.put_off(path, now());
  }
}

bool EventQueue::has_work() const {
  const std::lock_guard lock(mutex_);
  return being_handled_ || count_waiting() > 0;
}

bool EventQueue::wait_for_work(const Run& run) {
  std::unique_lock lock(mutex_);
  while (!run.stopped() && !being_handled_ && count_waiting() == 0) {
    const Run lull = lull_.emplace(run.child());
    lock.unlock();
    lull.wait_for(kLongestNap);
    lock.lock();
    lull_.reset();
  }
  return !run.stopped();
}

WaitingFiles EventQueue::take_new_names() {
  const std::lock_guard lock(mutex_);
  WaitingFiles files;
  for (auto& [id, lane] : lanes_) {
    if (lane.run.stopped()) continue;
    if (auto names = lane.waiting.take_new_names(); !names.empty()) files.emplace(id, std::move(names));
  }
  return files;
}

std::optional<SpaceEvent> EventQueue::take(const Run& run) {
  std::unique_lock lock(mutex_);
  being_handled_.reset();
  handled_.notify_all();
  while (!run.stopped()) {
    const auto lane = first_due();
    nap_end_ = lane == lanes_.end() ? steady_now() + kLongestNap : *lane->second.waiting.next_due();
    const auto left = std::chrono::ceil<Run::Milliseconds>(nap_end_ - steady_now());
    if (lane != lanes_.end() && left <= 0ms) {
      auto& [id, space] = *lane;
      SpaceEvent taken{id, space.waiting.take(), space.run, space.number};
      being_handled_ = {id, space.number, std::nullopt};
      if (is_arrival(taken.event)) being_handled_->arrival = taken.event.path;
      return taken;
    }
    for (auto& [id, space] : lanes_) {
      if (space.run.stopped() || space.unread.empty()) continue;
      const std::string path = std::move(space.unread.front());
      space.unread.pop_front();
      being_handled_ = {id, space.number, path};
      return SpaceEvent{id, {WatchEvent::Kind::kUnread, path}, space.run, space.number};
    }
    const Run nap = nap_.emplace(run.child());
    lock.unlock();
    nap.wait_for(left);
    lock.lock();
    nap_.reset();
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

EventQueue::Lanes::iterator EventQueue::first_due() {
  auto first = lanes_.end();
  for (auto lane = lanes_.begin(); lane != lanes_.end(); ++lane) {
    if (lane->second.run.stopped()) continue;
    const auto due = lane->second.waiting.next_due();
    if (due && (first == lanes_.end() || due < first->second.waiting.next_due())) first = lane;
  }
  return first;
}

uint64_t EventQueue::count_waiting() const {
  uint64_t count = 0;
  for (const auto& [id, lane] : lanes_) {
    if (!lane.run.stopped()) count += lane.waiting.size() + lane.unread.size();
  }
  return count;
}

// Counts the event as dropped when there is none.
bool EventQueue::has_room(const std::string& space_id) {
  if (count_waiting() < kMostWaiting) {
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
