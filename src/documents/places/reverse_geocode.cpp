/*
 * Names the place of a point, and gathers what it is called in other languages. reverse_geocode()
 * settles the country by its borders first and then looks for a town among that country's alone.
 * all_names_of() takes such a place and adds names from ICU. Both tables are parsed once into
 * local statics, whose initialisation C++ guards against several threads.
 */
#include "documents/places/reverse_geocode.h"

#include <unicode/locid.h>
#include <unicode/strenum.h>
#include <unicode/timezone.h>
#include <unicode/tznames.h>

#include <algorithm>
#include <memory>

#include "base/text.h"
#include "documents/places/borders.h"
#include "documents/places/countries.h"
#include "documents/places/towns.h"

namespace quorva {
namespace {

std::string_view table(std::string_view path) {
  // The path must be one in place_tables(), as the result is used without a look at the end.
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

  // Stands behind the returns above, so the towns aren't loaded until a point lies in a known
  // country.
  static const std::vector<Town> towns = load_town_list(table("/places.tsv"));
  const auto [town, region] = choose_town(towns, *code, point);
  PlaceName place{std::string(*country), std::nullopt, std::nullopt};
  if (town) {
    place.city = town->name;
    place.other_names = town->other_names;
  }
  if (!trim(region).empty()) place.region = region;
  return place;
}

std::string all_names_of(const PlaceName& place) {
  std::string names = place.city.value_or("") + ' ' + place.region.value_or("") + ' ' + place.country;
  if (!place.other_names.empty()) names += ' ' + place.other_names;
  // PlaceName keeps no code, so the country is found again by its name.
  const auto country = std::ranges::find(countries(), place.country, &Country::name);
  if (country == countries().end()) return names;
  const std::string code(country->code);
  UErrorCode error = U_ZERO_ERROR;
  const std::unique_ptr<icu::StringEnumeration> zones(icu::TimeZone::createTimeZoneIDEnumeration(
      UCAL_ZONE_TYPE_CANONICAL_LOCATION, code.c_str(), nullptr, error));
  icu::UnicodeString city;  // Its time zone: "Europe/Lisbon".
  // English must come first: the zones are gone through once, in that round, and their English
  // city names are compared with place.city. The zone found then serves the other languages.
  for (const char* language : {"en", "de", "es", "fr", "ko", "zh"}) {
    icu::UnicodeString name;
    // The space is added first, and names itself is then handed on for toUTF8String() to append
    // to.
    icu::Locale("", code.c_str()).getDisplayCountry(language, name).toUTF8String(names += ' ');
    const std::unique_ptr<icu::TimeZoneNames> cities(icu::TimeZoneNames::createInstance(language, error));
    while (const icu::UnicodeString* zone =
               U_SUCCESS(error) && city.isEmpty() ? zones->snext(error) : nullptr) {
      std::string english;
      if (cities->getExemplarLocationName(*zone, name).toUTF8String(english) == place.city) city = *zone;
    }
    // An ICU failure stays in error, so later rounds add the country's name but no city.
    if (U_SUCCESS(error) && !city.isEmpty())
      cities->getExemplarLocationName(city, name).toUTF8String(names += ' ');
  }
  return names;
}

}  // namespace quorva
