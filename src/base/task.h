// Run is what long work carries with it: it tells the work to stop, takes its progress and its usage events,
// counts what it uses, and lets go of what it holds when the work ends. It is passed on by hand, also to
// worker threads; every wait and every long loop asks it.
//
//   for (const std::filesystem::path& file : files) {
//     if (run.stopped()) return kept;
//     ...
//     report(run, kSortProgress, progress);   // bridge/events.h
//   }
//
// A Run is a handle: copies stand for the same work, and the work ends with the last of them.
#pragma once

#include <chrono>
#include <cstdint>
#include <exception>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace quorva {

// Thrown by work that has nothing to answer when its run is stopped. It is no Error, so that nobody who mends
// failures, by asking again or in another way, takes a stop for one.
class Stopped : public std::exception {
 public:
  const char* what() const noexcept override { return "Stopped"; }
};

class Run {
 public:
  using Milliseconds = std::chrono::milliseconds;
  // Takes an event's name and its payload as JSON text. Never called by two threads at once.
  using Sink = std::function<void(std::string_view event, std::string payload)>;
  // Takes a usage event's name and its facts as JSON text, from any thread. See analytics/track.h.
  using Tracker = std::function<void(std::string_view name, std::string facts)>;

  Run();  // Runs on its own: nobody stops it but its holder, and nobody hears its reports.
  // The same, but its usage events count. Work that must outlive `run` gets a Run(run.tracker()).
  explicit Run(Tracker tracker);

  bool stopped() const;
  std::optional<std::string> stop_reason() const;
  void stop(std::string reason) const;  // The first reason stays.

  // Waits that long, or until the run is stopped. True when the whole time has passed.
  bool wait_for(Milliseconds time) const;

  // Calls `wake` once, from the stopping thread, when the run is stopped; at once when
  // it already is. Forgotten when the returned handle goes, which waits for a call that
  // is under way: let neither the handle nor this run go under a lock that `wake` takes.
  // For waits on things that are no Run: sockets, children, queues.
  [[nodiscard]] std::shared_ptr<void> on_stop(std::function<void()> wake) const;

  // Work inside this work: stopped with it, but able to stop alone and to have a time limit of its own
  // (the reason is then kTimeLimit). Progress and usage go to the parent.
  Run child(std::optional<Milliseconds> time_limit = std::nullopt) const;
  Run quiet() const;  // The same run; what is reported through this handle is dropped.

  // Sends a report. `write` makes the payload, only when it is sent. With `at_most_every`, reports of one
  // event that come faster are dropped, but the last one always arrives: when the interval is over or when
  // the work ends, whichever is first. So `write` owns what it needs.
  void report(std::string_view event, std::function<std::string()> write,
              Milliseconds at_most_every = Milliseconds{0}) const;

  // What models did for this work, in quarters of a token: where nobody counts tokens, a letter is one.
  void add_usage(uint64_t quarter_tokens) const;
  uint64_t usage() const;

  // Kept until the work ends, whatever way it ends; the last one held is let go first.
  void hold(std::shared_ptr<void> held) const;

  const Tracker& tracker() const;      // Shared with children and quiet handles. May be empty.
  const std::string& task_id() const;  // Empty when nobody named this work.

  static constexpr std::string_view kTimeLimit = "time limit";

 private:
  friend class TaskList;
  struct State;
  explicit Run(std::shared_ptr<State> state, bool quiet = false);

  std::shared_ptr<State> state_;
  bool quiet_ = false;
};

// The running work that has a name, so that a page can stop it by that name.
class TaskList {
 public:
  explicit TaskList(Run::Tracker tracker = nullptr);  // For all runs that it starts.
  ~TaskList();

  // A stop that came before the start counts. The name is forgotten when the returned run has ended.
  // An empty name names no task.
  Run start(std::string task_id, Run::Sink sink);
  // The work is over, even if a handle is still somewhere: the last
  // reports are sent, what was held is let go.
  void end(const Run& run);
  void stop(std::string_view task_id, std::string reason);  // The last reason counts.

 private:
  struct Names;
  std::shared_ptr<Names> names_;
  const Run::Tracker tracker_;
};

}  // namespace quorva
