// Whether a file is still on its way, however long its writer rests. For one thread.
#pragma once

#include <string>

#include "base/clock.h"
#include "base/task.h"
#include "files/read/running_downloads.h"
#include "os/file_facts.h"

namespace quorva::spaces {

// The same file with the same contents, as far as the system tells. Its name, rights and tags don't count.
bool is_unchanged(const FileFacts& before, const FileFacts& now);

class UnfinishedFiles {
 public:
  // True when it is no longer as `facts` tell, is open for writing, or keeps the place of a download. Takes
  // 750 ms for a file that was just written on a disk that can't tell who has it open.
  bool is_unfinished(const std::string& path, const FileFacts& facts, const Run& run);

 private:
  bool is_placeholder(const std::string& path);

  RunningDownloads downloads_;
  SteadyTime downloads_since_;
};

}  // namespace quorva::spaces
