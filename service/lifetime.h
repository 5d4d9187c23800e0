// How long the service lives: as long as Quorva runs, and ten minutes more for whoever still calls.
#pragma once

#include <filesystem>

#include "base/clock.h"
#include "os/file_descriptor.h"

namespace quorva::service {

class Lifetime {
 public:
  explicit Lifetime(const std::filesystem::path& folder);

  // Once this has said no for want of a Quorva, the next one waits until this process has ended.
  bool is_needed(SteadyTime last_call);

 private:
  bool quorva_runs();

  const std::filesystem::path folder_;
  const std::filesystem::path program_;
  FileDescriptor opened_folder_;
  FileDescriptor quorva_lock_;  // Shared by those who use the service; see app/own_service.h.
  SteadyTime quorva_seen_ = steady_now();
};

}  // namespace quorva::service
