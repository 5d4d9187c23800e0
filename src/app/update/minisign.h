// Signatures as the program minisign makes them: Ed25519 over the BLAKE2b-512 of a text, and a second one
// over the first and its trusted comment.
#pragma once

#include <string_view>

namespace quorva::update {

// `key` is a public key file in Base64, `signature` the text of a ".minisig" file.
bool is_signed_with(std::string_view key, std::string_view text, std::string_view signature);

}  // namespace quorva::update
