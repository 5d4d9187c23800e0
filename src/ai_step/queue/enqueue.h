// The way into a Space's queue, for a file that its rules have left over or filed.
#pragma once

#include "base/task.h"
#include "bridge/events.h"
#include "db/ai_step.h"
#include "spaces/list/space.h"

namespace quorva::ai_step {

// Queues the file, unless a person has turned the step off, the file lies in a folder of the step or of a
// rule, or the step itself has put it there. One leftover too many trips the breaker. Throws DatabaseError.
void enqueue_ai_step_leftover(Database& db, Events& events, const spaces::Space& space,
                              const LeftoverEntry& file, const Run& run);

}  // namespace quorva::ai_step
