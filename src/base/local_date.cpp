/*
 * Turns the clock's seconds into a calendar day in the computer's time zone.
 */
#include "base/local_date.h"

#include <fmt/chrono.h>

#include <ctime>

#include "base/clock.h"

namespace quorva {

std::string local_date_today() {
  return fmt::format("{:%Y-%m-%d}", fmt::localtime(static_cast<std::time_t>(unix_seconds())));
}

}  // namespace quorva
