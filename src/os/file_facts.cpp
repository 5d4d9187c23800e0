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

}  // namespace quorva
