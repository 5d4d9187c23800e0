// Downloads that are under way. Some browsers put an empty file under the final name while they write
// "film.mp4.part" or "film.x7Qa.mp4.part" beside it, and fail when that file is gone.
#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <vector>

namespace quorva {

// Lists each folder at most once, so it is for one look at many files. For one thread.
class RunningDownloads {
 public:
  // Whether the file is empty, and an unfinished download whose name begins with its stem lies beside it.
  bool is_placeholder(const std::filesystem::path& file);
  // Whether the file to which the sidecar belongs is still written, as "film.mp4.part" for "film.en.srt".
  bool is_file_of(const std::filesystem::path& sidecar);

 private:
  const std::vector<std::string>& unfinished_in(const std::filesystem::path& folder);

  std::map<std::filesystem::path, std::vector<std::string>> unfinished_;  // Names, by folder.
};

}  // namespace quorva
