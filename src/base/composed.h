// Macs write an accent and its letter as two characters, others as one: names that look alike differ.
#pragma once

#include <string>
#include <string_view>

namespace quorva {

std::string composed(std::string_view text);  // Each accent and its letter as one character (NFC).

}  // namespace quorva
