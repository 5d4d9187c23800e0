#include "duplicates/equal_files.h"

#include <algorithm>
#include <map>
#include <utility>

#include "base/thread.h"
#include "duplicates/progress.h"

namespace quorva {
namespace {

using Files = std::vector<ScannedFile>;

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
  std::map<std::invoke_result_t<KeyOf, const ScannedFile&>, size_t> count;
  for (const ScannedFile& file : files) ++count[key_of(file)];
  std::erase_if(files, [&](const ScannedFile& file) { return count[key_of(file)] == 1; });
}

void read_whole(ScannedFile& file, const Run& run, DuplicatesMeter& meter) {
  uint64_t left = file.facts.size;  // It may have grown since.
  const auto count = [&](uint64_t bytes) {
    bytes = std::min(bytes, left);
    left -= bytes;
    meter.add(0, bytes);
  };
  if (!file.sha256) hash_whole(file, run, count);
  if (!run.stopped()) meter.add(1, left);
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
  meter.add(begun - files.size(), bytes_begun - total_size(files));

  share_work("duplicates", files.size(), [&](size_t i) {
    if (!run.stopped()) read_whole(files[i], run, meter);
  });
  found.unreadable += std::erase_if(files, [](const ScannedFile& file) { return !file.sha256; });
  if (run.stopped()) return found;
  meter.end_phase();

  std::map<std::string, Files> by_content;
  for (ScannedFile& file : files) by_content[*file.sha256].push_back(std::move(file));
  for (auto& [hash, equal] : by_content) {
    if (equal.size() > 1) found.groups.push_back(std::move(equal));
  }
  return found;
}

}  // namespace quorva
