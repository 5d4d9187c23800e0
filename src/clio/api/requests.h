// What all requests of this room share, to Clio, to its storage and to Quorva's service. None has a limit on
// its whole time, since a file may be huge; each ends after a minute in which no byte moves.
#pragma once

#include <string>
#include <string_view>

#include "account/tokens.h"
#include "base/task.h"
#include "clio/api/clio_error.h"
#include "json/record.h"
#include "net/http.h"

namespace quorva::clio {

struct Reply {
  int status = 0;
  std::string body;

  bool ok() const { return status >= 200 && status <= 299; }
};

// These throw HttpError when there is no whole answer, and Stopped.

Reply send_once(const HttpRequest& request, const Run& run);
// When Clio's rate limit is reached (429), waits as long as it asks and sends the request again. Throws
// ClioError when that is too long.
Reply send_patiently(const HttpRequest& request, const Run& run);
// To Quorva's service, as the person who is signed in there. Renews that sign-in when it has expired. The
// path lies below /api/integrations/, and a body is JSON.
Reply ask_service(Tokens& tokens, std::string method, std::string_view path, std::string body,
                  const Run& run);

void require_sign_in(const Tokens& tokens);  // Throws ClioError.

// The service's answer when Clio has ended the grant. Its status is that of an expired sign-in.
bool says_grant_has_ended(const Reply& reply);

// The address of a path at the host of that region, or the address itself if it is a whole one at that host.
// Throws ClioError.
std::string clio_api_url(const std::string& region, const std::string& path);

// The record that a success holds. Throws ClioError.
template <class Record>
Record read_clio_reply(const Reply& reply) {
  if (!reply.ok()) throw ClioError::api(reply.status, reply.body);
  try {
    return json::from_json<Record>(reply.body);
  } catch (const json::ReadError& error) {
    throw ClioError::unreadable(error.what());
  }
}

}  // namespace quorva::clio
