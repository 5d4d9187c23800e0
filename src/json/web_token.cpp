/*
 * Writes and reads tokens of three base64url parts with dots between them. The signature covers
 * the first two parts as they stand in the token, so reading keeps that very text in
 * `signed_text`; JSON written anew could differ in spaces or order. `read_web_token` only takes a
 * token apart, and a signature is checked in `signer_of`.
 */
#include "json/web_token.h"

#include "base/bytes.h"

namespace quorva::json {
namespace {

std::optional<Value> read_part(std::string_view part) {
  const std::optional<std::string> text = from_base64url(part);
  if (!text) return std::nullopt;
  try {
    Value value = parse(*text);
    // Other JSON, such as a number or a list, falls through to nullopt like broken text.
    if (value.get<Value::Object>()) return value;
  } catch (const ReadError&) {
    // Anybody can send anything. It is no token then.
  }
  return std::nullopt;
}

}  // namespace

std::string write_web_token(const Value::Object& header, const Value::Object& claims,
                            const std::function<std::string(std::string_view text)>& sign) {
  const std::string text =
      base64url(to_json_string(Value(header))) + '.' + base64url(to_json_string(Value(claims)));
  return text + '.' + base64url(sign(text));
}

std::string WebToken::claim(std::string_view name) const {
  const Value* value = claims.find(name);
  const std::string* text = value ? value->get<std::string>() : nullptr;
  // A missing claim, one that is no text and an empty text look the same to the caller.
  return text ? *text : "";
}

std::optional<WebToken> read_web_token(std::string_view token) {
  const size_t first = token.find('.');
  const size_t last = token.rfind('.');
  // A single dot is found from both ends, so equal places mean that a part is missing. In "a.b.c"
  // they are 1 and 3, and the claims have the length 3 - 1 - 1 = 1.
  if (first == std::string_view::npos || first == last) return std::nullopt;
  const auto header = read_part(token.substr(0, first));
  const auto claims = read_part(token.substr(first + 1, last - first - 1));
  const auto signature = from_base64url(token.substr(last + 1));
  if (!header || !claims || !signature) return std::nullopt;
  return WebToken{*header, *claims, std::string(token.substr(0, last)), *signature};
}

std::string write_self_signed_token(const SigningKey& key, const Value::Object& claims) {
  const Value::Object public_key{{"kty", "OKP"}, {"crv", "Ed25519"}, {"x", base64url(key.public_half())}};
  return write_web_token({{"alg", "EdDSA"}, {"typ", "JWT"}, {"jwk", public_key}}, claims,
                         [&](std::string_view text) { return key.sign(text); });
}

std::optional<std::string> signer_of(const WebToken& token) {
  const Value* algorithm = token.header.find("alg");
  const Value* public_key = token.header.find("jwk");
  const Value* text = public_key ? public_key->find("x") : nullptr;
  // The comparison is by type and content, so an "alg" that is no text fails as well. It comes
  // before the signature is looked at.
  if (!algorithm || *algorithm != Value("EdDSA") || !text || !text->get<std::string>()) return std::nullopt;
  const auto signer = from_base64url(*text->get<std::string>());
  if (!signer || !is_signed_by(*signer, token.signed_text, token.signature)) return std::nullopt;
  return signer;
}

}  // namespace quorva::json
