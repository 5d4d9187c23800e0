#include "db/engine/machine_key.h"

#include <fmt/format.h>
#include <openssl/core_names.h>
#include <openssl/evp.h>
#include <openssl/params.h>

#include <bit>
#include <cstdint>

#include "base/error.h"
#include "os/machine_identity.h"

namespace quorva {
namespace {

// Databases are encrypted with what comes out of these two. They can never change.
constexpr std::string_view kFirstLabel = "quorva-database-key1";
constexpr std::string_view kSecondLabel = "quorva-database-key-part-2";

uint64_t siphash_1_3(const std::string& text) {
  static_assert(std::endian::native == std::endian::little);
  unsigned int compression_rounds = 1;
  unsigned int final_rounds = 3;
  size_t size = sizeof(uint64_t);
  const OSSL_PARAM params[] = {
      OSSL_PARAM_construct_size_t(OSSL_MAC_PARAM_SIZE, &size),
      OSSL_PARAM_construct_uint(OSSL_MAC_PARAM_C_ROUNDS, &compression_rounds),
      OSSL_PARAM_construct_uint(OSSL_MAC_PARAM_D_ROUNDS, &final_rounds),
      OSSL_PARAM_construct_end(),
  };
  const unsigned char zero_keys[16] = {};
  uint64_t hash = 0;
  if (!EVP_Q_mac(nullptr, OSSL_MAC_NAME_SIPHASH, nullptr, nullptr, params, zero_keys, sizeof zero_keys,
                 reinterpret_cast<const unsigned char*>(text.data()), text.size(),
                 reinterpret_cast<unsigned char*>(&hash), sizeof hash, nullptr)) {
    throw Error("The key of the database could not be made.");
  }
  return hash;
}

}  // namespace

std::string derive_machine_key() {
  const uint64_t first = siphash_1_3(machine_identity().append(kFirstLabel));
  const std::string first_bytes(reinterpret_cast<const char*>(&first), sizeof first);
  const uint64_t second = siphash_1_3(first_bytes + std::string(kSecondLabel));
  return fmt::format("{:016x}{:016x}", first, second);
}

}  // namespace quorva
