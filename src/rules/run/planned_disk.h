// The disk as planned moves will leave it, in the order in which they are made. So the second of two files
// with one name gets its number, and the second of two rules finds the files where the first one has put
// them. Nothing is changed.
#pragma once

#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "files/move/file_groups.h"
#include "os/file_facts.h"
#include "rules/language/tag_change.h"

namespace quorva::rules {

class PlannedDisk {
 public:
  struct File {
    std::string on_disk;  // Where it lies today.
    std::vector<TagSpec> tags = {};
  };
  File file_at(const std::string& path) const;
  std::optional<FileKind> kind_at(const std::string& path) const;  // Nothing where nothing will be.

  bool is_free_for(const std::string& path, const std::string& place);  // With all that belongs to the file.
  // The place that it will get: the wanted one, or that with a number. Its path when it lies there already.
  std::string free_name(const std::string& path, const std::string& wanted);
  void put(File file, const std::string& path);  // Where it was before, `take` tells.
  File take(const std::string& path);
  FileGroups& groups() { return groups_; }  // Told of each move.
  template <class Take>
  void each(Take take) const {  // Of the files that are changed, with the place where they will lie.
    for (const auto& [path, file] : files_) take(path, file);
  }

 private:
  std::unordered_map<std::string, File> files_;
  std::unordered_set<std::string> left_;
  std::unordered_set<std::string> folders_;  // That are made for the files.
  std::unordered_map<std::string, int> last_numbers_;
  FileGroups groups_;
};

}  // namespace quorva::rules
