/*
 * Carries stops, progress reports and usage through work that spans threads. Handles of one work
 * share a State, which points to a Stop for the reason and the wake-ups, and to a Reporter that
 * parent and children have in common. A stop flows down from parent to child through a callback,
 * while usage is added upwards. When the last handle goes or the task list ends the run, State
 * sends the reports still held back, lets go of what it holds, then forgets the name.
 */
#include "base/task.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <map>
#include <mutex>
#include <stop_token>
#include <utility>
#include <vector>

#include "base/clock.h"
#include "base/log.h"
#include "base/timer.h"

namespace quorva {
namespace {

// Whether the work shall stop, and why. Timers and parents hold only this part of a run, never the run
// itself: so the work ends exactly when its own last handle goes.
class Stop {
 public:
  // The reason is stored before the flag is raised, so whoever sees the stop also finds a reason.
  // Wake-ups run inside request_stop on this thread, so `lock_` must be free by then: a child's
  // wake-up calls reason() on this same object.
  void request(std::string reason, bool last_reason_counts = false) {
    {
      std::lock_guard hold(lock_);
      if (!reason_ || last_reason_counts) reason_ = std::move(reason);
    }
    source_.request_stop();
  }

  std::optional<std::string> reason() const {
    if (!source_.stop_requested()) return std::nullopt;
    std::lock_guard hold(lock_);
    return reason_;
  }

  bool requested() const { return source_.stop_requested(); }
  std::stop_token token() const { return source_.get_token(); }

 private:
  std::stop_source source_;
  mutable std::mutex lock_;
  std::optional<std::string> reason_;
};

// The way of reports to the sink, shared by a run and all its children.
class Reporter : public std::enable_shared_from_this<Reporter> {
 public:
  explicit Reporter(Run::Sink sink) : sink_(std::move(sink)) {}

  using Write = std::function<std::string()>;

  // With an interval of 1000 ms and a report sent at 0, one at 300 is held back, one at 600 takes
  // its place, and that one goes out at 1000. Each event name has its own interval, shared by
  // parent and children.
  void report(const void* from, std::string_view event, Write write, Run::Milliseconds at_most_every) {
    std::lock_guard hold(lock_);
    if (!sink_) return;
    Line& line = lines_.try_emplace(std::string(event)).first->second;
    const auto next = line.last_sent + at_most_every;
    const auto now = steady_now();
    if (at_most_every.count() <= 0 || now >= next) {
      line.held_back = nullptr;
      send(event, line, write);
      return;
    }
    line.held_back = std::move(write);
    line.from = from;
    if (line.timer) return;
    line.timer = call_later(next - now, [reporter = weak_from_this(), event = std::string(event)] {
      if (auto self = reporter.lock()) self->interval_over(event);
    });
  }

  // Sends what this work still had held back.
  void flush(const void* from) {
    std::lock_guard hold(lock_);
    for (auto& [event, line] : lines_) {
      if (line.held_back && line.from == from) send_held_back(event, line);
    }
  }

  void close() {
    // Declared before the lock so that the sink is destroyed after the lock is released. With
    // `sink_` empty, later reports are dropped.
    Run::Sink closed;
    std::lock_guard hold(lock_);
    for (auto& [event, line] : lines_) {
      if (line.held_back) send_held_back(event, line);
    }
    closed.swap(sink_);
  }

 private:
  struct Line {
    SteadyTime last_sent = SteadyTime::min();
    Write held_back;
    // Only compared, never followed: it tells whose report is held back, so that a child's end
    // sends its own and not a sibling's.
    const void* from = nullptr;
    std::shared_ptr<void> timer;
  };

  void interval_over(const std::string& event) {
    std::lock_guard hold(lock_);
    Line& line = lines_[event];
    if (line.held_back) send_held_back(event, line);
  }

  void send_held_back(std::string_view event, Line& line) {
    // Taken out before sending, as the sink may report the same event in turn and hold back a new
    // one.
    const Write write = std::exchange(line.held_back, nullptr);
    send(event, line, write);
  }

