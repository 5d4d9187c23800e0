// One running program for each data folder, so that two never write to the same database. A later one hands
// over what it was started with and goes.
#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <thread>

#include "app/launch.h"
#include "os/file_descriptor.h"

namespace quorva {

class SingleInstance {
 public:
  // Nothing when another program has the folder; it then knows about this launch. Throws Error when it has
  // the folder but does not answer.
  static std::unique_ptr<SingleInstance> claim(const std::filesystem::path& data_folder,
                                               const Launch& launch);
  ~SingleInstance();

  // Calls `take`, on a thread of its own, for every later launch, also for those that came before this call.
  void on_launch(std::function<void(const Launch&)> take);

 private:
  SingleInstance(FileDescriptor lock, FileDescriptor door) : lock_(std::move(lock)), door_(std::move(door)) {}

  FileDescriptor lock_;
  FileDescriptor door_;
  std::thread listener_;
};

}  // namespace quorva
