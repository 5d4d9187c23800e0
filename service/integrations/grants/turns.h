// One at a time for each job: a lock by name.
#pragma once

#include <memory>
#include <mutex>
#include <set>
#include <string>

#include "base/task.h"

namespace quorva::service::integrations {

class Turns {
 public:
  // Waits until nobody else has this name; the turn ends with the answer. Throws Stopped.
  [[nodiscard]] std::shared_ptr<void> take(const std::string& name, const Run& run);

 private:
  bool try_to_take(const std::string& name);

  std::mutex lock_;
  std::set<std::string> taken_;
};

}  // namespace quorva::service::integrations
