// What Quorva's service hands over for a ticket. The person agrees in their browser, or clicks "Open in
// Quorva" there; only a ticket that is good once comes back through the link, never a token. All of these
// throw Error.
#pragma once

#include <optional>
#include <string>

#include "account/tokens.h"
#include "base/task.h"
#include "clio/api/clio_auth.h"
#include "json/record.h"

namespace quorva::clio {

struct ClioOpenContext {
  std::string matter_id;
  std::string matter_subject_url;
  std::string connection_id;
  static const json::Record record;
};

ClioAuth fetch_connection(Tokens& tokens, const std::string& ticket, const Run& run);
std::optional<std::string> find_waiting_ticket(Tokens& tokens,
                                               const Run& run);  // Its link may have been lost.
ClioOpenContext clio_exchange_open_ticket(Tokens& tokens, const std::string& ticket, const Run& run);

}  // namespace quorva::clio
