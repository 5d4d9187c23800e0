// Secrets that the service hands out: in links, cookies and tokens. It stores only their hashes, so whoever
// reads its database cannot use them.
#pragma once

#include <string>
#include <string_view>

#include "base/bytes.h"

namespace quorva::service {

inline std::string new_secret_code() {
  return base64url(random_bytes(32));
}

inline std::string hash_of_code(std::string_view code) {
  return hex(sha256(code));
}

}  // namespace quorva::service
