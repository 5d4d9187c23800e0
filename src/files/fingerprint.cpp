/*
 * Tells whether files have the same content, in two ways: a cheap fingerprint of size and
 * beginning, and a full comparison byte by byte. Both open files through open_content, and
 * whatever can't be opened or read has no fingerprint and equals nothing.
 */
#include "files/fingerprint.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <xxhash.h>

#include <cerrno>
#include <string_view>
#include <utility>
#include <vector>

#include "os/file_descriptor.h"
#include "os/file_facts.h"

namespace quorva {
namespace {

constexpr size_t kHashedBytes = 64 * 1024;

// Open for reading, when it is a regular file whose content lies here. Also opens no pipe, which would block.
FileDescriptor open_content(const std::filesystem::path& file) {
  FileDescriptor in(::open(file.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
  // Asked of the open descriptor, not of the path, so that it is about the very file that will be
  // read.
  const auto facts = in ? file_facts(in.get()) : std::nullopt;
  const bool is_readable = facts && facts->kind == FileKind::kFile && !is_cloud_placeholder(in.get());
  return is_readable ? std::move(in) : FileDescriptor();
}

// As many bytes as fit, fewer only at the end of the file; nothing when the disk fails.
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

}  // namespace

std::optional<ContentFingerprint> file_content_fingerprint(const std::filesystem::path& file) {
  const FileDescriptor in = open_content(file);
  const auto facts = in ? file_facts(in.get()) : std::nullopt;
  if (!facts) return std::nullopt;
  thread_local std::vector<char> bytes(kHashedBytes);
  const auto first = read_piece(in.get(), bytes);
  if (!first) return std::nullopt;
  // Only the first 64 KB are hashed, so two files of one size that differ behind them have equal
  // fingerprints. It takes have_equal_content to tell them apart.
  return ContentFingerprint{facts->size, fmt::format("{:016x}", XXH64(first->data(), first->size(), 0))};
}

bool have_equal_content(const std::filesystem::path& one, const std::filesystem::path& other) {
  const FileDescriptor in = open_content(one);
  const FileDescriptor other_in = open_content(other);
  if (!in || !other_in || file_facts(in.get())->size != file_facts(other_in.get())->size) return false;
  std::vector<char> bytes(1024 * 1024);
  std::vector<char> other_bytes(bytes.size());
  for (;;) {
    const auto piece = read_piece(in.get(), bytes);
    const auto other_piece = read_piece(other_in.get(), other_bytes);
    if (!piece || !other_piece || *piece != *other_piece) return false;
    // A piece that isn't full is the end, and of both, since they are equal. Files of exactly 1 MB
    // take a second round with two empty pieces.
    if (piece->size() < bytes.size()) return true;
  }
}

}  // namespace quorva
