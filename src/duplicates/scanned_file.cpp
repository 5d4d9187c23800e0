#include "duplicates/scanned_file.h"

#include <xxhash.h>

#include <algorithm>
#include <string_view>
#include <vector>

#include "base/bytes.h"
#include "base/clock.h"
#include "files/content.h"

namespace quorva {
namespace {

constexpr size_t kPiece = 256 * 1024;
// Some disks note times no finer than this.
constexpr std::chrono::seconds kCoarsestTime{2};

// Empty when another file or a link has taken its place.
FileDescriptor open_as_found(ScannedFile& file) {
  FileDescriptor in = open_content(file.path);
  const auto facts = in ? file_facts(in.get()) : std::nullopt;
  if (!facts || !facts->is_same_file(file.facts) || facts->size != file.facts.size) return {};
  file.facts = *facts;
  return in;
}

bool has_stayed_the_same(int open_file, ScannedFile& file) {
  if (file_facts(open_file) != file.facts) return false;
  // The next change may bear the same time, so these facts prove nothing later on.
  if (wall_now() - file.facts.changed < kCoarsestTime) file.facts.changed = {};
  return true;
}

}  // namespace

void hash_start(ScannedFile& file) {
  thread_local std::vector<char> bytes(kStartOfFile);
  const FileDescriptor in = open_as_found(file);
  const auto start = in ? read_piece(in.get(), bytes) : std::nullopt;
  const bool is_read = start && start->size() == std::min(file.facts.size, kStartOfFile);
  if (!is_read || !has_stayed_the_same(in.get(), file)) return;
  file.start = XXH64(start->data(), start->size(), 0);
  if (start->size() == file.facts.size) file.sha256 = sha256(*start);
}

void hash_whole(ScannedFile& file, const Run& run, const std::function<void(uint64_t)>& after_piece) {
  thread_local std::vector<char> bytes(kPiece);
  const FileDescriptor in = open_as_found(file);
  if (!in) return;
  Sha256 hash;
  for (size_t size = bytes.size(); size == bytes.size();) {
    const auto piece = read_piece(in.get(), bytes);
    if (!piece || run.stopped()) return;
    size = piece->size();
    hash.add(*piece);
    if (after_piece) after_piece(size);
  }
  if (has_stayed_the_same(in.get(), file)) file.sha256 = hash.finish();
}

bool is_unchanged(ScannedFile& file, const Run& run) {
  const auto facts = file_facts(file.path);
  if (!facts || facts->kind != FileKind::kFile || facts->size != file.facts.size) return false;
  if (*facts == file.facts) return true;
  ScannedFile now{file.path, *facts};
  hash_whole(now, run);
  if (!now.sha256 || now.sha256 != file.sha256) return false;
  file = std::move(now);
  return true;
}

}  // namespace quorva
