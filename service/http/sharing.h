// How a service runs that several people reach from their own computers. Without this it is Quorva's own: it
// serves the one person who has started it, on their computer.
#pragma once

#include <filesystem>
#include <optional>
#include <string>

namespace quorva::service {

struct Certificate {  // Two PEM files.
  std::filesystem::path chain;
  std::filesystem::path key;
};

struct Sharing {
  std::string address;  // What people type, as `safe_origin` writes it: "https://quorva.example.org".
  std::optional<Certificate> certificate = {};  // Without one, a reverse proxy on this machine speaks TLS.
  bool is_sign_up_open = false;
};

}  // namespace quorva::service
