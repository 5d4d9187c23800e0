// Where the list of Spaces lies: spaces.json, and beside it space_paths.json, which only tells other programs
// the folders. For one thread at a time.
#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "base/phrase.h"
#include "spaces/list/space.h"

namespace quorva::spaces {

inline constexpr Phrase kListNotSaved{"spaces.list_not_saved",
                                      "Quorva could not save your list of folders: {cause}",
                                      Fixed("Failed to write spaces file: {cause}")};

// Nothing adds such entries. Those that a file holds are kept as long as their Space.
struct SpaceLog {
  uint64_t timestamp = 0;
  std::string action;
  std::string details;
  std::vector<std::string> files;
  static const json::Record record;
};

struct SavedSpaceData {
  std::map<std::string, Space> spaces;  // Both by the id of the Space.
  std::map<std::string, std::vector<SpaceLog>> logs;
  static const json::Record record;
};

class SpacesFile {
 public:
  explicit SpacesFile(const std::filesystem::path& data_folder);

  // Empty when the file is missing or can't be understood. Of Spaces that share a folder the newest stays.
  // Throws Error when the disk fails.
  SavedSpaceData load_spaces();
  // Whole or not at all; throws kListNotSaved. A file that could not be understood is kept aside first.
  void save_spaces(const SavedSpaceData& data);

 private:
  bool holds(const std::string& text) const;
  void write_space_paths(const SavedSpaceData& data) const;

  const std::filesystem::path file_;
  bool is_damaged_ = false;
};

}  // namespace quorva::spaces
