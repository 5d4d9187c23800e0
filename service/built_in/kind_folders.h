// Folders for the kinds of files, where any folders may be made: "Documents", or "Images/2019" when there are
// many. Folders that are there already and mean the same are used.
#pragma once

#include <array>
#include <functional>
#include <map>
#include <span>
#include <string>

#include "service/built_in/file_kinds.h"
#include "service/built_in/file_to_place.h"
#include "service/built_in/sort_questions.h"

namespace quorva::service {

// What the folder for a kind is called. Those that are there already count in their order.
std::string_view name_of_kind(FileKind kind, const PlanWords& words, std::string_view sorted_folder,
                              std::span<const std::string_view> known_folders);

// Whether there are so many files of the kind, from several years, that one folder would be too full. These
// may be a part of all files: the rest is taken to be like them.
bool needs_years(FileKind kind, std::span<const FileToPlace> files, uint64_t all_files);

class KindFolders {
 public:
  KindFolders(const PlaceQuestion& question, std::span<const FileToPlace> files);

  Place place_of(const FileToPlace& file) const;

 private:
  struct Folder {
    std::string name;
    bool has_years = false;
  };
  const PlanWords& words_;
  std::array<Folder, kFileKinds> folders_;
  std::map<std::string, std::string, std::less<>> type_folders_;  // "pdf": "PDFs"
};

}  // namespace quorva::service
