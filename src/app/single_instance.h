// One running program for each data folder, so that two never write to the same database. A later one hands
// over what it was started with and goes.
#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <thread>

#include "app/launch.h"
#include "base/phrase.h"
#include "os/file_descriptor.h"

namespace quorva {

inline constexpr Phrase kOpenInOtherSession{
    "program.open_elsewhere",
    "Quorva is already open in another session of yours. Use it there, or quit it there first."};

inline constexpr Phrase kOpenButSilent{"program.open_but_silent",
                                       "Quorva is already running, but it does not answer."};
inline constexpr Phrase kDataFolderUnusable{"program.data_folder_unusable",
                                            "Quorva cannot use its data folder {folder}: {cause}"};

class SingleInstance {
 public:
  // Nothing when another program has the folder; it then knows about this launch. Throws Error when it has
  // the folder but does not answer, or shows its windows on another screen.
  static std::unique_ptr<SingleInstance> claim(const std::filesystem::path& data_folder,
                                               const Launch& launch);
  ~SingleInstance();

  // Calls `take`, on a thread of its own, for every later launch, also for those that came before this call.
  void on_launch(std::function<void(const Launch&)> take);

 private:
  SingleInstance(Launch launch, FileDescriptor lock, FileDescriptor door)
      : launch_(std::move(launch)), lock_(std::move(lock)), door_(std::move(door)) {}

  const Launch launch_;
  FileDescriptor lock_;
  FileDescriptor door_;
  std::thread listener_;
};

}  // namespace quorva
