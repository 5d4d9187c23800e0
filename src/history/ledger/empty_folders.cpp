/*
 * Removes the folders that are empty, deepest first, so that one which held only empty folders is
 * empty itself when its turn comes.
 */
#include "history/ledger/empty_folders.h"

#include <algorithm>
#include <iterator>

#include "history/ledger/identity.h"
#include "os/remove.h"

namespace quorva {
namespace fs = std::filesystem;

uint32_t remove_empty_parent_dirs(std::vector<fs::path> folders,
                                  const std::function<void(const std::string&)>& after_each) {
  const auto depth = [](const fs::path& folder) { return std::distance(folder.begin(), folder.end()); };
  std::ranges::stable_sort(folders, std::ranges::greater{}, depth);
  return std::ranges::count_if(folders, [&](const fs::path& folder) {
    // Must be asked before the removal, as the path leads nowhere afterwards.
    const auto identity = identity_of(folder);
    const bool is_removed = !remove_empty_folder(folder);  // The system removes no others.
    if (is_removed && identity) after_each(*identity);
    return is_removed;
  });
}

}  // namespace quorva
