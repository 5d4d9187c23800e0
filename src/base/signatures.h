// Proof that a text comes from whoever has a key: HMAC and digital signatures.
#pragma once

#include <string>
#include <string_view>

namespace quorva {

// For texts that only their own maker checks.
std::string hmac_sha256(std::string_view key, std::string_view text);
bool equal_secrets(std::string_view one, std::string_view other);  // Tells nothing by the time it takes.

// An Ed25519 key, for texts that others check. Keys are 32 bytes, signatures 64.
struct SigningKey {
  std::string secret;

  static SigningKey make();
  std::string public_half() const;  // These throw Error when `secret` is no key.
  std::string sign(std::string_view text) const;
};
bool is_signed_by(std::string_view public_half, std::string_view text, std::string_view signature);

}  // namespace quorva
