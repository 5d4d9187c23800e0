/*
 * Hashes a text to 64 bits through OpenSSL's one-call MAC interface, with the rounds of SipHash
 * set by hand.
 */
#include "base/siphash.h"

#include <openssl/core_names.h>
#include <openssl/evp.h>
#include <openssl/params.h>

#include <bit>

#include "base/error.h"

namespace quorva {

uint64_t siphash_1_3(std::string_view text) {
  // The eight result bytes are written straight into `hash`, so another byte order would give
  // another number for the same text.
  static_assert(std::endian::native == std::endian::little);
  unsigned int compression_rounds = 1;
  unsigned int final_rounds = 3;
  // The size must be asked for, as OpenSSL's SipHash gives 16 bytes by default.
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
    throw ProgramError("The system's cryptography library has no SipHash.");
  }
  return hash;
}

}  // namespace quorva