  void send(std::string_view event, Line& line, const Write& write) {
    if (!sink_) return;
    line.timer = nullptr;
    line.last_sent = steady_now();
    try {
      sink_(event, write());
    } catch (const std::exception& fault) {  // Work never fails because nobody can watch it.
      log_warn("The report {} was lost: {}", event, fault.what());
    }
  }

  // Held while the sink runs, so that no older report overtakes a newer one. A sink may stop the run, and
  // what wakes up then may report in turn: hence recursive.
  std::recursive_mutex lock_;
  Run::Sink sink_;
  std::map<std::string, Line, std::less<>> lines_;  // Lines are never removed: `send` relies on it.
};

// Keeps the change to nanoseconds from overflowing: a year is about 3.2e16 of them, and a signed
// 64-bit number holds about 9.2e18.
constexpr Run::Milliseconds kLongestWait = std::chrono::hours(24 * 365);

}  // namespace

struct Run::State {
  std::string task_id;
  // Keeps the parent's State alive while a child exists, so a parent whose own handles are gone
  // does not end before its children.
  std::shared_ptr<State> parent;
  std::shared_ptr<Stop> stop = std::make_shared<Stop>();
  std::shared_ptr<Reporter> reporter;
  Tracker tracker;
  std::shared_ptr<void> parent_stop;
  std::shared_ptr<void> time_limit;
  std::function<void()> forget_name;
  std::atomic<uint64_t> usage{0};

  std::mutex lock;  // For the two below.
  std::vector<std::shared_ptr<void>> held;
  bool ended = false;

  ~State() { end(); }

  // Does its steps once, whether the task list or the destructor comes first. Sending and letting
  // go happen outside `lock`, because what is let go may come back to this run.
  void end() {
    std::vector<std::shared_ptr<void>> release;
    {
      std::lock_guard hold(lock);
      if (std::exchange(ended, true)) return;
      // Let go below from the back, since a vector's own destruction promises no such order.
      release.swap(held);
    }
    if (parent) {
      reporter->flush(this);
    } else {
      reporter->close();
    }
    while (!release.empty()) release.pop_back();
    if (forget_name) forget_name();
  }
};

Run::Run(std::shared_ptr<State> state, bool quiet) : state_(std::move(state)), quiet_(quiet) {}

Run::Run() : Run(Tracker()) {}

Run::Run(Tracker tracker) : state_(std::make_shared<State>()) {
  state_->tracker = std::move(tracker);
  state_->reporter = std::make_shared<Reporter>(nullptr);
}

bool Run::stopped() const {
  return state_->stop->requested();
}

std::optional<std::string> Run::stop_reason() const {
  return state_->stop->reason();
}

void Run::stop(std::string reason) const {
  state_->stop->request(std::move(reason));
}

bool Run::wait_for(Milliseconds time) const {
  struct Wait {  // Shared with the timer, which may still be calling when this function has returned.
    std::mutex lock;
    std::condition_variable_any wake;
    bool over = false;
  };
  const auto wait = std::make_shared<Wait>();
  const auto alarm = call_later(std::min(time, kLongestWait), [wait] {
    std::lock_guard hold(wait->lock);
    wait->over = true;
    wait->wake.notify_all();
  });
  std::unique_lock hold(wait->lock);
  // Wakes for the alarm or the stop, whichever is first. `over` is set under the same lock, so an
  // alarm that rings before this wait begins is not missed.
  wait->wake.wait(hold, state_->stop->token(), [&] { return wait->over; });
  return !stopped();
}

std::shared_ptr<void> Run::on_stop(std::function<void()> wake) const {
  return std::make_shared<std::stop_callback<std::function<void()>>>(state_->stop->token(), std::move(wake));
}

Run Run::child(std::optional<Milliseconds> time_limit) const {
  auto state = std::make_shared<State>();
  state->task_id = state_->task_id;
  state->parent = state_;
  state->reporter = state_->reporter;
  state->tracker = state_->tracker;
  // A child that has already stopped, say by its time limit, keeps its own reason, as request()
  // does not replace the first one here.
  state->parent_stop = on_stop([above = std::weak_ptr(state_->stop), stop = state->stop] {
    const auto parent = above.lock();
    stop->request(parent ? parent->reason().value_or("") : "");
  });
  if (time_limit) {
    state->time_limit = call_later(std::min(*time_limit, kLongestWait),
                                   [stop = state->stop] { stop->request(std::string(kTimeLimit)); });
  }
  return Run(std::move(state), quiet_);
}

Run Run::quiet() const {
  return Run(state_, true);
}

void Run::report(std::string_view event, std::function<std::string()> write,
                 Milliseconds at_most_every) const {
  if (!quiet_) state_->reporter->report(state_.get(), event, std::move(write), at_most_every);
}

void Run::add_usage(uint64_t quarter_tokens) const {
  // Adds to this work and to each one above it: 40 used in a grandchild count as 40 in the child
  // and in the root too.
  for (State* state = state_.get(); state; state = state->parent.get()) state->usage += quarter_tokens;
}

uint64_t Run::usage() const {
  return state_->usage;
}

void Run::hold(std::shared_ptr<void> held) const {
  std::lock_guard hold(state_->lock);
  // Once the work has ended, the thing is not kept, and this reference to it goes on return.
  if (!state_->ended) state_->held.push_back(std::move(held));
}

const Run::Tracker& Run::tracker() const {
  return state_->tracker;
}

const std::string& Run::task_id() const {
  return state_->task_id;
}

struct TaskList::Names {
  std::mutex lock;
  std::multimap<std::string, std::shared_ptr<Stop>, std::less<>> running;
  std::map<std::string, std::string, std::less<>>
      stopped;  // Name and reason, until a task of that name ends.

