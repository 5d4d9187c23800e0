/*
 * Finds boxes by type, in memory with take_box and find_child_box, or in a file with read_top_box.
 * Both ways check each size in sizes_of first, so a box never reaches past its container and each
 * step moves forward by at least 8 bytes.
 */
#include "documents/facts/boxes.h"

#include "base/binary.h"
#include "os/regular_file.h"

namespace quorva {
namespace {

// Bounds the reads for a file that consists of countless tiny boxes.
constexpr int kMostTopBoxes = 4096;
constexpr uint64_t kLargestPayload = 64 * 1024 * 1024;
constexpr size_t kTypeBytes = 4;

struct BoxSizes {
  uint64_t header;
  uint64_t whole;
};

// `room` is what is left of the box's container.
std::optional<BoxSizes> sizes_of(std::string_view box, uint64_t room) {
  // A size of 0 means all that is left; 1 means that the real size follows as 64 bits, which makes
  // the header 16 bytes long.
  BoxSizes sizes{8, big_endian<uint32_t>(box, 0)};
  if (sizes.whole == 0)
    sizes.whole = room;
  else if (sizes.whole == 1)
    sizes = {16, big_endian<uint64_t>(box, 8)};
  // The lower bound keeps `whole - header` from wrapping below zero: a 64-bit size of 12 is
  // refused, as its header alone takes 16.
  return sizes.whole >= sizes.header && sizes.whole <= room ? std::optional(sizes) : std::nullopt;
}

}  // namespace

std::optional<Box> take_box(std::string_view& rest) {
  const auto sizes = sizes_of(rest, rest.size());
  if (!sizes) return std::nullopt;
  // Both views point into the caller's bytes. `rest` moves on only when a box was found.
  const Box box{slice(rest, 4, kTypeBytes), slice(rest, sizes->header, sizes->whole - sizes->header)};
  rest.remove_prefix(sizes->whole);
  return box;
}

std::string_view find_child_box(std::string_view boxes, std::string_view path) {
  while (const auto box = take_box(boxes)) {
    if (!path.starts_with(box->type)) continue;
    // For "mdia/minf" the first "mdia" is entered with "minf" as the new path. If that one lacks
    // it, later "mdia" boxes are not tried.
    return path.size() == kTypeBytes ? box->payload
                                     : find_child_box(box->payload, path.substr(kTypeBytes + 1));
  }
  return {};
}

std::string read_top_box(const FileDescriptor& file, std::string_view type) {
  const uint64_t end = size_of(file);
  uint64_t place = 0;
  for (int i = 0; i < kMostTopBoxes; ++i) {
    // 16 bytes cover the longer form of the header.
    const std::string header = read_at(file, place, 16);
    const auto sizes = sizes_of(header, end - place);
    if (!sizes) break;
    if (slice(header, 4, kTypeBytes) == type) {
      const uint64_t size = sizes->whole - sizes->header;
      // A payload above the limit gives the same empty text as a missing box.
      return size <= kLargestPayload ? read_at(file, place + sizes->header, size) : "";
    }
    place += sizes->whole;
  }
  return "";
}

}  // namespace quorva
