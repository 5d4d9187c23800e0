/*
 * Counts failures and arriving leftovers in the database and turns a Space's step off when either
 * passes its limit. Both checks end in trip(), which stores the change first and then logs it and
 * tells the app and the usage statistics.
 */
#include "ai_step/queue/breaker.h"

#include "ai_step/plan/run_draft.h"
#include "ai_step/queue/events.h"
#include "analytics/track.h"
#include "base/log.h"

namespace quorva::ai_step {
namespace {

constexpr int64_t kFailuresThatTrip = 3;
constexpr int64_t kMostLeftovers = 50;
constexpr std::chrono::hours kLeftoverWindow{1};

bool trip(Database& db, Events& events, const spaces::Space& space, const char* reason, const Run& run) {
  // False means that this call changed nothing, so no second event goes out.
  if (!trip_ai_step(db, space.id, reason)) return false;
  log_warn("AI step for Space {} turned off: {}", space.id, reason);
  events.send(kDisabled, {reason, space.id, space.name});
  analytics_track(run, kRunUsageEvent,
                  json::Value::Object{{"outcome", "tripped"}, {"tripped", reason}, {"trigger", "watcher"}});
  return true;
}

}  // namespace

bool count_failure(Database& db, Events& events, const spaces::Space& space, const Run& run) {
  const int64_t failures = record_ai_step_failure(db, space.id);
  // Below the limit trip() is not called. At the limit the answer is still false if the step was
  // tripped before.
  return failures >= kFailuresThatTrip && trip(db, events, space, kTripByFailures, run);
}

void check_leftover_rate(Database& db, Events& events, const spaces::Space& space, const Run& run) {
  // The window slides with the clock: at 10:20 it starts at 9:20. The 50th leftover passes, the
  // 51st trips.
  const int64_t leftovers = count_leftovers_since(db, space.id, wall_now() - kLeftoverWindow);
  if (leftovers > kMostLeftovers) trip(db, events, space, "leftover_rate", run);
}

}  // namespace quorva::ai_step
