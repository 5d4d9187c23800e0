/*
 * Hands out a random one-time state for a sign-up link and accepts it back once; a wrong one
 * leaves it pending.
 */
#include "account/web_sign_up.h"

#include "base/bytes.h"
#include "base/signatures.h"

namespace quorva {

std::string WebSignUp::begin() {
  std::lock_guard lock(mutex_);
  pending_ = random_uuid();
  return *pending_;
}

bool WebSignUp::consume(const std::optional<std::string>& state) {
  std::lock_guard lock(mutex_);
  if (!state || !pending_ || !equal_secrets(*state, *pending_)) return false;
  pending_.reset();
  return true;
}

}  // namespace quorva
