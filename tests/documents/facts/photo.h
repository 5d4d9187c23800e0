// Photos for tests: a JPEG file without a picture, but with all that a camera writes beside it.
#pragma once

#include <exiv2/exiv2.hpp>

#include <filesystem>
#include <map>
#include <string>
#include <string_view>

namespace quorva {

// 37 pixels wide and 21 high.
inline constexpr std::string_view kPhoto(
    "\xff\xd8"
    "\xff\xc0\x00\x0b\x08\x00\x15\x00\x25\x01\x01\x11\x00"
    "\xff\xda\x00\x08\x01\x01\x00\x00\x3f\x00"
    "\xff\xd9",
    27);

// {"Exif.Image.Make", "Canon"}
inline void write_exif(const std::filesystem::path& photo, const std::map<std::string, std::string>& values) {
  const auto image = Exiv2::ImageFactory::open(photo.native());
  image->readMetadata();
  for (const auto& [key, value] : values) image->exifData()[key] = value;
  image->writeMetadata();
}

}  // namespace quorva
