// SipHash-1-3 with a key of zeros: a short hash that is the same in every run and on every machine.
#pragma once

#include <cstdint>
#include <string_view>

namespace quorva {

uint64_t siphash_1_3(std::string_view text);

}  // namespace quorva