  // Several runs may have the same name, so only the entry with this very Stop is removed.
  void forget(const std::string& task_id, const std::shared_ptr<Stop>& stop) {
    std::lock_guard hold(lock);
    stopped.erase(task_id);
    const auto [begin, end] = running.equal_range(task_id);
    const auto own = std::find_if(begin, end, [&](const auto& entry) { return entry.second == stop; });
    if (own != end) running.erase(own);
  }
};

TaskList::TaskList(Run::Tracker tracker) : names_(std::make_shared<Names>()), tracker_(std::move(tracker)) {}
TaskList::~TaskList() = default;

Run TaskList::start(std::string task_id, Run::Sink sink) {
  auto state = std::make_shared<Run::State>();
  state->reporter = std::make_shared<Reporter>(std::move(sink));
  state->tracker = tracker_;
  state->task_id = std::move(task_id);
  if (state->task_id.empty()) return Run(std::move(state));

  std::lock_guard hold(names_->lock);
  names_->running.emplace(state->task_id, state->stop);
  // Shares the names instead of pointing to the list, so a run may end after its TaskList is gone.
  state->forget_name = [names = names_, task_id = state->task_id, stop = state->stop] {
    names->forget(task_id, stop);
  };
  if (const auto early = names_->stopped.find(state->task_id); early != names_->stopped.end()) {
    state->stop->request(early->second);
  }
  return Run(std::move(state));
}

void TaskList::end(const Run& run) {
  run.state_->end();
}

void TaskList::stop(std::string_view task_id, std::string reason) {
  if (task_id.empty()) return;
  log_info("cancel_sort_task: flagged {} for cancellation (reason={})", task_id, reason);
  // Shared pointers keep each Stop usable even if its run ends before the loop below reaches it.
  std::vector<std::shared_ptr<Stop>> running;
  {
    std::lock_guard hold(names_->lock);
    names_->stopped[std::string(task_id)] = reason;
    const auto [begin, end] = names_->running.equal_range(task_id);
    for (auto entry = begin; entry != end; ++entry) running.push_back(entry->second);
  }
  for (const auto& stop : running) stop->request(reason, true);  // Wakes others, so not under the lock.
}

}  // namespace quorva
