// The boxes that MP4 and QuickTime videos and HEIF and AVIF photos are made of (ISO base media file format):
// a size, a type of four bytes, and a payload that may hold more boxes. One whose size cannot be ends the
// walk.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "os/file_descriptor.h"

namespace quorva {

struct Box {
  std::string_view type;
  std::string_view payload;
};
std::optional<Box> take_box(std::string_view& rest);

// The payload of the first of that type; empty when there is none. "mdia/minf" goes down two levels.
std::string_view find_child_box(std::string_view boxes, std::string_view path);

// The same among a file's boxes, of which only the headers are read. Throws Error when the disk fails.
std::string read_top_box(const FileDescriptor& file, std::string_view type);

}  // namespace quorva
