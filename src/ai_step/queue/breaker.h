// The circuit breaker: a Space's AI step turns itself off when it misbehaves, and stays off until a person
// turns it on again. A trip is told once, whoever causes it. These throw DatabaseError.
#pragma once

#include "base/task.h"
#include "bridge/events.h"
#include "db/engine/database.h"
#include "spaces/list/space.h"

namespace quorva::ai_step {

inline constexpr const char* kTripByFailures = "failures";

// A background run has failed or was rejected, and not because no model could be asked. The third in a row
// trips it; then the answer is true.
bool count_failure(Database& db, Events& events, const spaces::Space& space, const Run& run);

// A leftover has arrived. More than 50 in an hour trip it.
void check_leftover_rate(Database& db, Events& events, const spaces::Space& space, const Run& run);

}  // namespace quorva::ai_step
