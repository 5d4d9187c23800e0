// International bank account numbers (IBAN): two letters for the country, two check digits, and the account.
#pragma once

#include <cstddef>
#include <string_view>

namespace quorva {

// How many bytes of the text's beginning are one, with or without gaps between its groups; 0 when none is.
size_t iban_in_front(std::string_view text);

}  // namespace quorva
