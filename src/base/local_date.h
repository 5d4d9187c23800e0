// The day that it is where this computer stands.
#pragma once

#include <string>

namespace quorva {

std::string local_date_today();  // "2026-03-01"

}  // namespace quorva
