// The parts of an address of any kind.
#pragma once

#include <optional>
#include <string>
#include <string_view>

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

// Whether passwords and tokens may go there: nobody can read along with https, or within this computer.
bool is_safe_address(std::string_view url);

// The one way to write the address of a service: "HTTPS://Example.org:443/" gives "https://example.org".
// Nothing when it is not safe, or holds more than a host and a port.
std::optional<std::string> safe_origin(std::string_view text);

}  // namespace quorva
