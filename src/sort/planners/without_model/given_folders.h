// The folders that the person has listed for a sort: which of them a file goes to, as far as its kind, its
// name and its date tell.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "sort/plan/allowed_folders.h"
#include "sort/planners/without_model/file_to_place.h"

namespace quorva::without_model {

class GivenFolders {
 public:
  explicit GivenFolders(const FolderConstraint& given);

  Place place_of(const FileToPlace& file) const;

 private:
  struct Folder {
    std::string path;
    std::optional<FileKind> kind;    // That its last name means.
    std::vector<std::string> words;  // Of its names. Those that stand for a date have none.
  };
  bool is_at_home(const FileToPlace& file) const;
  std::optional<std::string> fill_in(std::string_view folder, const FileToPlace& file) const;
  template <class Score>
  std::optional<std::string> find_best(const FileToPlace& file, Score score_of) const;

  const AllowedFolders allowed_;
  const FoldersThere there_;
  const std::string fallback_;
  std::vector<Folder> folders_;
};

}  // namespace quorva::without_model
