#include "service/accounts/passwords.h"

#include <openssl/evp.h>

#include "base/bytes.h"
#include "base/error.h"
#include "base/signatures.h"

namespace quorva::service {
namespace {

// What stands in front of every hash tells how it was made, for the day when these numbers are too small.
constexpr std::string_view kKind = "$scrypt$ln=15,r=8,p=1$";
constexpr uint64_t kWork = 1 << 15;
constexpr uint64_t kBlocks = 8;
constexpr size_t kSaltSize = 16;
constexpr size_t kHashSize = 32;
constexpr uint64_t kMostMemory =
    64 << 20;  // It needs a little more than the 32 MiB that are allowed by default.

std::string scrypt(std::string_view password, std::string_view salt) {
  std::string hash(kHashSize, '\0');
  if (!EVP_PBE_scrypt(password.data(), password.size(), reinterpret_cast<const unsigned char*>(salt.data()),
                      salt.size(), kWork, kBlocks, 1, kMostMemory,
                      reinterpret_cast<unsigned char*>(hash.data()), hash.size())) {
    throw ProgramError("The hash of a password could not be made.");
  }
  return hash;
}

}  // namespace

std::string hash_password(std::string_view password) {
  const std::string salt = random_bytes(kSaltSize);
  return std::string(kKind) + base64url(salt) + '$' + base64url(scrypt(password, salt));
}

bool is_password(std::string_view password, std::string_view hash) {
  if (!hash.starts_with(kKind)) return false;
  hash.remove_prefix(kKind.size());
  const size_t middle = hash.find('$');
  const auto salt = from_base64url(hash.substr(0, middle));
  return salt && middle != hash.npos &&
         equal_secrets(base64url(scrypt(password, *salt)), hash.substr(middle + 1));
}

std::string hash_of_nobody() {
  return std::string(kKind) + base64url(random_bytes(kSaltSize)) + '$' + base64url(random_bytes(kHashSize));
}

}  // namespace quorva::service
