#include "os/file_content.h"

#include <fcntl.h>

#include <algorithm>
#include <cerrno>

#include "os/file_descriptor.h"
#include "os/file_facts.h"
#include "os/system_error.h"

namespace quorva {

std::string read_beginning(const std::filesystem::path& file, size_t most) {
  const FileDescriptor in(::open(file.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
  const auto facts = in ? file_facts(in.get()) : std::nullopt;
  if (!facts) throw system_error();
  if (facts->kind == FileKind::kFolder) throw system_error(EISDIR);
  if (facts->kind != FileKind::kFile) throw Error("Not a regular file");

  std::string content(std::min<uint64_t>(facts->size, most), '\0');
  size_t filled = 0;
  while (filled < content.size()) {
    const ssize_t got = ::read(in.get(), content.data() + filled, content.size() - filled);
    if (got < 0 && errno == EINTR) continue;
    if (got < 0) throw system_error();
    if (got == 0) break;
    filled += static_cast<size_t>(got);
  }
  content.resize(filled);
  return content;
}

}  // namespace quorva
