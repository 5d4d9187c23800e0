#include "history/ledger/empty_folders.h"

#include <algorithm>
#include <iterator>

#include "os/remove.h"

namespace quorva {
namespace fs = std::filesystem;

uint32_t remove_empty_parent_dirs(std::vector<fs::path> folders) {
  const auto depth = [](const fs::path& folder) { return std::distance(folder.begin(), folder.end()); };
  std::ranges::stable_sort(folders, std::ranges::greater{}, depth);
  // The system removes only empty ones.
  return std::ranges::count_if(folders, [](const fs::path& folder) { return !remove_empty_folder(folder); });
}

}  // namespace quorva
