/*
 * Sets up the parts of the integration, tidies what the last run left, then claims older records
 * for the account signed in.
 */
#include "clio/integration.h"

#include "base/error.h"
#include "base/log.h"
#include "clio/upload/audit_log.h"

namespace quorva::clio {

Integration::Integration(Database& db, Tokens& tokens, Events& events)
    : keeper(tokens), account(db, keeper), index(db, keeper), uploader{db, keeper}, queue(uploader, events) {
  prune_clio_audit_logs();
  queue.take_up_after_start();
  claim_older();
}

void Integration::claim_older() {
  const std::string owner = keeper.tokens().account();
  // Both claims share one try: when the first throws, the second is not attempted.
  try {
    claim_clio_auth(owner);
    claim_clio_jobs(uploader.db, owner);
  } catch (const Error& error) {
    log_warn("What an earlier version knows of Clio has no owner yet: {}", error.what());
  }
}

}  // namespace quorva::clio
