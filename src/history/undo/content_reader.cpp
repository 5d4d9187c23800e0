/*
 * Reads the fingerprints of many files on a few threads and keeps them by path for find. A stopped
 * run leaves the rest unread, and find answers null for these.
 */
#include "history/undo/content_reader.h"

#include <optional>
#include <utility>

#include "base/error.h"
#include "base/thread.h"

namespace quorva {

void ContentReader::read(const std::vector<std::string>& files, const Run& run) {
  constexpr size_t kThreads = 4;
  // Each thread writes only the slot of its own file, so no lock is needed; the map is filled
  // afterwards, by one thread.
  std::vector<std::optional<ContentFingerprint>> contents(files.size());
  const auto read_one = [&](size_t i) {
    if (!run.stopped()) contents[i] = file_content_fingerprint(files[i]);
  };
  try {
    share_work("contents", files.size(), read_one, kThreads);
  } catch (const Error&) {  // No more threads can be had.
    for (size_t i = 0; i < files.size(); ++i) read_one(i);
  }
  for (size_t i = 0; i < files.size(); ++i) {
    if (contents[i]) contents_.emplace(files[i], std::move(*contents[i]));
  }
}

const ContentFingerprint* ContentReader::find(const std::string& file) const {
  const auto found = contents_.find(file);
  return found == contents_.end() ? nullptr : &found->second;
}

}  // namespace quorva
