/*
 * Decides on telemetry from the stored choice or, where there is none, from the time zone of the
 * system.
 */
#include "analytics/telemetry_choice.h"

#include <unicode/timezone.h>

#include <algorithm>
#include <array>
#include <memory>

namespace quorva {

bool is_telemetry_wanted(const std::optional<std::string>& setting) {
  if (!setting) return !is_european_time_zone();
  // Without a '|', the whole text is compared. Anything but "false" counts as agreement.
  return std::string_view(*setting).substr(0, setting->find('|')) != "false";
}

bool is_european_time_zone() {
  constexpr auto kEuropeanIslands = std::to_array<std::string_view>(
      {"Atlantic/Azores", "Atlantic/Canary", "Atlantic/Madeira", "Atlantic/Faroe", "Atlantic/Reykjavik"});
  // The caller owns the zone that ICU returns.
  const std::unique_ptr<icu::TimeZone> zone(icu::TimeZone::detectHostTimeZone());
  icu::UnicodeString id;
  std::string name;
  if (zone) zone->getID(id).toUTF8String(name);
  return name.starts_with("Europe/") || std::ranges::find(kEuropeanIslands, name) != kEuropeanIslands.end();
}

}  // namespace quorva
