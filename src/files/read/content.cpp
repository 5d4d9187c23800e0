#include "files/read/content.h"

#include <fcntl.h>

#include <cerrno>
#include <utility>

#include "os/file_facts.h"

namespace quorva {

FileDescriptor open_content(const std::filesystem::path& file) {
  FileDescriptor in(::open(file.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
  const auto facts = in ? file_facts(in.get()) : std::nullopt;
  const bool is_readable = facts && facts->kind == FileKind::kFile && !is_cloud_placeholder(in.get());
  return is_readable ? std::move(in) : FileDescriptor();
}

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
