/*
 * Opens a file without waiting on it, checks by fstat on the open descriptor that it is a regular
 * one, and reads from given places without moving a shared file position.
 */
#include "os/regular_file.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <cerrno>

#include "base/held_connections.h"
#include "os/system_error.h"

namespace quorva {

FileDescriptor try_open_regular_file(const std::filesystem::path& file) {
  expect_no_connection();
  // Without O_NONBLOCK, opening a pipe that has no writer would wait before its kind could be
  // checked.
  constexpr int kFlags = O_RDONLY | O_CLOEXEC | O_NONBLOCK | O_NOCTTY;
  FileDescriptor in(::open(file.c_str(), kFlags | O_NOATIME));
  if (!in && errno == EPERM) in = FileDescriptor(::open(file.c_str(), kFlags));  // It is somebody else's.
  struct stat facts {};
  if (!in || fstat(in.get(), &facts) != 0) return {};
  if (S_ISREG(facts.st_mode)) return in;
  // Closed first, since closing may change the errno that is set next for the caller.
  in.close();
  errno = S_ISDIR(facts.st_mode) ? EISDIR : ESPIPE;
  return {};
}

FileDescriptor open_regular_file(const std::filesystem::path& file) {
  FileDescriptor in = try_open_regular_file(file);
  if (!in) throw errno == ESPIPE ? Error(kNoRegularFile) : system_error();
  return in;
}

uint64_t size_of(const FileDescriptor& file) {
  struct stat facts {};
  return fstat(file.get(), &facts) == 0 ? static_cast<uint64_t>(facts.st_size) : 0;
}

std::string read_at(const FileDescriptor& file, uint64_t place, size_t count) {
  // Leaves room for place + filled in the signed off_t.
  if (place > INT64_MAX / 2) return "";  // Beyond every file's end.
  std::string bytes(count, '\0');
  size_t filled = 0;
  while (filled < count) {
    // One pread may deliver less than asked. With 6 bytes left and 10 wanted, one call gets 6, the
    // next 0, and the result shrinks to 6.
    const ssize_t got =
        pread(file.get(), bytes.data() + filled, count - filled, static_cast<off_t>(place + filled));
    if (got < 0 && errno == EINTR) continue;
    if (got < 0) throw system_error();
    if (got == 0) break;
    filled += static_cast<size_t>(got);
  }
  bytes.resize(filled);
  return bytes;
}

}  // namespace quorva
