#include "app/removal.h"

#include <algorithm>
#include <chrono>
#include <system_error>

#include "base/log.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

constexpr std::chrono::seconds kPause{10};

bool is_gone(const fs::path& path) {
  std::error_code failed;
  return fs::symlink_status(path, failed).type() == fs::file_type::not_found;
}

}  // namespace

void quit_when_removed(const std::vector<fs::path>& paths, const Run& run,
                       const std::function<void()>& quit) {
  bool was_gone = false;
  while (run.wait_for(kPause)) {
    const auto gone = std::ranges::find_if(paths, is_gone);
    if (gone != paths.end() && was_gone) {
      log_info("Quorva was removed, and ends: there is no {} any more", gone->string());
      return quit();
    }
    was_gone = gone != paths.end();
  }
}

}  // namespace quorva
