// Files that belong to another one and are named after it: "Film.en.srt", "IMG_5.xmp", "IMG_5.jpg.xmp".
#pragma once

#include <filesystem>
#include <string_view>

namespace quorva {

struct Sidecar {
  std::string_view extensions;
  std::string_view owner;  // How the MIME type of its file begins, where several files share a stem.
  bool is_part = false;    // Either is worthless alone.
};
inline constexpr int kMostSidecarEndings = 3;  // "Film.en.forced.srt"

// By its name alone. Nothing for any other file.
const Sidecar* sidecar_of(const std::filesystem::path& file);

}  // namespace quorva
