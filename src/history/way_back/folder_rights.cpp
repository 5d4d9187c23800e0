#include "history/way_back/folder_rights.h"

#include <sys/stat.h>

#include <fstream>
#include <string>

namespace quorva {
namespace fs = std::filesystem;

namespace {

// To ask for it would change it for a moment, also for what other threads make.
uint32_t umask_now() {
  std::ifstream status("/proc/self/status");
  for (std::string word; status >> word;) {
    uint32_t mask = 0;
    if (word == "Umask:" && status >> std::oct >> mask) return mask;
  }
  return S_IWGRP | S_IWOTH;
}

}  // namespace

bool are_of_new_folder(uint32_t rights) {
  static const uint32_t kUmask = umask_now();
  return (rights & 0777) == (0777 & ~kUmask);
}

void give_rights(const fs::path& folder, uint32_t rights) {
  std::error_code unknown;
  const auto now = static_cast<uint32_t>(fs::status(folder, unknown).permissions());
  const bool was_just_made = now == (rights | S_IRWXU);  // Something had to go into it.
  if (!unknown && (are_of_new_folder(now) || was_just_made)) chmod(folder.c_str(), rights);
}

}  // namespace quorva
