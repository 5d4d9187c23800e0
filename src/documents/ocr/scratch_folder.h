// A private folder among the temporary files, for the pictures of one PDF's pages.
#pragma once

#include <filesystem>

namespace quorva {

class ScratchFolder {
 public:
  ScratchFolder();   // Throws Error.
  ~ScratchFolder();  // It goes with all that it holds.
  ScratchFolder(const ScratchFolder&) = delete;

  const std::filesystem::path& path() const { return path_; }

 private:
  const std::filesystem::path path_;
};

// Those of this user that are too old to be in use: after a kill they hold a page of somebody's document.
void remove_left_scratch_folders();

}  // namespace quorva
