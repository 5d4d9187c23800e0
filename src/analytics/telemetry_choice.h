// Whether the person lets the program tell how it is used.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace quorva {

// `setting` is what "privacy_telemetry_opt_in" holds: "false|2026-03-01T09:30:00Z". Whoever was never asked
// has agreed, but in Europe.
bool is_telemetry_wanted(const std::optional<std::string>& setting);

bool is_european_time_zone();  // Of this system; false when it does not tell.

}  // namespace quorva
