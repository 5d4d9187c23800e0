#include "app/removal.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <chrono>
#include <system_error>
#include <utility>

#include "base/log.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

constexpr std::chrono::seconds kPause{10};

bool is_missing(const fs::path& path) {
  std::error_code failed;
  return fs::symlink_status(path, failed).type() == fs::file_type::not_found;
}

// The web views make their own folder in it anew, and with it one of the same name.
bool is_deleted(const FileDescriptor& folder) {
  struct stat facts {};
  return folder && fstat(folder.get(), &facts) == 0 && facts.st_nlink == 0;
}

}  // namespace

RemovalWatch::RemovalWatch(fs::path program, fs::path data_folder)
    : program_(std::move(program)),
      data_folder_(std::move(data_folder)),
      folder_(open(data_folder_.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC)) {}

bool RemovalWatch::is_gone() const {
  return is_missing(program_) || is_missing(data_folder_) || is_deleted(folder_);
}

bool RemovalWatch::look() {
  const bool was_gone = std::exchange(was_gone_, is_gone());
  return was_gone && was_gone_;
}

void quit_when_removed(RemovalWatch watch, const Run& run, const std::function<void()>& quit) {
  while (run.wait_for(kPause)) {
    if (!watch.look()) continue;
    log_info("Quorva was removed, and ends");
    return quit();
  }
}

}  // namespace quorva
