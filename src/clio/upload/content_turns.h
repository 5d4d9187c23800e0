// A lock for each content: uploads of equal bytes wait for each other, so that the second one finds the first
// in the audit. Any thread may ask.
#pragma once

#include <condition_variable>
#include <memory>
#include <mutex>
#include <set>
#include <string>

#include "base/task.h"

namespace quorva::clio {

class ContentTurns {
 public:
  // The turn ends with what is returned. Throws Stopped.
  [[nodiscard]] std::shared_ptr<void> wait_for(const std::string& hash, const Run& run);

 private:
  std::mutex mutex_;
  std::condition_variable changed_;
  std::set<std::string> taken_;
};

}  // namespace quorva::clio
