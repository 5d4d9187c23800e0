// Folders for years, and for months: "2019", or "2019/2019-06".
#pragma once

#include <cstdint>
#include <set>
#include <span>
#include <string>

#include "sort/planners/without_model/file_to_place.h"
#include "sort/planners/without_model/sorted_folder.h"
#include "sort/prepare/file_kinds.h"
#include "sort/prepare/plain_wish.h"

namespace quorva::without_model {

inline constexpr uint64_t kManyFiles = 40;  // With more of them, a folder is divided.

std::string date_folder(const FileToPlace& file, bool with_month, const FolderWords& words);

class YearFolders {
 public:
  YearFolders(std::span<const FileToPlace> files, const SortedFolder& sorted, Dates dates,
              const FolderWords& words);

  Place place_of(const FileToPlace& file) const;

 private:
  const FolderWords& words_;
  const std::string sorted_name_;
  std::set<std::string> years_with_months_;
};

}  // namespace quorva::without_model
