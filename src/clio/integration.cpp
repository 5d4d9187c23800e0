#include "clio/integration.h"

#include "clio/upload/audit_log.h"

namespace quorva::clio {

Integration::Integration(Database& db, Tokens& tokens, Events& events)
    : keeper(tokens), account(db, keeper), index(db, keeper), uploader{db, keeper}, queue(uploader, events) {
  prune_clio_audit_logs();
  queue.take_up_after_start();
}

}  // namespace quorva::clio
