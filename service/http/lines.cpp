/*
 * Shares a fixed number of running places among named lines by the time each line has used. `add`
 * queues the work and asks for a start; when that start comes, `work_off` picks the line under the
 * lock, runs its first work without the lock, and then books the time it took. Work that isn't
 * done goes back to the front of its line, so a line keeps its order.
 */
#include "service/http/lines.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "base/clock.h"

namespace quorva::service {
namespace {

constexpr std::chrono::microseconds kLeastTime{1};  // So that turns count, too.

}  // namespace

Lines::Lines(size_t most_at_once, size_t most_of_one_line, Start start)
    : most_at_once_(most_at_once), most_of_one_line_(most_of_one_line), start_(std::move(start)) {}

void Lines::add(const std::string& name, Work work) {
  const std::lock_guard hold(mutex_);
  Line& line = lines_.try_emplace(name, Line{.used = now_, .running = 0, .waiting = {}}).first->second;
  line.waiting.push_back(std::move(work));
  if (watch_) watch_(name, false);
  start_another();
}

void Lines::start_another() {
  if (running_ == most_at_once_ || next_line() == lines_.end()) return;
  // The place is taken now, not when the work begins, so that several calls of `add` in a row
  // cannot ask for too many starts.
  ++running_;
  start_([this] { work_off(); });
}

Lines::Place Lines::next_line() {
  Place next = lines_.end();
  for (Place each = lines_.begin(); each != lines_.end(); ++each) {
    const Line& line = each->second;
    if (line.waiting.empty() || line.running == most_of_one_line_) continue;
    if (next == lines_.end() ||
        std::tie(line.running, line.used) < std::tie(next->second.running, next->second.used)) {
      next = each;
    }
  }
  return next;
}

// The line is chosen only now: somebody may have come since this was started.
void Lines::work_off() {
  std::unique_lock hold(mutex_);
  const Place place = next_line();
  // Two works added to one line may cause two starts. If a line may run only one, the second start
  // finds nothing and gives its place back.
  if (place == lines_.end()) return void(--running_);
  Line& line = place->second;
  if (watch_) watch_(place->first, true);
  now_ = std::max(now_, line.used);
  ++line.running;
  Work work = std::move(line.waiting.front());
  line.waiting.pop_front();
  // Forgetting such a line loses nothing, as a new one begins at `now_`. One that used 80 ms while
  // `now_` is 50 stays, or it would come back with 30 ms forgiven. The chosen line is running, so
  // `line` and `place` stay valid.
  std::erase_if(lines_, [&](const auto& each) { return each.second.is_idle() && each.second.used <= now_; });
  hold.unlock();

  const SteadyTime begin = steady_now();
  const bool is_done = work();
  const auto used = std::max<std::chrono::nanoseconds>(steady_now() - begin, kLeastTime);
  if (is_done) work = nullptr;  // What it held goes before the next begins.

  hold.lock();
  line.used += used;
  --line.running;
  if (!is_done) {
    line.waiting.push_front(std::move(work));
    if (watch_) watch_(place->first, false);
  }
  --running_;
  start_another();
  if (running_ > 0) return;
  lines_.clear();  // Nobody waits.
  now_ = {};
}

}  // namespace quorva::service
