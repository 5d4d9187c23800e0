/*
 * Connects a Clio account by ticket, reports on it and disconnects it. A ticket is exchanged for a
 * ClioAuth, the local index is taken over for it, and then it is saved; from there the keeper
 * supplies it to the other calls. Whatever changes the connection holds the keeper's turn from its
 * first check to its last write, network requests included, so two such calls can't interleave.
 * The status takes no turn.
 */
#include "clio/account/account.h"

#include "base/log.h"
#include "base/query.h"
#include "clio/account/hand_over.h"
#include "clio/api/client.h"
#include "clio/index/matters.h"
#include "clio/index/owner.h"

namespace quorva::clio {

const json::Record ClioConnectionStatus::record{
    "ClioConnectionStatus",
    json::field("connected", &ClioConnectionStatus::connected),
    json::field("region", &ClioConnectionStatus::region),
    json::field("email", &ClioConnectionStatus::email),
    json::field("clio_user_id", &ClioConnectionStatus::clio_user_id),
    json::field("connection_id", &ClioConnectionStatus::connection_id),
    json::field("matter_count", &ClioConnectionStatus::matter_count),
    json::field("last_full_refresh_at", &ClioConnectionStatus::last_full_refresh_at),
    json::field("access_token_expires_at", &ClioConnectionStatus::access_token_expires_at),
};

const json::Record ClioWhoAmI::record{
    "ClioWhoAmI",
    json::field("id", &ClioWhoAmI::id),
    json::field("email", &ClioWhoAmI::email).defaulted(),
    json::field("name", &ClioWhoAmI::name).defaulted(),
};

namespace {

// Clio wraps its answer in "data"; who_am_i hands out only what is inside.
struct WhoAmIResponse {
  ClioWhoAmI data;
  static const json::Record record;
};

const json::Record WhoAmIResponse::record{"WhoAmIResponse", json::field("data", &WhoAmIResponse::data)};

// fetch_connection stores a missing label as empty text; this turns it back into no value for the
// pages.
std::optional<std::string> unless_empty(const std::string& text) {
  return text.empty() ? std::nullopt : std::optional(text);
}

void revoke_at_clio(const ClioAuth& auth, const Run& run) {
  try {
    const Reply reply = send_patiently(
        {.url = clio_api_url(auth.region, "/oauth/deauthorize"),
         .method = "POST",
         .headers = {bearer(auth.access_token), "Content-Type: application/x-www-form-urlencoded"},
         .body = write_query({{"token", auth.access_token}})},
        run);
    // A token that Clio rejects needs no revoking, so these two count as done and aren't logged.
    const bool was_no_good = reply.status == 400 || reply.status == 401;
    // Without the reply's text, which may quote the token.
    if (!reply.ok() && !was_no_good) throw ClioError::api(reply.status, "");
  } catch (const Error& error) {
    log_warn("clio deauthorize failed (non-fatal): {}", error.what());
  }
}

void forget_at_service(Tokens& tokens, const ClioAuth& auth, const Run& run) {
  // Without a sign-in the service can't be asked, and the disconnect goes on locally.
  if (!tokens.is_signed_in()) return;
  try {
    const std::string path = "connections/" + encode_query_value(auth.connection_id) + "/";
    const Reply reply = ask_service(tokens, "DELETE", path, "", run);
    // With 404 the connection is already gone there, which is what was wanted.
    if (!reply.ok() && reply.status != 404) {
      log_warn("quorva connection delete returned {}", http_status_text(reply.status));
    }
  } catch (const HttpError& error) {
    log_warn("quorva connection delete failed: {}", error.what());
  }
}

}  // namespace

ClioConnectionStatus Account::status() const {
  ClioConnectionStatus status;
  const std::optional<ClioAuth> auth = keeper_.connection();
  if (!auth) return status;
  status.connected = true;
  status.region = auth->region;
  status.email = unless_empty(auth->email);
  status.clio_user_id = unless_empty(auth->clio_user_id);
  status.connection_id = auth->connection_id;
  status.access_token_expires_at = auth->expires_at_secs;
  // When the index can't be read, the fields not yet filled keep their defaults: a failure at the
  // refresh time still leaves the matter count in place.
  try {
    status.matter_count = count_clio_matters(db_);
    status.last_full_refresh_at = last_full_refresh(db_);
  } catch (const Error& error) {
    log_warn("clio status without its index: {}", error.what());  // The account is connected all the same.
  }
  return status;
}

ClioWhoAmI Account::who_am_i(const Run& run) {
  require_sign_in(keeper_.tokens());
  Client clio(keeper_, run);
  return in_step("who_am_i", [&] {
    return clio.get<WhoAmIResponse>("/api/v4/users/who_am_i.json?fields=id,email,name").data;
  });
}

ClioConnectionStatus Account::pick_up(const std::string& ticket, const Run& run) {
  const auto turn = keeper_.take_turn();
  // The same ticket is not fetched twice while its connection stands: if the claim took it first,
  // this only reports the status. A different ticket replaces the connection, and after a
  // disconnect even the same one is tried again.
  if (ticket != taken_ticket_ || !keeper_.connection()) connect(ticket, run);
  return status();
}

std::optional<ClioConnectionStatus> Account::claim_pending_pickup(const Run& run) {
  const auto turn = keeper_.take_turn();
  // Checked under the turn, so a pick_up that ran just before is seen and no request is made.
  if (keeper_.connection()) return std::nullopt;
  const std::optional<std::string> ticket = find_waiting_ticket(keeper_.tokens(), run);
  if (!ticket) return std::nullopt;
  connect(*ticket, run);
  return status();
}

// The index goes first, so that at no moment an account is connected beside another one's matters.
void Account::connect(const std::string& ticket, const Run& run) {
  // The caller must hold the turn. If the fetch throws, neither index nor saved connection has
  // been touched.
  const std::string owner = keeper_.tokens().account();  // Another may have signed in by the answer.
  ClioAuth auth = fetch_connection(keeper_.tokens(), ticket, run);
  auth.owner = owner;
  take_index_for(db_, auth);
  save_clio_auth(auth);
  // Set last, so that a ticket counts as taken only once its connection is saved.
  taken_ticket_ = ticket;
}

void Account::disconnect(const Run& run) {
  const auto turn = keeper_.take_turn();
  // Another account's connection is left alone: nothing is revoked, reported or cleared.
  if (has_other_owner(keeper_.tokens().account())) return;
  if (const std::optional<ClioAuth> auth = keeper_.connection()) {
    // Both calls need the token or the connection id, so they come before the local copy is
    // cleared.
    revoke_at_clio(*auth, run);
    forget_at_service(keeper_.tokens(), *auth, run);
  }
  // Runs even when the keeper gave no connection. An error here reaches the caller, unlike one
  // from the index below, since the connection would still be on this computer.
  clear_clio_auth();
  try {
    clear_clio_index(db_);
  } catch (const Error& error) {
    log_warn("{}", error.what());  // No other account gets to see it, see index/owner.h.
  }
}

}  // namespace quorva::clio
