/*
 * Calls unlink or rmdir up to three times in a row, without a pause, and hands back the error as a
 * value.
 */
#include "os/remove.h"

#include <unistd.h>

#include "os/system_error.h"

namespace quorva {
namespace {

constexpr int kAttempts = 3;

std::error_code insist(int (*remove)(const char*), const std::filesystem::path& path) {
  for (int attempt = 1;; ++attempt) {
    if (remove(path.c_str()) == 0) return {};
    const std::error_code error = last_error();
    const bool is_gone = error == std::errc::no_such_file_or_directory;
    if (is_gone && attempt > 1) return {};  // The first call did it, and failed to say so.
    // A name missing at the first attempt and a folder with content are final answers; other
    // errors are returned after the third.
    if (is_gone || error == std::errc::directory_not_empty || attempt == kAttempts) return error;
  }
}

}  // namespace

std::error_code remove_name(const std::filesystem::path& file) {
  return insist(unlink, file);
}

std::error_code remove_empty_folder(const std::filesystem::path& folder) {
  return insist(rmdir, folder);
}

}  // namespace quorva
