#include "history/way_back/folder_rights.h"

#include <sys/stat.h>

namespace quorva {
namespace fs = std::filesystem;

void give_rights(const fs::path& folder, uint32_t rights) {
  std::error_code unknown;
  const fs::perms now = fs::status(folder, unknown).permissions();
  if (!unknown && (now & fs::perms::owner_write) != fs::perms::none) chmod(folder.c_str(), rights);
}

}  // namespace quorva
