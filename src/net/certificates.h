// Whom Quorva believes when a server shows its certificate: the system's list of authorities, or in its place
// the PEM file that SSL_CERT_FILE names. Neither libcurl nor libsoup reads that variable by itself.
#pragma once

#include <cstdlib>
#include <optional>
#include <string>

namespace quorva {

inline std::optional<std::string> trusted_certificates_file() {
  const char* file = std::getenv("SSL_CERT_FILE");
  return file && *file ? std::optional<std::string>(file) : std::nullopt;
}

}  // namespace quorva
