// When, where and with which camera a photo was taken: a few values of three directories in its EXIF block,
// which has the form of a TIFF file. We read it ourselves, since libraries read all that a file names, and a
// hostile one names gigabytes.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "documents/facts/byte_source.h"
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

struct TiffFacts {
  ExifSummary exif;
  std::optional<uint32_t> width;  // Of the first picture in it.
  std::optional<uint32_t> height;
  bool is_turned = false;  // To be seen upright, the picture must be turned.
};

bool begins_like_tiff(std::string_view bytes);  // Raw photos do, too.
TiffFacts read_tiff(const ByteSource& tiff);    // What can't be understood is absent.

}  // namespace quorva
