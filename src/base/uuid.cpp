#include "base/uuid.h"

#include <fmt/format.h>
#include <sys/random.h>

#include <cstdint>
#include <stdexcept>

namespace quorva {

std::string new_uuid() {
  uint64_t bits[2];
  // So few bytes come whole or, before the system has any randomness, later.
  if (getrandom(bits, sizeof bits, 0) != sizeof bits)
    throw std::runtime_error("the system has no randomness");
  constexpr uint64_t kVersion4 = 0x4000;
  constexpr uint64_t kVariant = uint64_t{0b10} << 62;
  const uint64_t high = (bits[0] & ~uint64_t{0xf000}) | kVersion4;
  const uint64_t low = (bits[1] & ~(uint64_t{0b11} << 62)) | kVariant;
  return fmt::format("{:08x}-{:04x}-{:04x}-{:04x}-{:012x}", high >> 32, high >> 16 & 0xffff, high & 0xffff,
                     low >> 48, low & 0xffff'ffff'ffff);
}

}  // namespace quorva
