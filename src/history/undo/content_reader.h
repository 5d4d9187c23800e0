// What many files hold, read side by side while others work: each has to be opened, to see that it is the one
// that was moved. Not thread-safe.
#pragma once

#include <memory>
#include <string>
#include <thread>
#include <unordered_map>
#include <vector>

#include "base/task.h"
#include "files/read/fingerprint.h"

namespace quorva {

class ContentReader {
 public:
  ContentReader();
  ContentReader(ContentReader&&) noexcept;
  ~ContentReader();

  // Goes on beside the caller, in this order. Those that are known already aren't read again.
  void read(const std::vector<std::string>& files, const Run& run);
  // Waits until it is read. Nothing for others, and for what can't be read.
  const ContentFingerprint* find(const std::string& file);

 private:
  struct File;
  struct Batch;

  std::thread reader_;  // Of the last batch.
  std::vector<std::unique_ptr<Batch>> batches_;
  std::unordered_map<std::string, File*> files_;  // By where they lie now.
};

}  // namespace quorva
