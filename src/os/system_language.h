// The language of the system, as the environment names it: "de_AT.UTF-8". Empty when nothing is set.
#pragma once

#include <string>

namespace quorva {

std::string preferred_system_language();
bool system_dates_begin_with_month();  // "7/15/2023", not "15/07/2023".

}  // namespace quorva
