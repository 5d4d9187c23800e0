// Whose turn it is. Work waits in lines, one for each who asks, and next comes the line that has used the
// least time of late (start-time fair queueing). So nobody keeps others waiting by asking for much. Any
// thread may add.
#pragma once

#include <chrono>
#include <cstddef>
#include <deque>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <utility>

namespace quorva::service {

class Lines {
 public:
  // Does the work, or a step of it; then it answers false, and goes on when it is its line's turn again. It
  // must not throw.
  using Work = std::function<bool()>;
  // Has the function run soon, by the thread or threads that do the work.
  using Start = std::function<void(std::function<void()>)>;

  Lines(size_t most_at_once, size_t most_of_one_line, Start start);

  void add(const std::string& line, Work work);

  // For tests: told whose work comes, and whose turn begins. It runs with the lock held.
  using Watch = std::function<void(const std::string& line, bool is_its_turn)>;
  void watch(Watch watch) { watch_ = std::move(watch); }

 private:
  struct Line {
    std::chrono::nanoseconds used{};  // Since nobody waited, or what `now_` was when it came.
    size_t running = 0;
    std::deque<Work> waiting;
    bool is_idle() const { return running == 0 && waiting.empty(); }
  };
  using Place = std::map<std::string, Line>::iterator;

  void work_off();
  void start_another();  // These two with the lock held.
  Place next_line();

  const size_t most_at_once_;
  const size_t most_of_one_line_;
  const Start start_;
  std::mutex mutex_;
  std::map<std::string, Line> lines_;  // That wait or run, or have used more than `now_`.
  std::chrono::nanoseconds now_{};     // What the line had used whose turn came last. A new one begins there.
  size_t running_ = 0;
  Watch watch_;
};

}  // namespace quorva::service
