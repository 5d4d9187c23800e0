/*
 * Signs and checks texts with OpenSSL, either by HMAC-SHA-256 with one shared key or by Ed25519
 * with a secret and a public half. Codes, keys and signatures are raw bytes in strings, not hex.
 * The secret is parsed anew for each use, so no OpenSSL key outlives a call. Signing throws on
 * failure, while checking answers false.
 */
#include "base/signatures.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/hmac.h>

#include <memory>

#include "base/bytes.h"
#include "base/error.h"

namespace quorva {
namespace {

struct Free {
  void operator()(EVP_PKEY* key) const { EVP_PKEY_free(key); }
  void operator()(EVP_MD_CTX* context) const { EVP_MD_CTX_free(context); }
};
using Key = std::unique_ptr<EVP_PKEY, Free>;
using Context = std::unique_ptr<EVP_MD_CTX, Free>;

const unsigned char* raw(std::string_view bytes) {
  return reinterpret_cast<const unsigned char*>(bytes.data());
}
unsigned char* raw(std::string& bytes) {
  return reinterpret_cast<unsigned char*>(bytes.data());
}

Key secret_key(const std::string& secret) {
  Key key(
      EVP_PKEY_new_raw_private_key(EVP_PKEY_ED25519, nullptr, raw(std::string_view(secret)), secret.size()));
  if (!key) throw ProgramError("This is no key that can sign.");
  return key;
}

}  // namespace

std::string hmac_sha256(std::string_view key, std::string_view text) {
  std::string code(32, '\0');
  // SHA-256 gives 32 bytes, which is why `code` has that size and no length is asked back.
  if (!HMAC(EVP_sha256(), key.data(), static_cast<int>(key.size()), raw(text), text.size(), raw(code),
            nullptr)) {
    throw ProgramError("A text could not be signed.");
  }
  return code;
}

bool equal_secrets(std::string_view one, std::string_view other) {
  // CRYPTO_memcmp reads equally many bytes from both, so the sizes must match first. Its time does
  // not depend on where the bytes differ.
  return one.size() == other.size() && CRYPTO_memcmp(one.data(), other.data(), one.size()) == 0;
}

SigningKey SigningKey::make() {
  return {random_bytes(32)};
}

std::string SigningKey::public_half() const {
  std::string half(32, '\0');
  size_t size = half.size();
  if (!EVP_PKEY_get_raw_public_key(secret_key(secret).get(), raw(half), &size)) {
    throw ProgramError("This is no key that can sign.");
  }
  return half;
}

std::string SigningKey::sign(std::string_view text) const {
  const Key key = secret_key(secret);
  const Context context(EVP_MD_CTX_new());
  std::string signature(64, '\0');
  size_t size = signature.size();
  // Ed25519 does its own hashing and signs in one call, so no digest is named. `size` goes in as
  // the room in `signature`.
  if (!context || EVP_DigestSignInit(context.get(), nullptr, nullptr, nullptr, key.get()) != 1 ||
      EVP_DigestSign(context.get(), raw(signature), &size, raw(text), text.size()) != 1) {
    throw ProgramError("A text could not be signed.");
  }
  return signature;
}

bool is_signed_by(std::string_view public_half, std::string_view text, std::string_view signature) {
  // A public half of the wrong length gives a null key and so the answer false, not an exception.
  const Key key(EVP_PKEY_new_raw_public_key(EVP_PKEY_ED25519, nullptr, raw(public_half), public_half.size()));
  const Context context(EVP_MD_CTX_new());
  return key && context && EVP_DigestVerifyInit(context.get(), nullptr, nullptr, nullptr, key.get()) == 1 &&
         EVP_DigestVerify(context.get(), raw(signature), signature.size(), raw(text), text.size()) == 1;
}

}  // namespace quorva
