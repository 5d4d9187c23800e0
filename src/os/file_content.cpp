#include "os/file_content.h"

#include <algorithm>

#include "os/regular_file.h"

namespace quorva {

std::string read_beginning(const std::filesystem::path& file, size_t most) {
  const FileDescriptor in = open_regular_file(file);
  return read_at(in, 0, std::min<uint64_t>(size_of(in), most));
}

}  // namespace quorva
