// The names of the place at which a photo was taken, without any network. The two tables are built into the
// program (see script/place-tables.mjs) and loaded at the first call. Any thread may call.
#pragma once

#include <optional>
#include <span>
#include <string>

#include "base/embedded_file.h"
#include "documents/places/coordinates.h"

namespace quorva {

struct PlaceName {
  std::string country;
  std::optional<std::string> city;
  std::optional<std::string> region;
  std::string other_names = {};  // Of the city, in other languages.
};

// Nothing on the open sea, and for 0, 0, which cameras write when they found no place.
std::optional<PlaceName> reverse_geocode(Coordinates point);

// With those that people of other languages use: "Lisbon Lissabon Lisboa".
std::string all_names_of(const PlaceName& place);

std::span<const EmbeddedFile> place_tables();  // "/borders.tsv" and "/places.tsv"

}  // namespace quorva
