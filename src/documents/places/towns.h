// The towns of the world, and which of them a point is said to lie in.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "documents/places/coordinates.h"

namespace quorva {

struct Town {
  Coordinates place;
  uint32_t population = 0;
  std::string_view country;  // Its code.
  std::string_view name;
  std::string_view region;       // May be empty.
  std::string_view other_names;  // "Venezia Venedig Venise"
};

// From lines of latitude, longitude, population, country, name, region and other names, with tabs between.
// Lines of another form are skipped. The towns are sorted by latitude, and point into the text.
std::vector<Town> load_town_list(std::string_view text);

struct TownChoice {
  const Town* town = nullptr;  // None when the point lies far from all.
  std::string_view region;     // Then that of the nearest, unless it is very far.
};
// Among the towns of that country a larger one counts as nearer, and a suburb gives way to its city.
TownChoice choose_town(std::span<const Town> towns, std::string_view country, Coordinates point);

}  // namespace quorva
