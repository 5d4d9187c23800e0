/*
 * Reads files to prove that they are equal or unchanged. Each file is opened and matched against
 * its known facts, read, and looked at once more before a hash is stored, so a missing hash means
 * that no proof was reached. hash_start sorts out files by their beginning,
 * hash_first_and_its_equals compares whole files, and is_unchanged uses it again right before a
 * move.
 */
#include "duplicates/scanned_file.h"

#include <xxhash.h>

#include <algorithm>
#include <string_view>
#include <utility>
#include <vector>

#include "base/bytes.h"
#include "base/clock.h"
#include "files/read/content.h"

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

// Compares the open file with the facts taken before the reading, so a change in between leaves no
// hash. Clearing `changed` makes is_unchanged read the content again later.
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
  // The start was the whole file, so the full hash comes without a second reading. An empty file
  // ends here, too.
  if (start->size() == file.facts.size) file.sha256 = sha256(*start);
}

std::vector<ScannedFile*> hash_first_and_its_equals(const std::vector<ScannedFile*>& files, const Run& run,
                                                    const AfterPiece& after_piece) {
  thread_local std::vector<char> bytes(kPiece), other_bytes(kPiece);
  struct Reading {
    ScannedFile* file;
    FileDescriptor in;
  };
  std::vector<Reading> equal;
  for (ScannedFile* file : files) {
    if (FileDescriptor in = open_as_found(*file)) equal.push_back({file, std::move(in)});
  }
  std::vector<ScannedFile*> others;
  Sha256 hash;
  // A piece shorter than kPiece ends the loop: 600 KB are read as 256, 256 and 88. A file of
  // exactly 256 KB takes one more, empty piece.
  for (size_t size = kPiece; size == kPiece && !equal.empty();) {
    if (run.stopped()) return {};
    const auto piece = read_piece(equal[0].in.get(), bytes);
    // Without the first file there is nothing to compare with. The rest go back to the caller
    // without a hash, and the first is left out.
    if (!piece) {
      for (size_t i = 1; i < equal.size(); ++i) others.push_back(equal[i].file);
      return others;
    }
    size = piece->size();
    hash.add(*piece);
    std::erase_if(equal, [&](const Reading& reading) {
      if (after_piece) after_piece(*reading.file, size);
      // The first file is the measure and is never erased, so its address holds while the others
      // move up.
      if (&reading == &equal[0]) return false;
      const auto other = read_piece(reading.in.get(), other_bytes);
      // A file that differs goes back for another round, while one that can't be read leaves both
      // lists.
      if (other && *other != *piece) others.push_back(reading.file);
      return other != piece;
    });
  }
  const std::string sha256 = hash.finish();
  for (const auto& [file, in] : equal) {
    if (has_stayed_the_same(in.get(), *file)) file->sha256 = sha256;
  }
  return others;
}

bool is_unchanged(ScannedFile& file, const Run& run) {
  const auto facts = file_facts(file.path);
  if (!facts || facts->kind != FileKind::kFile || facts->size != file.facts.size) return false;
  // Equal facts spare the reading. Otherwise the content decides, and a stopped run or a file
  // without an earlier hash gives false.
  if (*facts == file.facts) return true;
  ScannedFile now{file.path, *facts};
  hash_first_and_its_equals({&now}, run);
  if (!now.sha256 || now.sha256 != file.sha256) return false;
  // Keeps the new facts, so the next question about this file may be answered without reading.
  file = std::move(now);
  return true;
}

}  // namespace quorva
