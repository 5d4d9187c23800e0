// How long a question to a model may take, and how much may come back.
#pragma once

#include "net/endpoints.h"
#include "net/http.h"

namespace quorva {

// Without them, a server that never ends its line would fill the memory.
constexpr HttpLimits model_limits(HttpLimits limits) {
  constexpr size_t kMega = size_t{1} << 20;
  limits.line = 16 * kMega;
  limits.body = 64 * kMega;
  return limits;
}

// The service on this computer hands the question on to a model that may be slow. Stop still ends the wait.
inline HttpLimits service_limits(HttpLimits far_away) {
  return model_limits(is_service_elsewhere() ? far_away : HttpLimits());
}

}  // namespace quorva
