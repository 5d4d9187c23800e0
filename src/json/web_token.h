// Signed facts in the form that web services pass on (JWT): "header.claims.signature".
//
//   const std::string token = write_web_token({{"alg", "HS256"}}, claims,
//                                             [&](std::string_view text) { return hmac_sha256(key, text); });
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "base/signatures.h"
#include "json/value.h"

namespace quorva::json {

std::string write_web_token(const Value::Object& header, const Value::Object& claims,
                            const std::function<std::string(std::string_view text)>& sign);

// What a token says. Whether that is true tells only its signature, over the part `signed_text` of the token.
struct WebToken {
  Value header;
  Value claims;
  std::string signed_text;
  std::string signature;

  std::string claim(std::string_view name) const;  // Empty when it is no text.
};
std::optional<WebToken> read_web_token(std::string_view token);  // Nothing for any other text.

// A token that carries the public half of its own key: it proves that the same key made two tokens, and
// nothing about who has the key.
std::string write_self_signed_token(const SigningKey& key, const Value::Object& claims);
// The public half of the key that made it; nothing for a token of another kind or with a wrong signature.
std::optional<std::string> signer_of(const WebToken& token);

}  // namespace quorva::json
