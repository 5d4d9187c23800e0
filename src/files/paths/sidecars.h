// Files that belong to another one and are named after it: "Film.en.srt", "IMG_5.xmp", "IMG_5.jpg.xmp".
// These functions know names only; files/move/file_groups knows what lies side by side.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/phrase.h"

namespace quorva {

// Why it stays, or goes along.
inline constexpr Phrase kBelongsTo{"sort.belongs_to", "Belongs to {file}"};

struct Sidecar {
  std::string_view extensions;
  std::array<std::string_view, 3> owners;  // Of which kinds its file can be, the likeliest first. Or any.
  bool is_part = false;                    // Parted from it, either is worthless or lost its edits.
};

// Nothing for any other file.
const Sidecar* sidecar_of(std::string_view name);

bool is_part(std::string_view name);
bool may_have_parts(std::string_view name);  // Files of that kind.
// Cameras write several images of one shot, such as "IMG_5.cr2" and "IMG_5.jpg". The one with the lowest
// order leads, as for their edits. Nothing for other files.
std::optional<size_t> order_in_shot(std::string_view name);

// What its file may be called, with or without its extension, the longest first: "a.jpg" and "a" for
// "a.jpg.xmp".
std::vector<std::string_view> names_of_owner(std::string_view sidecar);

// How likely it is that the first belongs to the second: nothing if it doesn't, and 0 for the likeliest.
std::optional<size_t> bond(std::string_view sidecar, std::string_view file);

// What a sidecar shall be called once its file has a new name.
std::string name_beside(std::string_view sidecar, std::string_view file, std::string_view new_name);

}  // namespace quorva
