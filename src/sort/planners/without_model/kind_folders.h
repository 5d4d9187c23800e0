// Folders for the kinds of files, where any folders may be made: "Documents", or "Images/2019" when there are
// many. Folders that are there already and mean the same are used.
#pragma once

#include <array>
#include <functional>
#include <map>
#include <span>
#include <string>

#include "sort/planners/without_model/file_to_place.h"
#include "sort/planners/without_model/sorted_folder.h"
#include "sort/prepare/file_kinds.h"
#include "sort/prepare/plain_wish.h"

namespace quorva::without_model {

// What the folder for a kind is called.
std::string_view name_of_kind(FileKind kind, const FolderWords& words, const SortedFolder& sorted);

// Whether there are so many files of the kind, from several years, that one folder would be too full.
bool needs_years(FileKind kind, std::span<const FileToPlace> files);

class KindFolders {
 public:
  KindFolders(std::span<const FileToPlace> files, const SortedFolder& sorted, Dates dates,
              const FolderWords& words);

  Place place_of(const FileToPlace& file) const;

 private:
  struct Folder {
    std::string name;
    bool has_years = false;
  };
  const FolderWords& words_;
  const bool with_months_;
  std::array<Folder, kFileKinds> folders_;
  std::map<std::string, std::string, std::less<>> type_folders_;  // "pdf": "PDFs"
};

}  // namespace quorva::without_model
