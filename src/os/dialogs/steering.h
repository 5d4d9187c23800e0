// What is done with one window of another program. Only two things are ever done to it, and only when it is a
// GTK 3 file dialog for which there is a path: its name box is shown, and the path is put there. The person
// confirms.
#pragma once

#include "os/dialogs/file_dialog.h"
#include "os/dialogs/widget.h"

namespace quorva::dialogs {

// Waits for that program, so it needs a thread of its own. Throws Error when the window goes meanwhile.
void steer_file_dialog(const Widget& window, pid_t process, const PathForDialog& path_for, const Run& run);

}  // namespace quorva::dialogs
