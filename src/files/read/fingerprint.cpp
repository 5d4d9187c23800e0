/*
 * Tells files apart by what they hold, either through a short mark of size and XXH64 hash or by
 * comparing them whole, piece by piece. Both ways read through open_content and read_piece, so a
 * file that these refuse has no fingerprint and equals no other.
 */
#include "files/read/fingerprint.h"

#include <fmt/format.h>
#include <xxhash.h>

#include <vector>

#include "files/read/content.h"
#include "os/file_facts.h"

namespace quorva {
namespace {

constexpr size_t kHashedBytes = 64 * 1024;

}  // namespace

std::optional<ContentFingerprint> file_content_fingerprint(const std::filesystem::path& file) {
  const FileDescriptor in = open_content(file);
  const auto facts = in ? file_facts(in.get()) : std::nullopt;
  if (!facts) return std::nullopt;
  // One buffer per thread, used again by later calls. `first` points into it, so it has to be
  // hashed before the next read. A shorter file is hashed over the bytes it has.
  thread_local std::vector<char> bytes(kHashedBytes);
  const auto first = read_piece(in.get(), bytes);
  if (!first) return std::nullopt;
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
    // A piece that isn't full is the last. Files of exactly 1 MiB fill the first one; the second
    // round then reads 0 bytes from both, which are equal and end the loop.
    if (piece->size() < bytes.size()) return true;
  }
}

}  // namespace quorva
