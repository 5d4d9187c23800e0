#include "app/removal.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <chrono>
#include <system_error>

#include "base/log.h"
#include "os/file_descriptor.h"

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

void quit_when_removed(const fs::path& program, const fs::path& data_folder, const Run& run,
                       const std::function<void()>& quit) {
  const FileDescriptor folder(open(data_folder.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC));
  bool was_gone = false;
  while (run.wait_for(kPause)) {
    const bool is_gone = is_missing(program) || is_missing(data_folder) || is_deleted(folder);
    if (is_gone && was_gone) {
      log_info("Quorva was removed, and ends");
      return quit();
    }
    was_gone = is_gone;
  }
}

}  // namespace quorva
