/*
 * Decides whether the service should go on running. The constructor opens the folder and its lock
 * file; is_needed then compares folder and program with what is at their paths now, and tests the
 * lock to see whether Quorva runs.
 */
#include "service/lifetime.h"

#include <fcntl.h>
#include <sys/file.h>

#include <algorithm>
#include <string>
#include <system_error>

#include "base/log.h"
#include "os/folders.h"
#include "os/system_error.h"

namespace quorva::service {
namespace fs = std::filesystem;
namespace {

constexpr std::chrono::minutes kLastingAlone{10};

bool is_replaced(const fs::path& path, const fs::path& earlier) {
  std::error_code unknown;
  // A path that is missing or cannot be compared does not count as replaced.
  return fs::exists(path, unknown) && !fs::equivalent(path, earlier, unknown) && !unknown;
}

}  // namespace

Lifetime::Lifetime(const fs::path& folder)
    : folder_(folder),
      program_(program_file()),
      opened_folder_(open(folder.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC)),
      quorva_lock_(open((folder / "quorva.lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600)) {
  if (!opened_folder_ || !quorva_lock_) throw system_error();
}

bool Lifetime::is_needed(SteadyTime last_call) {
  std::error_code unknown;
  if (!fs::exists(folder_, unknown) ||
      is_replaced(folder_, fmt::format("/proc/self/fd/{}", opened_folder_.get()))) {
    log_info("The service ends: its folder is gone");
    return false;
  }
  if (is_replaced(program_, "/proc/self/exe")) {
    log_info("The service ends: there is a newer one");  // Quorva starts that at once.
    return false;
  }
  if (quorva_runs()) quorva_seen_ = steady_now();
  // With Quorva last seen at 12:00 and a last call at 12:06, the service stays until 12:16.
  if (steady_now() - std::max(last_call, quorva_seen_) < kLastingAlone) {
    // quorva_runs may have taken the lock; kept, it would shut out a Quorva that starts now.
    flock(quorva_lock_.get(), LOCK_UN);
    return true;
  }
  log_info("The service ends: nobody has needed it for ten minutes");
  return false;
}

// Leaves the lock closed when there is none.
bool Lifetime::quorva_runs() {
  return flock(quorva_lock_.get(), LOCK_EX | LOCK_NB) != 0;
}

}  // namespace quorva::service
