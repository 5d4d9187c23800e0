// What many files hold, read side by side: each has to be opened, to see that it is the one that was moved.
#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "base/task.h"
#include "files/read/fingerprint.h"

namespace quorva {

class ContentReader {
 public:
  void read(const std::vector<std::string>& files, const Run& run);
  // Null for others, and for what can't be read.
  const ContentFingerprint* find(const std::string& file) const;

 private:
  std::unordered_map<std::string, ContentFingerprint> contents_;  // By the paths of the files.
};

}  // namespace quorva
