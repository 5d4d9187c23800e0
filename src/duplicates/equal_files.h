// Finds out which of many files hold the same, byte for byte. As few of them as possible are read: those of
// one size, at first only their start, and whole only when that is equal, too.
#pragma once

#include <cstdint>
#include <vector>

#include "base/task.h"
#include "duplicates/scanned_file.h"

namespace quorva {

struct EqualFiles {
  std::vector<std::vector<ScannedFile>>
      groups;               // Of at least two files each, in the order in which they came.
  uint64_t unreadable = 0;  // Files that can't be read, or changed meanwhile.
};

// Empty files equal none. Pages hear how far it is. What a stopped run answers is not complete.
EqualFiles find_equal_files(std::vector<ScannedFile> files, const Run& run);

}  // namespace quorva
