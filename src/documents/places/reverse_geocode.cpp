#include "documents/places/reverse_geocode.h"

#include <algorithm>

#include "base/text.h"
#include "documents/places/borders.h"
#include "documents/places/countries.h"
#include "documents/places/towns.h"

namespace quorva {
namespace {

std::string_view table(std::string_view path) {
  const EmbeddedFile& file = *std::ranges::find(place_tables(), path, &EmbeddedFile::path);
  return {file.begin, file.end};
}

}  // namespace

std::optional<PlaceName> reverse_geocode(Coordinates point) {
  if (!point.is_on_earth() || point == Coordinates()) return std::nullopt;
  static const Borders borders(table("/borders.tsv"));
  const auto code = borders.country_at(point);
  const auto country = code ? country_name_for_code(*code) : std::nullopt;
  if (!country) return std::nullopt;

  static const std::vector<Town> towns = load_town_list(table("/places.tsv"));
  const auto [town, region] = choose_town(towns, *code, point);
  PlaceName place{std::string(*country), std::nullopt, std::nullopt};
  if (town) place.city = town->name;
  if (!trim(region).empty()) place.region = region;
  return place;
}

}  // namespace quorva
