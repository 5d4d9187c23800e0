// Who gets in at all, before any sign-in is looked at.
//
// Every caller must ask for the service by its own address (against DNS rebinding), and a page of another
// site cannot use it (CORS). Quorva's own service also answers only the user who runs it.
#pragma once

#include <libsoup/soup.h>

#include <filesystem>
#include <optional>
#include <string>

#include "service/http/server.h"

namespace quorva::service {

class Gate {
 public:
  Gate(uint16_t port, std::filesystem::path folder, std::optional<Sharing> sharing);

  const std::string& address() const { return address_; }

  // Throws Refusal. Lets a page of the program read the answer.
  void admit(SoupServerMessage* message, const Request& request) const;
  std::string caller_of(SoupServerMessage* message, const Request& request) const;  // See Request::caller.

 private:
  bool is_own_host(const std::string& host) const;
  bool is_page_of_program(const std::string& origin) const;

  const std::filesystem::path folder_;
  const std::optional<Sharing> sharing_;
  const std::string address_;
};

}  // namespace quorva::service
