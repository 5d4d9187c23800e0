// What a QuickTime or MP4 video tells without being decoded: its size, and where a phone recorded it.
// No library does it: those for videos bring all their decoders for a few numbers in a table.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string_view>

#include "documents/places/coordinates.h"

namespace quorva {

struct VideoMetadata {
  struct DisplaySize {
    uint32_t width = 0;  // As it is shown: after the rotation.
    uint32_t height = 0;
    int rotation = 0;  // 0, 90, 180 or 270 degrees.
    bool operator==(const DisplaySize&) const = default;
  };

  std::optional<DisplaySize> size;
  std::optional<Coordinates> location;
};

// Never fails: what can't be read is absent, and files of other extensions aren't opened.
VideoMetadata read_video_metadata(const std::filesystem::path& file);

std::optional<Coordinates> iso6709_to_coordinates(std::string_view text);  // "+48.8584+002.2945/"

}  // namespace quorva
