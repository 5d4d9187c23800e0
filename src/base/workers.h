// A thread pool with one queue of work. A new thread starts when work finds nobody idle, up to a limit;
// an idle one ends after a while.
#pragma once

#include <cstddef>
#include <functional>
#include <memory>
#include <string>

namespace quorva {

class Workers {
 public:
  Workers(std::string thread_name, size_t most_threads);
  ~Workers();  // Returns when all work is done.

  // Work is taken in the order in which it came. Throws Error when there is no thread that could ever do it.
  void add(std::function<void()> work);

 private:
  void start_another();

  struct Queue;
  std::shared_ptr<Queue> queue_;  // Shared with the threads, which may outlive this object by a moment.
};

}  // namespace quorva
