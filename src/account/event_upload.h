// Takes usage events to the service.
#pragma once

#include <string>
#include <vector>

#include "account/tokens.h"
#include "analytics/analytics.h"

namespace quorva {

// Throws EventsRefused, Error when they did not arrive, or Stopped.
void upload_events(Tokens& tokens, const std::vector<AnalyticsEvent>& events, const std::string& token,
                   const Run& run);

}  // namespace quorva
