// The one keeper of the Clio connection. Quorva never gets a token from Clio itself: its service does, which
// has the OAuth client's secret.
//
// Renewals, pickups and disconnecting take turns here, and each looks at the file when its turn has come. So
// a renewal that is late never brings a connection back, and two callers who were refused share one. Any
// thread may call.
#pragma once

#include <mutex>
#include <optional>

#include "account/tokens.h"
#include "base/task.h"
#include "clio/api/clio_auth.h"

namespace quorva::clio {

class Keeper {
 public:
  explicit Keeper(Tokens& tokens) : tokens_(tokens) {}

  Tokens& tokens() const { return tokens_; }  // Of the sign-in at Quorva's service.

  // The saved connection of whoever is signed in.
  std::optional<ClioAuth> connection() const { return load_clio_auth(tokens_.account()); }

  // Nobody else changes the connection while this is held.
  [[nodiscard]] std::unique_lock<std::mutex> take_turn() { return std::unique_lock(turn_); }

  // These throw ClioError.

  // The saved connection, renewed when it is about to expire.
  ClioAuth fresh_clio_auth(const Run& run);
  // Clio has refused this one's token. When the grant has ended, so has the connection.
  ClioAuth refresh_clio_token(const ClioAuth& refused, const Run& run);
  // The saved connection, as long as it is one of the same account.
  ClioAuth newest(const ClioAuth& known) const;

 private:
  ClioAuth connected() const;

  Tokens& tokens_;
  std::mutex turn_;
};

}  // namespace quorva::clio
