/*
 * Signs a person in through the browser, by the authorization code flow with PKCE. begin() makes
 * an attempt and the address to open; await() blocks until the attempt's callback has the code,
 * then trades it for tokens. At most one attempt stands in attempt_, guarded by mutex_, and its
 * state ties an await() to the begin() before it.
 */
#include "account/browser_sign_in.h"

#include "account/failures.h"
#include "account/identity.h"
#include "account/sign_in_callback.h"
#include "base/bytes.h"
#include "base/error.h"
#include "base/log.h"

namespace quorva {

struct BrowserSignIn::Attempt {
  // Declared before callback, because members are made in this order and callback takes state.
  const std::string state = base64url(random_bytes(32));
  const std::string verifier = base64url(random_bytes(32));
  SignInCallback callback{state};
};

BrowserSignInStart BrowserSignIn::begin(const std::optional<std::string>& connection) {
  std::lock_guard lock(mutex_);
  // Should the new attempt fail to start, attempt_ stays empty and await() throws
  // kSignInCancelled.
  end_attempt();
  try {
    attempt_ = std::make_shared<Attempt>();
  } catch (const Error& error) {
    log_warn("Browser sign-in: port {} unavailable: {}", kCallbackPort, error.what());
    throw Error(kPortTaken);
  }
  // The browser sees the verifier's hash alone; await() later sends the verifier itself to match
  // it.
  std::vector<QueryPair> query{{"response_type", "code"},
                               {"client_id", kClientId},
                               {"audience", kAudience},
                               {"scope", "openid profile email offline_access"},
                               {"redirect_uri", kCallbackUrl},
                               {"state", attempt_->state},
                               {"code_challenge", base64url(sha256(attempt_->verifier))},
                               {"code_challenge_method", "S256"}};
  if (connection) query.emplace_back("connection", *connection);
  return {identity_url("/authorize?" + write_query(query)), attempt_->state};
}

TokenResponse BrowserSignIn::await(const std::string& state) {
  std::shared_ptr<Attempt> attempt;
  {
    // Held just for the copy: a lock kept through the wait would block cancel(). The copy also
    // keeps the attempt alive once end_attempt() has let go of it.
    std::lock_guard lock(mutex_);
    attempt = attempt_;
  }
  if (!attempt || attempt->state != state) throw Error(kSignInCancelled);
  return ask_for_tokens({{"grant_type", "authorization_code"},
                         {"client_id", kClientId},
                         {"code", attempt->callback.code().get()},
                         {"code_verifier", attempt->verifier},
                         {"redirect_uri", kCallbackUrl}},
                        "Failed to finish sign-in: {why}", kNotSignedIn);
}

void BrowserSignIn::cancel() {
  std::lock_guard lock(mutex_);
  end_attempt();
}

void BrowserSignIn::end_attempt() {
  if (attempt_) attempt_->callback.cancel();
  attempt_.reset();
}

}  // namespace quorva
