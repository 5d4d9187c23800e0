#include "service/integrations/grants/turns.h"

namespace quorva::service::integrations {

std::shared_ptr<void> Turns::take(const std::string& name, const Run& run) {
  constexpr std::chrono::milliseconds kBetweenTries{100};
  while (!try_to_take(name)) {
    if (!run.wait_for(kBetweenTries)) throw Stopped();
  }
  return {nullptr, [this, name](void*) {
            const std::lock_guard hold(lock_);
            taken_.erase(name);
          }};
}

bool Turns::try_to_take(const std::string& name) {
  const std::lock_guard hold(lock_);
  return taken_.insert(name).second;
}

}  // namespace quorva::service::integrations
