// Hands addresses to the person's browser or mail program.
#pragma once

#include <string>
#include <string_view>

#include "base/phrase.h"

namespace quorva {

inline constexpr Phrase kWrongAddress{"address.wrong", "Only web and mail addresses can be opened.",
                                      Fixed("Failed to open URL: only web and mail addresses can be opened")};
inline constexpr Phrase kNothingOpensIt{"address.nothing_opens_it", "No program on this computer opens it"};
inline constexpr Phrase kAddressNotOpened{"address.not_opened", "The page could not be opened: {cause}",
                                          Fixed("Failed to open URL: {cause}")};

// Takes web addresses and "mailto:" only, returns once the other program was started. Throws Error.
void open_url(const std::string& address);

// Asks the desktop to open an address or a file with the person's program for it. Takes seconds where that
// program stays in the foreground. Throws Error.
void open_with_usual_program(const std::string& address_or_path);

// What of an address may stand in a log: scheme and host, never a path or a name.
std::string loggable_address(std::string_view address);

}  // namespace quorva
