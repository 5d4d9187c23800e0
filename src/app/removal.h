// Closing the window only hides it, so somebody may remove Quorva while it runs. It then would go on filing,
// with no window to stop it and no History to undo it by.
#pragma once

#include <filesystem>
#include <functional>

#include "base/task.h"
#include "os/file_descriptor.h"

namespace quorva {

class RemovalWatch {
 public:
  RemovalWatch(std::filesystem::path program, std::filesystem::path data_folder);

  // True once nothing lies at the path of the program's file, or the data folder was deleted, at two looks in
  // a row: an upgrade puts a newer file there. What can't be looked at is not gone.
  bool look();

 private:
  bool is_gone() const;

  std::filesystem::path program_, data_folder_;
  FileDescriptor folder_;
  bool was_gone_ = false;
};

// Looks every ten seconds, and calls `quit` and returns once Quorva was removed.
void quit_when_removed(RemovalWatch watch, const Run& run, const std::function<void()>& quit);

}  // namespace quorva
