// Which file a model means. It names files as it saw them: by a bare name, by a path below the sorted folder
// or by the whole path; small models also number the names, leave the extension out or change letter case and
// accents. A reference that fits two files means none: a plan never guesses. "./plan.txt" is the one at the
// top.
#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "sort/plan/input_file.h"
#include "sort/plan/plan.h"

namespace quorva {

// Answers the paths of files exactly as they came in. A file that a row of the plan has claimed makes room:
// of two files with one name, the bare name then means the other.
class FileRefIndex {
 public:
  explicit FileRefIndex(std::span<const InputFile> files);

  // With a source path, that alone counts.
  // With `again` it also finds a file that is claimed already, when no other can be meant.
  std::optional<std::string> claim_file_ref(std::string_view file,
                                            const std::optional<std::string>& source_path, bool again = true);
  // The paths of all that may be meant, when these are several and none of them is claimed yet.
  std::vector<std::string> unclear(std::string_view file) const;
  // How models are told the file at this path, which is one of them.
  const std::string& name_of(const std::string& path) const;
  // Gives the row the path of its file, if that is free, and its stamp. One that was planned earlier keeps
  // the stamp that it has.
  bool claim_for(SortingPlan& row, const std::optional<std::string>& source_path);
  bool contains(std::string_view file) const;  // Knows it, even if it can't tell which one it is.

 private:
  using Ids = std::vector<size_t>;
  using Table = std::unordered_map<std::string, Ids>;

  std::span<const size_t> find(std::string_view file, const std::optional<std::string>& source_path) const;
  std::span<const size_t> find_inexact(std::string_view reference, bool is_path) const;
  std::span<const size_t> closest(const Ids& alike, std::string_view key) const;
  std::optional<size_t> resolve(std::span<const size_t> candidates, bool allow_claimed) const;
  std::optional<size_t> claim(std::string_view file, const std::optional<std::string>& source_path,
                              bool again);

  std::vector<std::string> paths_;
  std::vector<std::string> names_;  // Below the sorted folder.
  std::vector<std::optional<FileStamp>> stamps_;
  std::vector<bool> claimed_;
  Table by_name_;
  Table by_path_;  // Whole, and below the sorted folder.

  // Made when the first reference fits nothing: by letters and digits alone, also without extension.
  struct Inexact {
    Table by_name, by_path;
  };
  mutable std::optional<Inexact> inexact_;
};

// Gives each row the path of its file, and each file one row: the first that names it. A bare name that fits
// two files waits until another row has named one of them by its path.
void claim_files(std::span<SortingPlan> rows, FileRefIndex& files);

}  // namespace quorva
