// Dates as models copy them out of documents.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace quorva {

bool is_iso_date(std::string_view text);

// "2025-01-05" for "Jan 5, 2025", "5 January 2025", "01/05/2025" and the like; a month gives its first day.
std::optional<std::string> to_iso_date(std::string_view text);

}  // namespace quorva
