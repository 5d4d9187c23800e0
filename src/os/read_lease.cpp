#include "os/read_lease.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <signal.h>
#include <sys/vfs.h>

#include <cerrno>
#include <cstdint>

#include "os/regular_file.h"

namespace quorva {
namespace {

// NFS and SMB refuse a lease whenever the server has not lent them the file, in the same words as for a
// writer.
bool refuses_without_writers(int file) {
  struct statfs volume {};
  if (fstatfs(file, &volume) != 0) return false;
  const auto kind = static_cast<uint32_t>(volume.f_type);
  return kind == NFS_SUPER_MAGIC || kind == SMB2_SUPER_MAGIC || kind == CIFS_SUPER_MAGIC;
}

Writers take_lease(int file) {
  // The system tells of a writer by SIGIO, which would end the program. This one does nothing; we ask
  // instead.
  if (fcntl(file, F_SETSIG, SIGURG) != 0) return Writers::kUnknown;
  if (fcntl(file, F_SETLEASE, F_RDLCK) == 0) return Writers::kNone;
  return errno == EAGAIN && !refuses_without_writers(file) ? Writers::kSome : Writers::kUnknown;
}

}  // namespace

ReadLease::ReadLease(int file_open_for_reading) : file_(file_open_for_reading), writers_(take_lease(file_)) {}

ReadLease::~ReadLease() {
  // Closing is not enough: a child that is just being started has the file open, too.
  if (writers_ == Writers::kNone) fcntl(file_, F_SETLEASE, F_UNLCK);
}

bool ReadLease::is_wanted() const {
  return writers_ == Writers::kNone && fcntl(file_, F_GETLEASE) != F_RDLCK;
}

Writers look_for_writers(const std::filesystem::path& file) {
  const FileDescriptor opened = try_open_regular_file(file);
  // A file server on this computer holds a write lease for its client.
  if (!opened) return errno == EWOULDBLOCK ? Writers::kSome : Writers::kUnknown;
  return ReadLease(opened.get()).writers();
}

}  // namespace quorva
