/*
 * Loads the table of towns and picks the one a point is said to lie in. load_town_list() leaves
 * the towns sorted by latitude, and choose_town() relies on that order, because
 * towns_by_distance() cuts out a band of latitudes by binary search. The choice weighs distance
 * against size, and the result may then give way to a larger town. Results point into the list of
 * towns, and the towns into the text, so both must outlive them.
 */
#include "documents/places/towns.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "base/number_text.h"
#include "base/text.h"

namespace quorva {
namespace {

constexpr double kFarthestTownKm = 25;
constexpr double kFarthestRegionKm = 100;

struct Candidate {
  double km;
  const Town* town;
};

std::optional<Town> parse_town(std::string_view line) {
  if (line.ends_with('\r')) line.remove_suffix(1);
  const std::vector<std::string_view> columns = split(line, '\t');
  // Region and other names may be missing, and column() then gives an empty text.
  if (columns.size() < 5 || columns[3].size() != 2) return std::nullopt;
  const auto latitude = parse_number<double>(columns[0]), longitude = parse_number<double>(columns[1]);
  const auto population = parse_number<uint32_t>(columns[2]);
  if (!latitude || !longitude || !population) return std::nullopt;
  const auto column = [&](size_t n) { return columns.size() > n ? columns[n] : std::string_view(); };
  return Town{{*latitude, *longitude}, *population, columns[3], columns[4], column(5), column(6)};
}

double latitude_of(const Town& town) {
  return town.place.latitude;
}

// The haversine formula.
double km_between(Coordinates one, Coordinates other) {
  constexpr double kRadians = 0.017453292519943295, kEarthDiameterKm = 12'742;
  const double north = std::sin((other.latitude - one.latitude) * kRadians / 2);
  const double east = std::sin((other.longitude - one.longitude) * kRadians / 2);
  const double narrowing = std::cos(one.latitude * kRadians) * std::cos(other.latitude * kRadians);
  return kEarthDiameterKm * std::asin(std::sqrt(north * north + narrowing * east * east));
}

// How far a town of that size reaches: 1 km for 10,000 people, 10 km for a million.
double radius_km(const Town& town) {
  // The floor of 1000 people gives tiny towns about 0.3 km, and keeps a population of 0 from
  // becoming a division by zero in choose_town().
  return std::sqrt(std::max(town.population, 1000u) / 10'000.0);
}

std::vector<Candidate> towns_by_distance(std::span<const Town> towns, std::string_view country,
                                         Coordinates point) {
  // Half a degree of latitude is about 55 km, so the band holds all towns within kFarthestTownKm.
  const auto begin = std::ranges::lower_bound(towns, point.latitude - 0.5, {}, latitude_of);
  const auto end = std::ranges::upper_bound(towns, point.latitude + 0.5, {}, latitude_of);
  std::vector<Candidate> candidates;
  for (const Town& town : std::span(begin, end)) {
    if (town.country == country) candidates.push_back({km_between(point, town.place), &town});
  }
  return candidates;
}

// With a suburb of 50,000 chosen, a city of 600,000 in the same region reaches about 7.7 km. If
// the point is 6 km from its centre, the city takes over, having more than three times the people.
const Town* prefer_larger_nearby_town(const std::vector<Candidate>& candidates, const Town& chosen) {
  const Town* largest = nullptr;
  for (const auto& [km, town] : candidates) {
    // In 64 bits, since three times a large population may not fit into 32.
    const bool qualifies = town->population >= uint64_t{3} * chosen.population &&
                           town->region == chosen.region && km <= radius_km(*town);
    if (qualifies && (!largest || town->population >= largest->population)) largest = town;
  }
  return largest ? largest : &chosen;
}

}  // namespace

std::vector<Town> load_town_list(std::string_view text) {
  std::vector<Town> towns;
  towns.reserve(static_cast<size_t>(std::ranges::count(text, '\n')) + 1);
  while (!text.empty()) {
    const std::string_view line = text.substr(0, text.find('\n'));
    // Takes the line break along; min() is for a last line that has none.
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    if (const auto town = parse_town(line)) towns.push_back(*town);
  }
  // A table already in order costs one check. The stable sort keeps towns of equal latitude in the
  // order of their lines.
  if (!std::ranges::is_sorted(towns, {}, latitude_of)) std::ranges::stable_sort(towns, {}, latitude_of);
  return towns;
}

TownChoice choose_town(std::span<const Town> towns, std::string_view country, Coordinates point) {
  const std::vector<Candidate> candidates = towns_by_distance(towns, country, point);
  // Plain distance decides whether there is a town or region to name at all; size comes in only
  // after that.
  const auto nearest = std::ranges::min_element(candidates, {}, &Candidate::km);
  if (nearest == candidates.end() || nearest->km > kFarthestRegionKm) return {};
  if (nearest->km > kFarthestTownKm) return {nullptr, nearest->town->region};

  const auto weighted = [](const Candidate& near) {
    // A town of 10,000 people 3 km away weighs 3, one of a million 12 km away 1.2, so the larger
    // wins. Infinity rules out towns beyond the limit; the nearest is within it, so a finite
    // weight exists.
    return near.km <= kFarthestTownKm ? near.km / radius_km(*near.town) : INFINITY;
  };
  const Town* const town =
      prefer_larger_nearby_town(candidates, *std::ranges::min(candidates, {}, weighted).town);
  return {town, town->region};
}

}  // namespace quorva
