// Everything that happens between the start of the program and the moment when pages get answers.
#pragma once

#include "app/app.h"

namespace quorva {

// When a step fails for good, the person is told why and the program ends.
void set_up(App& app);

}  // namespace quorva
