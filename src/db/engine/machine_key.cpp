#include "db/engine/machine_key.h"

#include <fmt/format.h>

#include <cstdint>

#include "base/siphash.h"
#include "os/machine_identity.h"

namespace quorva {
namespace {

// Databases are encrypted with what comes out of these two. They can never change.
constexpr std::string_view kFirstLabel = "quorva-database-key1";
constexpr std::string_view kSecondLabel = "quorva-database-key-part-2";

}  // namespace

std::string derive_machine_key() {
  const uint64_t first = siphash_1_3(machine_identity().append(kFirstLabel));
  const std::string first_bytes(reinterpret_cast<const char*>(&first), sizeof first);
  const uint64_t second = siphash_1_3(first_bytes + std::string(kSecondLabel));
  return fmt::format("{:016x}{:016x}", first, second);
}

}  // namespace quorva
