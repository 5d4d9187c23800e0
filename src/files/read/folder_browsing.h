// Looks into folders for pages that show them. These throw Error when the folder can't be read; what can't be
// read in it is left out. Links to folders are never entered.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "base/phrase.h"
#include "db/engine/database.h"
#include "db/index/file_mentions.h"
#include "json/record.h"

namespace quorva {

struct DirectoryEntry {
  std::string name;
  std::string path;
  bool is_directory = false;
  uint64_t size = 0;
  std::optional<std::string> modified;  // "2026-03-01T09:30:00+00:00"
  std::optional<std::string> extension;
  std::vector<EntityTag> entities;  // What the file mentions.
  static const json::Record record;
};

inline constexpr Phrase kFolderUnresolved{"folder.unresolved", "The folder can’t be found: {cause}",
                                          Fixed("Failed to canonicalize path: {cause}")};

// Folders first.
std::vector<DirectoryEntry> browse_directory(Database& database, const std::filesystem::path& folder,
                                             bool show_hidden);

// The folders below it, as "Letters/2024". A depth of 1 tells only those that lie in the folder itself.
std::vector<std::string> list_folder_tree(const std::filesystem::path& folder, uint32_t max_depth,
                                          size_t max_entries);

std::vector<std::string> list_top_level_subdirs(const std::filesystem::path& folder, bool show_hidden);

}  // namespace quorva
