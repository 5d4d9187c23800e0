// What is known about one file without an index: its name, size and times, its kind, and what a photo or a
// video tells about itself.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "json/record.h"
#include "os/file_facts.h"

namespace quorva {

// Times are whole seconds since 1970, written as text; "0" when there is none or it lies before.
struct FileMetadata {
  std::string name;
  std::string extension;  // With its dot and in its own letter case: ".PDF"
  uint64_t size = 0;
  std::string path;
  std::string created_at;
  std::string modified_at;
  std::optional<std::string> accessed_at;
  std::optional<std::string> mime_type;
  std::optional<std::string> content_preview;  // The first words, without personal numbers.
  std::optional<std::string> color_label;
  std::optional<uint32_t> image_width;
  std::optional<uint32_t> image_height;
  std::optional<uint32_t> video_width;
  std::optional<uint32_t> video_height;
  std::optional<std::string> camera_make;
  std::optional<std::string> camera_model;
  std::optional<std::string> exif_datetime_original;
  std::optional<double> exif_gps_latitude;
  std::optional<double> exif_gps_longitude;
  std::optional<std::string> exif_location_city;
  std::optional<std::string> exif_location_state;
  std::optional<std::string> exif_location_country;
  std::vector<std::string> finder_tags;
  std::optional<std::string> belongs_to;  // The photo whose edits it holds, or the like.
  static const json::Record record;
};

// All that the file tells, of which only the beginning is read. Throws Error when there is no such file.
FileMetadata read_file_info(const std::filesystem::path& file);

// Only what its folder tells: neither its tags nor anything inside it.
FileMetadata file_info_from_outside(const std::filesystem::path& file, const FileDetails& details);

// As lists of many files have it: the kind is told by the name, and only photos and videos are opened.
FileMetadata file_entries_for_sorting(const std::filesystem::path& file, const FileDetails& details);

}  // namespace quorva
