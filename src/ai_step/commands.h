// The AI step of a Space: what its rules leave over, a model proposes a folder for. A person reviews that, or
// lets it be applied unasked once a batch was approved. It never moves a file out of the Space, keeps to
// daily caps, and turns itself off when it misbehaves.
//
//   folders/  how folders are compared, and in which a file counts as filed
//   store/    settings, and the runs with their records
//   plan/     the question to the model, and the preview of rules and model together
//   apply/    carries out a stored run
//   queue/    leftovers from the watcher, their batches, and the circuit breaker
#pragma once

#include "bridge/command_table.h"

namespace quorva::ai_step {

void add_commands(CommandTable& table);

}  // namespace quorva::ai_step
