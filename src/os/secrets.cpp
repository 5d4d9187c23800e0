/*
 * Encrypts texts with AES-256-GCM, which also detects changes. protect() fetches the key, making
 * one if needed, encrypts, and puts a mark in front of the encoded result. unprotect() goes the
 * other way and ends in an empty optional when a marked text can't be opened. It never makes a
 * key, since a new one could not open what an older one closed. The key is read from its file
 * again for each secret.
 */
#include "os/secrets.h"

#include <openssl/evp.h>

#include <array>
#include <memory>
#include <mutex>

#include "base/bytes.h"
#include "base/error.h"
#include "base/log.h"
#include "os/file_store.h"
#include "os/folders.h"

namespace quorva {
namespace {

// What follows is base64url of the nonce, the encrypted text and the tag.
constexpr std::string_view kMark = "quorva-protected:1:";
constexpr size_t kKeySize = 32;
// OpenSSL's default for GCM; another size would have to be set on the cipher before the nonce. A
// secret of 5 bytes becomes 12 + 5 + 16 = 33 bytes, which are 44 characters in base64url.
constexpr size_t kNonceSize = 12;
constexpr size_t kTagSize = 16;

std::filesystem::path usual_key_file() {
  return data_folder() / "secrets.key";
}

std::optional<std::string> read_key(const std::filesystem::path& key_file) {
  std::optional<std::string> key = read_file(key_file);
  // OpenSSL takes the key as a bare pointer and reads 32 bytes from it, so a shorter one would be
  // read past its end.
  return key && key->size() == kKeySize ? key : std::nullopt;
}

std::string read_or_make_key(const std::filesystem::path& key_file) {
  static std::mutex lock;  // Two keys made at once would leave one secret without its own.
  std::lock_guard hold(lock);
  if (auto key = read_key(key_file)) return *key;
  // A file that is there at this point has the wrong length. It goes to keep_aside before a new
  // key is written under its name.
  if (read_file(key_file)) keep_aside(key_file);
  const std::string key = random_bytes(kKeySize);
  write_file(key_file, key);
  return key;
}

using Cipher = std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)>;

const unsigned char* bytes(std::string_view text) {
  return reinterpret_cast<const unsigned char*>(text.data());
}
unsigned char* bytes(std::string& text) {
  return reinterpret_cast<unsigned char*>(text.data());
}

// The text encrypted or decrypted, as the cipher was set up.
std::optional<std::string> convert(const Cipher& cipher, std::string_view text) {
  // GCM gives out as many bytes as it gets, so this size fits and the final calls have nothing to
  // add.
  std::string converted(text.size(), '\0');
  int length = 0;
  if (!EVP_CipherUpdate(cipher.get(), bytes(converted), &length, bytes(text), int(text.size()))) return {};
  return converted;
}

std::string encrypt(std::string_view secret, const std::string& key) {
  // Has to be new for each encryption: GCM loses its protection when a nonce is used twice with
  // one key.
  const std::string nonce = random_bytes(kNonceSize);
  const Cipher cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
  std::string tag(kTagSize, '\0');
  int no_more = 0;
  if (EVP_EncryptInit_ex2(cipher.get(), EVP_aes_256_gcm(), bytes(std::string_view(key)),
                          bytes(std::string_view(nonce)), nullptr)) {
    const auto text = convert(cipher, secret);
    // The tag can be fetched only after the final call.
    if (text && EVP_EncryptFinal_ex(cipher.get(), nullptr, &no_more) &&
        EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_AEAD_GET_TAG, kTagSize, tag.data())) {
      return nonce + *text + tag;
    }
  }
  throw ProgramError("The secret could not be encrypted.");
}

std::optional<std::string> decrypt(std::string_view sealed, const std::string& key) {
  // Also keeps the subtractions below from wrapping around. 28 bytes are the least: nonce and tag
  // around an empty text.
  if (sealed.size() < kNonceSize + kTagSize) return std::nullopt;
  const std::string_view nonce = sealed.substr(0, kNonceSize);
  std::string tag(sealed.substr(sealed.size() - kTagSize));
  const Cipher cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
  if (!EVP_DecryptInit_ex2(cipher.get(), EVP_aes_256_gcm(), bytes(std::string_view(key)), bytes(nonce),
                           nullptr))
    return std::nullopt;
  const auto text = convert(cipher, sealed.substr(kNonceSize, sealed.size() - kNonceSize - kTagSize));
  int no_more = 0;
  // The text is unverified until the final call has compared the tag, which therefore must be set
  // before it.
  const bool is_genuine = text &&
                          EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_AEAD_SET_TAG, kTagSize, tag.data()) &&
                          EVP_DecryptFinal_ex(cipher.get(), nullptr, &no_more) > 0;
  return is_genuine ? text : std::nullopt;
}

}  // namespace

std::string protect(std::string_view secret) {
  return protect(secret, usual_key_file());
}

std::optional<std::string> unprotect(std::string_view stored) {
  return unprotect(stored, usual_key_file());
}

std::string protect(std::string_view secret, const std::filesystem::path& key_file) {
  // Returns before the key is touched, so an empty secret creates no key file.
  if (secret.empty()) return {};
  return std::string(kMark) + base64url(encrypt(secret, read_or_make_key(key_file)));
}

std::optional<std::string> unprotect(std::string_view stored, const std::filesystem::path& key_file) {
  if (!stored.starts_with(kMark)) return std::string(stored);
  try {
    const auto sealed = from_base64url(stored.substr(kMark.size()));
    const auto key = read_key(key_file);
    // Broken base64url, a key that is missing or has the wrong length, and a tag that does not
    // match all end in the same warning.
    if (auto secret = sealed && key ? decrypt(*sealed, *key) : std::nullopt) return secret;
    log_warn("A stored secret can't be read any more");
  } catch (const Error& error) {
    log_warn("A stored secret can't be read: {}", error.what());
  }
  return std::nullopt;
}

}  // namespace quorva
