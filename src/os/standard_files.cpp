#include "os/standard_files.h"

#include <fcntl.h>

#include "os/file_descriptor.h"

namespace quorva {

void open_standard_files() {
  // The system gives the lowest free number.
  int file;
  do {
    file = open("/dev/null", O_RDWR);
  } while (file >= 0 && file <= STDERR_FILENO);
  FileDescriptor not_needed(file);
}

}  // namespace quorva
