// The staged file: for half a minute it waits for another program's Open dialog.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "base/task.h"
#include "db/engine/database.h"
#include "os/dialogs/dialog_hook.h"

namespace quorva::handoff {

// Nothing when the desktop lets nobody listen; the log says why.
std::unique_ptr<dialogs::DialogHook> start_dialog_hook(Database& database, const Run& run);

// Tracks the dialog, and answers the path to put into it. The first Open dialog uses the staged file up, also
// one that has waited too long. A Save dialog never gets it: confirming would overwrite the file.
std::optional<std::string> note_dialog_and_take_staged(Database& database, const dialogs::FileDialog& dialog,
                                                       const Run& run);

}  // namespace quorva::handoff
