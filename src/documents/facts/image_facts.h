// What a picture's file tells beside the picture: its size, and its EXIF values. Nothing is ever decoded, the
// work is bounded whatever the file says, and what can't be read is absent.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>

#include "documents/facts/exif.h"

namespace quorva {

struct ImageFacts {
  ExifSummary exif;
  // Of the picture that the file holds; both or none. A raw photo tells only that of its small preview.
  std::optional<uint32_t> width;
  std::optional<uint32_t> height;
  bool is_turned = false;  // It lies on its side or head, and EXIF says how to turn it.
};
ImageFacts read_image_facts(const std::filesystem::path& file);

ExifSummary read_exif(const std::filesystem::path& file);

// Whether both are of one shot, such as a raw file and its JPEG. Nothing when they don't tell.
std::optional<bool> are_of_one_shot(const std::filesystem::path& photo, const std::filesystem::path& other);

}  // namespace quorva
