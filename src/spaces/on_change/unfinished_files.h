// Whether a file is still on its way, however long its writer rests. For one thread.
#pragma once

#include <functional>
#include <string>

#include "base/clock.h"
#include "files/move/file_groups.h"
#include "files/read/running_downloads.h"
#include "os/file_facts.h"

namespace quorva::spaces {

// The same file with the same contents, as far as the system tells. Its name, rights and tags don't count.
bool is_unchanged(const FileFacts& before, const FileFacts& now);

// Some scanners and scripts write a part, close the file, and go on some seconds later. So one that was
// written just now may grow while it has no end, as a PDF or a zip should have. An arrival that doesn't tell
// rests for as long as it was written, but not for more than ten seconds.
bool may_grow(const std::string& path, const FileFacts& facts, bool is_arrival);

class UnfinishedFiles {
 public:
  // True when it is no longer as `facts` tell, is open for writing, or keeps the place of a download.
  bool is_unfinished(const std::string& path, const FileFacts& facts);
  // Subtitles, edits and the like wait for the file to which they belong: until `is_waiting` tells that it
  // was handled, and for some seconds should it still have to come.
  bool must_wait_for_file(const std::string& sidecar, const FileFacts& facts,
                          const std::function<bool(const std::string& path)>& is_waiting);

 private:
  void look_anew();  // Once in a second.

  FileGroups groups_;
  RunningDownloads downloads_;
  SteadyTime looked_at_;
};

}  // namespace quorva::spaces
