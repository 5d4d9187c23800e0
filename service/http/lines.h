// Long work that waits in line, one line for each who asks: so many of each line run at a time, and what
// waits holds no thread. So nobody can keep the others waiting by asking for much. Any thread may add.
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <mutex>
#include <string>

#include "base/workers.h"

namespace quorva::service {

class Lines {
 public:
  Lines(std::string thread_name, size_t most_threads, size_t most_of_one_line);

  void add(const std::string& line, std::function<void()> work);  // The work must not throw.

 private:
  struct Line {
    size_t running = 0;
    std::deque<std::function<void()>> waiting;
  };
  void start_next(const std::string& line);

  const size_t most_of_one_line_;
  std::mutex mutex_;
  std::map<std::string, Line> lines_;
  Workers workers_;  // The last, since its end waits for work that uses the others.
};

}  // namespace quorva::service
