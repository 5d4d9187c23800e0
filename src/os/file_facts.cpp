#include "os/file_facts.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

#include "os/file_descriptor.h"

namespace quorva {

bool is_cloud_placeholder(const std::filesystem::path& file) {
  struct stat facts {};
  if (stat(file.c_str(), &facts) != 0 || !S_ISREG(facts.st_mode) || facts.st_size == 0) return false;
  const FileDescriptor open_file(::open(file.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
  return open_file && lseek(open_file.get(), 0, SEEK_DATA) < 0 && errno == ENXIO;
}

std::optional<int64_t> birth_epoch(const std::filesystem::path& file) {
  struct statx facts {};
  if (statx(AT_FDCWD, file.c_str(), 0, STATX_BTIME, &facts) != 0) return std::nullopt;
  if (!(facts.stx_mask & STATX_BTIME) || facts.stx_btime.tv_sec < 0) return std::nullopt;
  return facts.stx_btime.tv_sec;
}

}  // namespace quorva
