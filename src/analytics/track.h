// Usage events (telemetry), as work tells them. They travel with the Run, so no function takes a parameter
// for them.
//
//   analytics_track(run, "sort_cancelled", json::Value::Object{{"stage", "preview"}});
//
// Tracking never fails and never waits. What becomes of an event is decided in analytics/analytics.h.
#pragma once

#include <string_view>

#include "base/task.h"
#include "json/value.h"

namespace quorva {

void analytics_track(const Run& run, std::string_view name, const json::Value& facts);

}  // namespace quorva
