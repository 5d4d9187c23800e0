/*
 * Makes a folder with a random name and deletes it, with its contents, when its owner goes. A
 * killed process doesn't get that far, so a separate sweep finds such folders by prefix, owner and
 * age. Both take the parent folder from temporary_folder, so TMPDIR has to stay the same for the
 * sweep to find them.
 */
#include "documents/ocr/scratch_folder.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <string>

#include "base/bytes.h"
#include "base/clock.h"
#include "documents/ocr/failure_codes.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

constexpr const char* kPrefix = "quorva-raster-";
constexpr int64_t kLongestUseSeconds = 15 * 60;

fs::path temporary_folder() {
  const char* const chosen = std::getenv("TMPDIR");
  return chosen && *chosen ? chosen : "/tmp";
}

bool is_left_by_us(const fs::path& folder) {
  // With lstat a link that bears the prefix is no directory, and stays.
  struct stat facts {};
  return folder.filename().native().starts_with(kPrefix) && lstat(folder.c_str(), &facts) == 0 &&
         S_ISDIR(facts.st_mode) && facts.st_uid == geteuid() &&
         unix_seconds() - facts.st_mtime > kLongestUseSeconds;
}

}  // namespace

ScratchFolder::ScratchFolder() : path_(temporary_folder() / (kPrefix + random_uuid())) {
  std::error_code told_below;
  fs::create_directories(path_.parent_path(), told_below);
  // Unlike create_directories, mkdir fails when the name exists, so the folder is new.
  if (mkdir(path_.c_str(), 0700) != 0) {
    throw OcrError("raster_spawn_failed", "raster scratch dir failed", errno);
  }
}

ScratchFolder::~ScratchFolder() {
  std::error_code left_for_the_next_start;
  fs::remove_all(path_, left_for_the_next_start);
}

void remove_left_scratch_folders() {
  std::error_code error, left_for_the_next_start;
  for (fs::directory_iterator entry(temporary_folder(), error), end; !error && entry != end;
       entry.increment(error)) {
    if (is_left_by_us(entry->path())) fs::remove_all(entry->path(), left_for_the_next_start);
  }
}

}  // namespace quorva
