// How a person tags: for each tag of a folder, what the files that carry it are like.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/phrase.h"
#include "db/engine/database.h"
#include "json/record.h"

namespace quorva {

struct TagProfile {
  using Distribution =
      std::vector<std::pair<std::string, uint64_t>>;  // With counts of files, the most first.

  std::string tag_name;
  std::optional<uint8_t> color;  // Tags have none on this system.
  uint64_t file_count = 0;
  std::vector<std::string> sample_paths;
  std::vector<std::string> sample_filenames;
  Distribution mime_distribution;
  Distribution keyword_distribution;
  uint64_t avg_size = 0;
  std::pair<uint64_t, uint64_t> size_range;
  static const json::Record record;
};

struct TagCorpus {
  std::string source_folder;
  int64_t built_at = 0;  // In seconds since 1970.
  std::vector<TagProfile> tags;
  uint64_t total_tagged_files = 0;
  uint64_t total_files_seen = 0;
  static const json::Record record;
};

inline constexpr Phrase kTagFolderGone{"tag_library.folder_gone", "There is no folder {folder}.",
                                       Fixed("Folder does not exist: {folder}")};
inline constexpr Phrase kTagsOfNoFolder{"tag_library.no_folder", "{folder} is not a folder.",
                                        Fixed("build_tag_corpus: not a directory: {folder}")};

// Looks at the folder's files, and stores the corpus in place of the last one. Throws Error.
TagCorpus build_tag_corpus(Database& database, const std::string& folder, uint32_t max_depth);
// Its totals aren't stored: both are the sum of the tags' counts.
std::optional<TagCorpus> get_tag_corpus(const Connection& db, const std::string& folder);

// What a profile and a file are compared by.
std::vector<std::string> filename_keywords(std::string_view name);
std::optional<std::string_view> office_mime_for_tags(std::string_view name);

}  // namespace quorva
