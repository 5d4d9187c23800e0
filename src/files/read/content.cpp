/*
 * Opens a file only if its bytes are at hand, then fills the caller's buffer from it, one piece
 * per call.
 */
#include "files/read/content.h"

#include <cerrno>
#include <utility>

#include "os/file_facts.h"
#include "os/regular_file.h"

namespace quorva {

// The placeholder test asks the open descriptor, not the path, so it concerns the very file that
// will be read.
FileDescriptor open_content(const std::filesystem::path& file) {
  FileDescriptor in = try_open_regular_file(file);
  return in && !is_cloud_placeholder(in.get()) ? std::move(in) : FileDescriptor();
}

// The view points into `bytes` and holds only until they are filled again. A single read may bring
// less than asked, hence the loop.
std::optional<std::string_view> read_piece(int file, std::vector<char>& bytes) {
  size_t filled = 0;
  while (filled < bytes.size()) {
    const ssize_t got = ::read(file, bytes.data() + filled, bytes.size() - filled);
    if (got < 0 && errno == EINTR) continue;
    if (got < 0) return std::nullopt;
    if (got == 0) break;
    filled += static_cast<size_t>(got);
  }
  return std::string_view(bytes.data(), filled);
}

}  // namespace quorva
