#include "service/http/lines.h"

#include <utility>

namespace quorva::service {

Lines::Lines(std::string thread_name, size_t most_threads, size_t most_of_one_line)
    : most_of_one_line_(most_of_one_line), workers_(std::move(thread_name), most_threads) {}

void Lines::add(const std::string& line, std::function<void()> work) {
  std::lock_guard hold(mutex_);
  lines_[line].waiting.push_back(std::move(work));
  start_next(line);
}

// With the lock held.
void Lines::start_next(const std::string& name) {
  Line& line = lines_.at(name);
  if (line.waiting.empty() && line.running == 0) return void(lines_.erase(name));
  if (line.waiting.empty() || line.running == most_of_one_line_) return;
  ++line.running;
  workers_.add([this, name, work = std::move(line.waiting.front())] {
    work();
    std::lock_guard hold(mutex_);
    --lines_.at(name).running;
    start_next(name);
  });
  line.waiting.pop_front();
}

}  // namespace quorva::service
