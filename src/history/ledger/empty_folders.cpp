#include "history/ledger/empty_folders.h"

#include <algorithm>
#include <iterator>
#include <set>

#include "base/paths.h"
#include "os/remove.h"

namespace quorva {
namespace fs = std::filesystem;

uint32_t remove_empty_parent_dirs(std::vector<fs::path> folders) {
  const auto depth = [](const fs::path& folder) { return std::distance(folder.begin(), folder.end()); };
  std::ranges::stable_sort(folders, std::ranges::greater{}, depth);
  // The system removes only empty ones.
  return std::ranges::count_if(folders, [](const fs::path& folder) { return !remove_empty_folder(folder); });
}

uint32_t remove_empty_dirs_under_root(const std::vector<fs::path>& folders, const fs::path& root) {
  std::error_code error;
  const fs::path real_root = fs::canonical(root, error);
  if (error) return 0;

  std::set<fs::path> below_root;
  for (fs::path folder : folders) {
    for (; !below_root.contains(folder); folder = folder.parent_path()) {
      const fs::path real = fs::weakly_canonical(folder, error);
      if (error || real == real_root || !is_within(real.native(), real_root.native())) break;
      below_root.insert(folder);
    }
  }
  return remove_empty_parent_dirs({below_root.begin(), below_root.end()});
}

}  // namespace quorva
