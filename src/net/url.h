// The parts of an address of any kind.
#pragma once

#include <optional>
#include <string>

namespace quorva {

struct Url {
  std::string scheme;
  std::string host;   // In the letter case in which it was written.
  std::string path;   // Begins with "/"; "%20" and the like stay.
  std::string query;  // What stands behind the "?", see base/query.h.
  std::string text;   // All of it, in its usual form.
  std::string port;   // As written, else the scheme's own: "443". Empty when that has none.
};

std::optional<Url> parse_url(const std::string& text);  // Nothing when it is none.

// The same scheme, host and port: what is meant for the one may be sent to the other.
bool have_same_origin(const std::string& one, const std::string& other);

}  // namespace quorva
