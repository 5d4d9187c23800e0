// A lock by name (mutex): whoever wants a name that is taken waits for it, and can be stopped meanwhile. Any
// thread may ask, and let go.
//
//   const auto turn = turns.take(hash, run);   // Uploads of equal bytes go one after the other.
#pragma once

#include <condition_variable>
#include <memory>
#include <mutex>
#include <set>
#include <string>

#include "base/task.h"

namespace quorva {

class Turns {
 public:
  // The turn ends with what is returned. Throws Stopped.
  [[nodiscard]] std::shared_ptr<void> take(const std::string& name, const Run& run);

 private:
  std::mutex mutex_;
  std::condition_variable changed_;
  std::set<std::string> taken_;
};

}  // namespace quorva
