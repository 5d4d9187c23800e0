/*
 * Passes an event to the run's tracker as JSON text; without a tracker, nothing happens.
 */
#include "analytics/track.h"

#include "json/record.h"

namespace quorva {

void analytics_track(const Run& run, std::string_view name, const json::Value& facts) {
  if (const Run::Tracker& track = run.tracker()) track(name, json::to_json_string(facts));
}

}  // namespace quorva
