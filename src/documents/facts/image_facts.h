// What a picture's file tells beside the picture: its size, and when, where and with which camera it was
// taken. Nothing is ever decoded, and what can't be read is absent.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>

#include "json/record.h"

namespace quorva {

struct ExifSummary {
  std::optional<std::string> camera_make;
  std::optional<std::string> camera_model;
  std::optional<std::string> datetime_original;  // "2019-06-21 08:15:00", or as the camera wrote it.
  std::optional<double> gps_latitude;            // In degrees; south and west are negative.
  std::optional<double> gps_longitude;
  std::optional<uint32_t> pixel_width;
  std::optional<uint32_t> pixel_height;
  static const json::Record record;
};
ExifSummary read_exif(const std::filesystem::path& file);

struct ImageFacts {
  ExifSummary exif;
  // Of the picture that the file holds. A raw photo tells only that of its small preview.
  std::optional<uint32_t> width;
  std::optional<uint32_t> height;
};
ImageFacts read_image_facts(const std::filesystem::path& file);

}  // namespace quorva
