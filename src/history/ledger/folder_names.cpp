#include "history/ledger/folder_names.h"

#include <algorithm>

#include "base/paths.h"
#include "db/ledger/whole_ledger.h"
#include "files/paths/file_paths.h"

namespace quorva {

FolderNames FolderNames::read(Database& db) {
  std::vector<std::string> sorted;  // Nobody waits for the disk while the database is held.
  for (auto& [folder, _] : list_sorted_folders(db)) sorted.push_back(folder);
  return FolderNames(std::move(sorted));
}

FolderNames::FolderNames(std::vector<std::string> sorted) {
  std::ranges::sort(sorted, {}, &std::string::size);  // So that those in another one follow it.
  for (std::string& folder : sorted) {
    if (!folder.starts_with('/')) continue;
    while (folder.size() > 1 && folder.ends_with('/')) folder.pop_back();
    const std::string real = resolve_links(folder);
    const std::string name = one_for_all(folder);
    const std::string name_of_real = one_for_all(real);
    if (real.empty() || name == name_of_real) continue;
    const bool has_name = name_of_real != real;  // Through another link.
    // With "/home/ann/Documents" leading to "/data/Documents", the latter is replaced by the
    // former. A longer link to the same place then finds that name taken, and is itself replaced
    // by it.
    const auto& [other, one] = has_name ? std::pair(name, name_of_real) : std::pair(real, name);
    // Else a link "/data/x" to "/data" would turn "/data/x/a" into "/data/x/x/a".
    if (!is_within(one, other)) others_.emplace_back(other, one);
  }
}

std::string FolderNames::one_for_all(std::string path) const {
  for (const auto& [other, one] : others_) {
    if (is_within(path, other)) return path.replace(0, other.size(), one);
  }
  return path;
}

}  // namespace quorva
