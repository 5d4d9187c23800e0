// The language of the system, as the environment names it: "de_AT.UTF-8". Empty when nothing is set.
#pragma once

#include <string>

namespace quorva {

std::string preferred_system_language();

}  // namespace quorva
