// The OAuth authorization code flow: signing in on the identity pages in the person's browser. With PKCE, the
// code is worth something only to the program that began: whoever reads along on the way gets no tokens.
#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "account/sign_in_records.h"

namespace quorva {

class BrowserSignIn {
 public:
  // `connection` names a way to sign in that the identity pages then open at once. Ends an earlier wait.
  // Throws Error "port_unavailable" when another program has the port that the browser comes back to.
  BrowserSignInStart begin(const std::optional<std::string>& connection);
  // Until the browser has come back. Throws Error: "cancelled", "timeout", or why there are no tokens.
  TokenResponse await(const std::string& state);
  void cancel();

 private:
  struct Attempt;
  void end_attempt();

  std::mutex mutex_;
  std::shared_ptr<Attempt> attempt_;
};

}  // namespace quorva
