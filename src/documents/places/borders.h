// The areas of the world's countries, with their coastal waters.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "documents/places/coordinates.h"

namespace quorva {

class Borders {
 public:
  // A line for each area: a country's code, its outline and its holes, with tabs between. Each of these is a
  // ring of corners, "latitude longitude latitude longitude …". The text must outlive it.
  explicit Borders(std::string_view text);

  std::optional<std::string_view> country_at(Coordinates point) const;  // Its code; nothing on the open sea.

 private:
  struct Area {
    std::string_view country;
    std::vector<std::vector<Coordinates>> rings = {};
    Coordinates south_west{90, 180};
    Coordinates north_east{-90, -180};

    bool contains(Coordinates point) const;
  };

  std::vector<Area> areas_;
};

}  // namespace quorva
