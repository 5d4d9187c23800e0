/*
 * Hands out the saved Clio connection and renews its tokens through Quorva's service. A renewal
 * takes the mutex, reads the file again, asks the service, and writes the new tokens back before
 * returning them. The file, not memory, is the shared state, so other callers see a renewal as
 * soon as they read again.
 */
#include "clio/api/keeper.h"

#include <algorithm>
#include <cstdint>
#include <limits>

#include "base/clock.h"
#include "base/log.h"
#include "clio/api/requests.h"

namespace quorva::clio {
namespace {

// It counts twice, once when saving and once when checking: a token given for 3600 s is stored as
// ending after 3540 s and renewed from 3480 s on.
constexpr int64_t kMarginSeconds = 60;

struct RefreshResponse {
  std::string access_token;
  std::string refresh_token;
  int64_t expires_in = 0;
  static const json::Record record;
};

const json::Record RefreshResponse::record{
    "RefreshResponse",
    json::field("access_token", &RefreshResponse::access_token),
    json::field("refresh_token", &RefreshResponse::refresh_token),
    json::field("expires_in", &RefreshResponse::expires_in),
};

Reply ask_for_renewal(Tokens& tokens, const ClioAuth& auth, const Run& run) {
  const json::Value body =
      json::Value::Object{{"region", auth.region}, {"refresh_token", auth.refresh_token}};
  try {
    return ask_service(tokens, "POST", "clio/refresh", json::to_json_string(body), run);
  } catch (const HttpError& error) {
    throw ClioError::network(error, kServiceSilent);
  }
}

void forget_connection() {
  try {
    clear_clio_auth();
  } catch (const Error& error) {
    log_warn("{}", error.what());  // Its next use ends here again.
  }
}

ClioAuth save_renewal(ClioAuth auth, const RefreshResponse& renewal) {
  // A negative lifetime becomes 0, which makes the next use renew again; the upper bound keeps the
  // sum below from overflowing.
  const int64_t seconds = std::clamp<int64_t>(renewal.expires_in, 0, std::numeric_limits<int32_t>::max());
  auth.access_token = renewal.access_token;
  auth.refresh_token = renewal.refresh_token;
  auth.expires_at_secs = unix_seconds() + seconds - kMarginSeconds;
  try {
    save_clio_auth(auth);
  } catch (const Error& error) {
    throw ClioError::local(error.sentence());
  }
  return auth;
}

}  // namespace

ClioAuth Keeper::connected() const {
  const std::optional<ClioAuth> auth = connection();
  if (!auth) throw ClioError::not_connected();
  return *auth;
}

ClioAuth Keeper::fresh_clio_auth(const Run& run) {
  const ClioAuth auth = connected();
  return auth.expires_at_secs > unix_seconds() + kMarginSeconds ? auth : refresh_clio_token(auth, run);
}

ClioAuth Keeper::refresh_clio_token(const ClioAuth& refused, const Run& run) {
  // Held through the request and the saving. A std::mutex can't be locked twice by one thread, so
  // whoever already holds take_turn must not call this.
  const auto turn = take_turn();
  const ClioAuth auth = newest(refused);
  if (auth.access_token != refused.access_token) return auth;  // Somebody else has renewed it.
  const Reply reply = ask_for_renewal(tokens_, auth, run);
  // Has to come before the general test, as this answer is a 401 too and would otherwise leave the
  // ended connection in place.
  if (says_grant_has_ended(reply)) {
    forget_connection();
    throw ClioError::reauth_required();
  }
  if (!reply.ok()) throw ClioError::api(reply.status, reply.body, said_by_service(reply.body, reply.status));
  return save_renewal(auth, read_clio_reply<RefreshResponse>(reply));
}

ClioAuth Keeper::newest(const ClioAuth& known) const {
  const ClioAuth auth = connected();
  if (auth.account() != known.account())
    throw ClioError::local(meaning(kAccountChanged, "another Clio account was connected meanwhile"));
  return auth;
}

}  // namespace quorva::clio
