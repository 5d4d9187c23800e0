// Bytes that are no text: random ones, what identifies them, and how they are written as text.
#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

struct evp_md_ctx_st;

namespace quorva {

std::string random_bytes(size_t count);  // Good enough for keys and tokens. Throws Error.
std::string random_uuid();               // "0b6f3b1e-6c0a-4f7e-9a51-3c9d2f1b7a60"

std::string sha256(std::string_view bytes);  // 32 bytes; as text with `hex` or `base64url`.
// The same for what comes in pieces.
class Sha256 {
 public:
  Sha256();
  void add(std::string_view bytes);
  std::string finish();  // Once, at the end.

 private:
  std::unique_ptr<evp_md_ctx_st, void (*)(evp_md_ctx_st*)> context_;
};

std::string hex(std::string_view bytes);  // In lower case.

// The form for addresses and tokens, without "=" at the end.
std::string base64url(std::string_view bytes);
std::optional<std::string> from_base64url(std::string_view text);  // Nothing when it is not in that form.

}  // namespace quorva
