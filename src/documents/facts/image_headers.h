// Finds the size and the EXIF block in a picture's file: JPEG, TIFF and the raw forms, PNG, WebP, HEIF, AVIF,
// GIF and BMP. Its first bytes tell which it is. No library does it: each decoder knows its own format alone,
// and reads far more of a stranger's file than the header.
#pragma once

#include <cstdint>

#include "documents/facts/byte_source.h"

namespace quorva {

struct ImageHeader {
  uint32_t width = 0;  // 0 when it isn't told.
  uint32_t height = 0;
  ByteSource exif = nullptr;  // Reads from the file.
  bool is_tiff = false;       // Then the block is all of the file, and tells the size itself.
};

ImageHeader read_image_header(const FileDescriptor& file);  // Throws Error when the disk fails.

}  // namespace quorva
