// The hook that notices other programs' file dialogs, and puts a path into one.
//
//   DialogHook hook([](const FileDialog& dialog) { return std::optional<std::string>("/home/ann/cv.pdf"); });
//
// It listens on the accessibility bus (AT-SPI), where GTK 3 shows its dialogs, and changes no setting of the
// desktop. Each dialog is told once while it is shown, on a thread of its own: a frozen program holds up
// nobody else. Quorva's own windows, and those that were there before the hook, are passed over.
#pragma once

#include <memory>

#include "os/dialogs/file_dialog.h"

namespace quorva::dialogs {

class DialogHook {
 public:
  // Waits at most five seconds for the desktop, and throws Error without one. When the bus goes later, the
  // hook hears nothing more.
  explicit DialogHook(PathForDialog path_for);
  ~DialogHook();  // Ends all waits at once.

 private:
  class Listener;
  std::unique_ptr<Listener> listener_;
};

}  // namespace quorva::dialogs
