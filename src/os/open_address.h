// Hands addresses to the person's browser or mail program.
#pragma once

#include <string>
#include <string_view>

namespace quorva {

// Takes web addresses and "mailto:" only, returns once the other program was started. Throws Error.
void open_url(const std::string& address);

// What of an address may stand in a log: scheme and host, never a path or a name.
std::string loggable_address(std::string_view address);

}  // namespace quorva
