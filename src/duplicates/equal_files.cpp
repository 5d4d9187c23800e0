/*
 * Sorts files into groups of equal content by dropping, step by step, those that can have no
 * equal: first by size, then by a hash of their start, then by a hash of the whole. Each step
 * relies on the one before: batches need the start of every file, and the groups need every whole
 * hash. Threads share the reading, but the list itself changes only between their rounds. Each
 * file's bytes enter the progress once for its start and once for the whole.
 */
#include "duplicates/equal_files.h"

#include <algorithm>
#include <map>
#include <utility>

#include "base/thread.h"
#include "duplicates/progress.h"

namespace quorva {
namespace {

using Files = std::vector<ScannedFile>;

constexpr size_t kMostInBatch = 16;

uint64_t start_size(const ScannedFile& file) {
  return std::min(file.facts.size, kStartOfFile);
}

uint64_t total_size(const Files& files) {
  uint64_t size = 0;
  for (const ScannedFile& file : files) size += file.facts.size;
  return size;
}

uint64_t bytes_to_read(const Files& files) {
  uint64_t bytes = total_size(files);
  for (const ScannedFile& file : files) bytes += start_size(file);
  return bytes;
}

// Drops the files whose key no other one has.
template <class KeyOf>
void keep_those_with_equals(Files& files, KeyOf key_of) {
  // Counted in full before anything is dropped, since the equal of the first file may be the last.
  std::map<std::invoke_result_t<KeyOf, const ScannedFile&>, size_t> count;
  for (const ScannedFile& file : files) ++count[key_of(file)];
  std::erase_if(files, [&](const ScannedFile& file) { return count[key_of(file)] == 1; });
}

using Batch = std::vector<ScannedFile*>;

// Files that begin in the same way, not too many to have open at once.
std::vector<Batch> make_batches(Files& files) {
  std::vector<Batch> batches;
  std::map<std::pair<uint64_t, uint64_t>, size_t> open_batches;  // By size and start.
  for (ScannedFile& file : files) {
    // Of 17 files alike, 16 fill one batch and the last opens another. It is hashed even though it
    // is alone there, and meets the others again by its hash. The batches point into the list,
    // which must not change while they are read.
    const auto [open, is_new] = open_batches.try_emplace({file.facts.size, *file.start}, batches.size());
    if (is_new) {
      batches.emplace_back();
    } else if (batches[open->second].size() == kMostInBatch) {
      open->second = batches.size();
      batches.emplace_back();
    }
    batches[open->second].push_back(&file);
  }
  return batches;
}

void read_whole(Batch files, const Run& run, DuplicatesMeter& meter) {
  std::map<const ScannedFile*, uint64_t> left;  // Some are read twice, but count once.
  for (const ScannedFile* file : files) left[file] = file->facts.size;
  const auto count = [&](const ScannedFile& file, uint64_t bytes) {
    // Of a file of 100 bytes read twice up to 60, the first pass counts 60 and the second 40.
    bytes = std::min(bytes, left[&file]);
    left[&file] -= bytes;
    meter.add(0, bytes);
  };
  // Such files need no more reading, but they are already in the map, so the last loop still
  // counts them as done.
  std::erase_if(files, [](const ScannedFile* file) { return file->sha256.has_value(); });
  while (!files.empty()) files = hash_first_and_its_equals(files, run, count);
  if (run.stopped()) return;
  for (const auto& [file, bytes] : left) meter.add(1, bytes);
}

}  // namespace

EqualFiles find_equal_files(Files files, const Run& run) {
  EqualFiles found;
  std::erase_if(files, [](const ScannedFile& file) { return file.facts.size == 0; });
  keep_those_with_equals(files, [](const ScannedFile& file) { return file.facts.size; });
  DuplicatesMeter meter(run, DuplicatesPhase::kComparing, files.size(), bytes_to_read(files));

  share_work("duplicates", files.size(), [&](size_t i) {
    if (run.stopped()) return;
    hash_start(files[i]);
    meter.add(0, start_size(files[i]));
  });
  const size_t begun = files.size();
  const uint64_t bytes_begun = total_size(files);
  found.unreadable += std::erase_if(files, [](const ScannedFile& file) { return !file.start; });
  keep_those_with_equals(files,
                         [](const ScannedFile& file) { return std::pair(file.facts.size, file.start); });
  // Dropped files count as done with their whole size, as the total included it. Otherwise the
  // progress would stop short of its end.
  meter.add(begun - files.size(), bytes_begun - total_size(files));

  const std::vector<Batch> batches = make_batches(files);
  share_work("duplicates", batches.size(), [&](size_t i) {
    if (!run.stopped()) read_whole(batches[i], run, meter);
  });
  found.unreadable += std::erase_if(files, [](const ScannedFile& file) { return !file.sha256; });
  // Files that a stopped run didn't reach have no hash and were just counted as unreadable, so no
  // groups are made of the rest.
  if (run.stopped()) return found;
  meter.end_phase();

  std::map<std::string, Files> by_content;
  for (ScannedFile& file : files) by_content[*file.sha256].push_back(std::move(file));
  for (auto& [hash, equal] : by_content) {
    // A file may be left alone here: its size and start had an equal, its whole content none.
    if (equal.size() > 1) found.groups.push_back(std::move(equal));
  }
  return found;
}

}  // namespace quorva
