// Look-alikes of folders that the person has named and that lie outside of the sorted one. "Put the lease
// into Documents/Van" means that very folder: a new "Desktop/Documents/Van" would hide the lease from them.
// A change of a plan means the person's Documents also where they have no "Van" yet, unless the plan has a
// "Documents" of its own. A first wish may well describe a whole new tree.
#pragma once

#include <filesystem>
#include <map>
#include <string>

#include "sort/plan/known_folders.h"
#include "sort/planners/planner.h"

namespace quorva {

class LookAlikes {
 public:
  // Without a sorted folder there are none.
  explicit LookAlikes(const SortToPlan& sort);

  // Whether the planned folder would be one. A folder without any above it never is: "Pictures" is made in
  // many sorts. Looks at the disk.
  bool has(const std::string& target);

 private:
  bool look(const std::filesystem::path& folder) const;

  const std::filesystem::path sorted_folder_;
  const std::string wish_;
  const bool is_change_;
  KnownFolders own_;  // Of the sorted folder and the plan.
  std::map<std::string, bool> known_;
};

}  // namespace quorva
