// What the program tells its makers about how it is used, as far as the person agrees. Nothing is kept or
// sent as long as there are no accounts.
#pragma once

#include <string_view>
#include <vector>

#include "json/value.h"

namespace quorva {

struct UsageEvent {
  std::string_view name;  // Such as "search_index_health".
  json::Value properties;
};

class AnalyticsService {};

// Never fails, and never waits for anything.
inline void analytics_track(AnalyticsService&, std::string_view, json::Value) {}
inline void analytics_track_batch(AnalyticsService&, std::vector<UsageEvent>) {}

// Where models run, as a label on every later event.
inline void analytics_set_processing_mode(AnalyticsService&, std::string_view) {}

}  // namespace quorva
