// Bytes that are read by their place, a few at a time: of a file, of a range in it, or of memory. A file is
// never mapped, so one that is rewritten meanwhile only gives fewer bytes.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <string>
#include <utility>

#include "base/binary.h"
#include "os/regular_file.h"

namespace quorva {

// Fewer bytes at the end. Throws Error when the disk fails.
using ByteSource = std::function<std::string(uint64_t place, size_t count)>;

// The file must outlive it.
inline ByteSource bytes_of(const FileDescriptor& file, uint64_t begin = 0, uint64_t size = UINT64_MAX) {
  return [&file, begin, size](uint64_t place, size_t count) {
    return place < size ? read_at(file, begin + place, std::min<uint64_t>(count, size - place)) : "";
  };
}

inline ByteSource bytes_of(std::string bytes) {
  return [bytes = std::move(bytes)](uint64_t place, size_t count) {
    return std::string(slice(bytes, place, count));
  };
}

}  // namespace quorva
