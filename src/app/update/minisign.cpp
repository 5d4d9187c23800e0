/*
 * Checks a text against a public key and a detached signature, both in minisign's format. Both are
 * split into lines and decoded, then their sizes, kinds and key ids are compared, and the
 * signatures are verified last. Input of the wrong shape gives false, while a missing BLAKE2b
 * throws.
 */
#include "app/update/minisign.h"

#include <openssl/evp.h>

#include "base/bytes.h"
#include "base/error.h"
#include "base/signatures.h"
#include "base/text.h"

namespace quorva::update {
namespace {

// Keys and signatures begin with two letters for their kind, and the key's id.
constexpr size_t kKindSize = 2;
constexpr size_t kIdSize = 8;
constexpr size_t kHeadSize = kKindSize + kIdSize;
constexpr size_t kKeySize = 32;
constexpr size_t kSignatureSize = 64;
constexpr std::string_view kTrustedComment = "trusted comment: ";

std::string from_base64(std::string_view text) {  // Empty when it is none.
  text = trim(text);
  while (text.ends_with('=')) text.remove_suffix(1);
  // The decoder reads the URL alphabet, so + and / are exchanged first. For the key and the first
  // signature, unreadable text turns empty and fails the size checks.
  return from_base64url(replace_each(replace_each(text, '+', '-'), '/', '_')).value_or("");
}

std::string blake2b(std::string_view text) {
  unsigned char hash[EVP_MAX_MD_SIZE];
  unsigned size = 0;
  if (!EVP_Digest(text.data(), text.size(), hash, &size, EVP_blake2b512(), nullptr)) {
    throw ProgramError("This system's OpenSSL has no BLAKE2b");
  }
  // The 64 raw bytes, not hex: these are what the signature covers.
  return {hash, hash + size};
}

}  // namespace

bool is_signed_with(std::string_view key, std::string_view text, std::string_view signature) {
  const std::string key_file = from_base64(key);
  const std::vector<std::string_view> key_lines = split(key_file, '\n');
  const std::vector<std::string_view> lines = split(signature, '\n');
  if (key_lines.size() < 2 || lines.size() < 4 || !lines[2].starts_with(kTrustedComment)) return false;

  const std::string keyed = from_base64(key_lines[1]);
  const std::string proof = from_base64(lines[1]);
  if (keyed.size() != kHeadSize + kKeySize || !keyed.starts_with("Ed")) return false;
  // 10 + 64 = 74 bytes. "ED" marks a signature over the hash; one over the text itself begins with
  // "Ed" and is refused.
  if (proof.size() != kHeadSize + kSignatureSize || !proof.starts_with("ED")) return false;
  if (keyed.substr(kKindSize, kIdSize) != proof.substr(kKindSize, kIdSize)) return false;

  const std::string public_half = keyed.substr(kHeadSize);
  const std::string of_text = proof.substr(kHeadSize);
  const std::string comment(lines[2].substr(kTrustedComment.size()));
  // The second signature covers the first one's 64 raw bytes and the comment without its prefix,
  // so neither can be exchanged alone.
  return is_signed_by(public_half, blake2b(text), of_text) &&
         is_signed_by(public_half, of_text + comment, from_base64(lines[3]));
}

}  // namespace quorva::update
