// The index of known files: one row for each, with what the system and the file itself tell about it. The
// row that the search by name reads (search_index.h) is made, moved and deleted together with it.
//
// Paths are taken as they are written. What cannot be stored
// is dropped silently: the file is read again later.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "db/engine/database.h"

namespace quorva {

class Run;

// An empty space keeps the one that the row has. All that other functions write stays.
void upsert_indexed_file(const Connection& db, std::string_view path, std::string_view space_id,
                         uint64_t mtime_epoch, uint64_t file_size, int64_t extraction_version);
// A file that is known without having been read, such as a photo: its row holds what it tells about itself.
inline constexpr int64_t kNeverRead = -1;  // As extraction_version.
void note_unread_file(const Connection& db, std::string_view path, uint64_t mtime_epoch, uint64_t file_size);
// Makes its row such a one, for a file that was edited or replaced. Only its Space stays. Answers whether
// there was a row. Throws DatabaseError: else the new file would count as what the old one had said.
bool forget_what_was_read(const Connection& db, std::string_view path, uint64_t mtime_epoch,
                          uint64_t file_size);
// One whose words are in the index, but no model has seen it.
inline constexpr int64_t kWordsOnlyVersion = 0;
void remove_indexed_file(const Connection& db, std::string_view path);
void rename_indexed_path(const Connection& db, std::string_view old_path, std::string_view new_path);
void set_indexed_mtime(const Connection& db, std::string_view path, uint64_t mtime_epoch);
// Without an answer about the text layer the stored one stays.
void set_file_sensitivity(const Connection& db, std::string_view path, int64_t sensitive_flags,
                          std::optional<bool> has_text_layer, bool ocr_used);

// When the content came into being, and what says so: "exif",
// "ooxml", "pdf_info", "filename" or "filesystem".
struct ContentCreated {
  int64_t epoch = 0;
  std::string source;
};

// What a file tells about itself.
struct IndexMetadata {
  std::optional<uint32_t> img_width;
  std::optional<uint32_t> img_height;
  std::optional<int64_t> exif_taken_epoch;
  std::optional<double> gps_lat;
  std::optional<double> gps_lon;
  std::optional<std::string> camera_make;
  std::optional<std::string> camera_model;
  std::optional<int64_t> page_count;
  std::optional<int64_t> word_count;
  std::optional<std::string> doc_author;
  std::optional<std::string> doc_title;  // Of a photo: what it is, when and where it was taken.
  std::optional<std::string> mime;
  std::optional<ContentCreated> content_created;
};
// What is absent stays as it was.
void set_file_metadata(const Connection& db, std::string_view path, const IndexMetadata& metadata);

// Of its last reading. These two throw when the question fails: a file that isn't indexed is another matter.
struct IndexedVersion {
  uint64_t mtime_epoch = 0;
  int64_t extraction_version = 0;
};
std::optional<IndexedVersion> indexed_file_version(const Connection& db, std::string_view path);
std::optional<std::string> indexed_file_content_hash(const Connection& db, std::string_view path);

// The others take a failure for "nothing known".
struct IndexedFile {
  std::string path;
  uint64_t mtime_epoch = 0;
};
std::vector<IndexedFile> indexed_files_of_space(const Connection& db, std::string_view space_id);
// `space` is an id, a folder's path, or the name of one, in which letter case doesn't count. A blank one
// holds every file.
bool is_indexed_in_space(const Connection& db, std::string_view path, std::string_view space);

struct IndexedFileFacts {
  int64_t file_size = 0;
  int64_t mtime_epoch = 0;
  std::optional<int64_t> btime_epoch;
  std::optional<int64_t> img_width;
  std::optional<int64_t> img_height;
  std::optional<int64_t> content_created_epoch;
  std::optional<std::string> content_created_source;
  std::optional<int64_t> exif_taken_epoch;
  std::optional<double> gps_lat;
  std::optional<double> gps_lon;
  std::optional<std::string> camera;  // Make and model.
  std::optional<int64_t> page_count;
  std::optional<int64_t> word_count;
  std::optional<std::string> doc_author;
  std::optional<std::string> mime;
  std::optional<bool> has_text_layer;
  std::optional<int64_t> sensitive_flags;
  std::optional<std::string> download_host;
  bool was_read = false;  // Else only these facts are known.
};
std::optional<IndexedFileFacts> file_metadata_row(const Connection& db, std::string_view path);

struct FactReaders {
  std::function<IndexMetadata(const std::string& path)> whole_file;
  // For files whose bytes lie in a cloud.
  std::function<IndexMetadata(const std::string& path)> without_opening;
};
// Completes up to `most` rows below the folder whose files were never asked what they tell about themselves.
// Those that are gone are tried again another time; rows are drawn by lot, so that they never block the
// others. The lock is held only to ask and to store, never while a file is read. Answers how many it filled.
int64_t fill_missing_facts(Database& database, const std::string& folder, int64_t most,
                           const FactReaders& readers, const Run& run);
// The same for these rows, whatever is known of them.
int64_t fill_facts(Database& database, const std::vector<std::string>& paths, const FactReaders& readers,
                   const Run& run);

}  // namespace quorva
