// What pages ask of the program itself: its settings, its database file, its installation and the system.
#pragma once

#include "app/app.h"

namespace quorva {

void add_app_commands(App& app);

}  // namespace quorva
