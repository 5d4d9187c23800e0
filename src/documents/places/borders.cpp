/*
 * Finds the country whose area holds a point. The constructor parses the text once into rings of
 * corners, with a bounding box for each area; country_at() then asks the areas in the order of
 * their lines, and the first that contains the point wins. Latitude and longitude are treated as
 * flat coordinates.
 */
#include "documents/places/borders.h"

#include <algorithm>
#include <span>

#include "base/number_text.h"
#include "base/text.h"

namespace quorva {
namespace {

std::vector<Coordinates> parse_ring(std::string_view text) {
  const std::vector<std::string_view> numbers = split(text, ' ');
  std::vector<Coordinates> ring;
  for (size_t i = 0; i + 1 < numbers.size(); i += 2) {
    ring.push_back(
        {parse_number<double>(numbers[i]).value_or(0), parse_number<double>(numbers[i + 1]).value_or(0)});
  }
  return ring;
}

// Whether the way from the point due east crosses this edge.
bool crosses(Coordinates point, Coordinates from, Coordinates to) {
  // Counting one end as above and the other as not makes a corner at the point's own latitude
  // count once where a ring passes through it. It also drops level edges, which would divide by
  // zero below.
  if ((from.latitude > point.latitude) == (to.latitude > point.latitude)) return false;
  const double share = (point.latitude - from.latitude) / (to.latitude - from.latitude);
  // For the point 5, 2 and an edge from 0, 4 to 10, 8 the share is 0.5 and the crossing lies at
  // longitude 6, east of 2: crossed.
  return point.longitude < from.longitude + share * (to.longitude - from.longitude);
}

}  // namespace

Borders::Borders(std::string_view text) {
  for (const std::string_view line : split(text, '\n')) {
    const std::vector<std::string_view> columns = split(line, '\t');
    if (columns.size() < 2) continue;
    Area& area = areas_.emplace_back(Area{columns[0]});
    for (const std::string_view ring : std::span(columns).subspan(1)) area.rings.push_back(parse_ring(ring));
    // The outline alone sets the box, since holes lie within it. The box starts inside out, so the
    // first corner replaces all its limits.
    for (const auto& [latitude, longitude] : area.rings.front()) {
      area.south_west = {std::min(area.south_west.latitude, latitude),
                         std::min(area.south_west.longitude, longitude)};
      area.north_east = {std::max(area.north_east.latitude, latitude),
                         std::max(area.north_east.longitude, longitude)};
    }
  }
}

// From inside, an odd number of edges is crossed. A hole adds one, so its points lie outside.
bool Borders::Area::contains(Coordinates point) const {
  if (point.latitude < south_west.latitude || point.latitude > north_east.latitude ||
      point.longitude < south_west.longitude || point.longitude > north_east.longitude) {
    return false;
  }
  bool is_inside = false;
  for (const std::vector<Coordinates>& ring : rings) {
    // The remainder joins the last corner to the first, so a ring closes by itself.
    for (size_t i = 0; i < ring.size(); ++i)
      is_inside ^= crosses(point, ring[i], ring[(i + 1) % ring.size()]);
  }
  return is_inside;
}

std::optional<std::string_view> Borders::country_at(Coordinates point) const {
  const auto found = std::ranges::find_if(areas_, [&](const Area& area) { return area.contains(point); });
  return found == areas_.end() ? std::nullopt : std::optional(found->country);
}

}  // namespace quorva
