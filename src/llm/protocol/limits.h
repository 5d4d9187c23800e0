// How long a question to a model may take.
#pragma once

#include "net/endpoints.h"
#include "net/http.h"

namespace quorva {

// The service on this computer hands the question on to a model that may be slow. Stop still ends the wait.
inline HttpLimits service_limits(HttpLimits far_away) {
  return is_service_elsewhere() ? far_away : HttpLimits();
}

}  // namespace quorva
