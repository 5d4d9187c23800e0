// Look-alikes of folders that the person has named and that lie outside of the sorted one. "Put the lease
// into Documents/Van" means that very folder: a new "Desktop/Documents/Van" would hide the lease from them.
#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <string_view>

namespace quorva {

class LookAlikes {
 public:
  // Without a sorted folder there are none.
  LookAlikes(std::filesystem::path sorted_folder, std::string_view wish);

  // Whether the planned folder would be one. A folder without any above it never is: "Pictures" is made in
  // many sorts. Looks at the disk.
  bool has(const std::string& target);

 private:
  bool look(const std::filesystem::path& folder) const;

  const std::filesystem::path sorted_folder_;
  const std::string wish_;
  std::map<std::string, bool> known_;
};

}  // namespace quorva
