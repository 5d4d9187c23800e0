// Closing the window only hides it, so somebody may remove Quorva while it runs. It then would go on filing,
// with no window to stop it and no History to undo it by.
#pragma once

#include <filesystem>
#include <functional>

#include "base/task.h"

namespace quorva {

// Calls `quit` and returns once nothing lies at the path of the program's file, or the data folder was
// deleted, seen twice ten seconds apart: an upgrade puts a newer file there. What can't be looked at is not
// gone.
void quit_when_removed(const std::filesystem::path& program, const std::filesystem::path& data_folder,
                       const Run& run, const std::function<void()>& quit);

}  // namespace quorva
