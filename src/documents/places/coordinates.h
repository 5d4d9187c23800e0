// A point on the earth, in degrees. South and west are negative.
#pragma once

#include <cmath>

namespace quorva {

struct Coordinates {
  double latitude = 0;
  double longitude = 0;

  bool is_on_earth() const { return std::abs(latitude) <= 90 && std::abs(longitude) <= 180; }
  bool operator==(const Coordinates&) const = default;
};

}  // namespace quorva
