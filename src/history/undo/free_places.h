// Tells which places are free, when thousands of files go back into a few folders: each of these is read once
// instead of asking for every file. Forgets all as soon as something has moved. Not thread-safe.
#pragma once

#include <filesystem>
#include <string>
#include <unordered_map>
#include <unordered_set>

namespace quorva {

class FreePlaces {
 public:
  // False also means that only the disk can tell.
  bool is_free(const std::filesystem::path& place);
  void forget() { folders_.clear(); }

 private:
  struct Folder {
    int asked = 0;
    bool is_read = false;
    std::unordered_set<std::string> names;  // In lower case, which some volumes don't tell apart.
  };
  static void read(const std::filesystem::path& path, Folder& folder);

  std::unordered_map<std::string, Folder> folders_;
};

}  // namespace quorva
