/*
 * Exchanges tickets with the service for a Clio connection or for the matter to open, and asks
 * whether a ticket is waiting. Each function describes its request as a Call, sends it, and has
 * the reply read into a record; network failures, refusals and unreadable JSON all leave as Error.
 * Nothing is saved here: the caller keeps what it gets.
 */
#include "clio/account/hand_over.h"

#include <fmt/format.h>

#include <chrono>
#include <utility>

#include "base/clock.h"
#include "base/query.h"
#include "clio/api/requests.h"

namespace quorva::clio {

const json::Record ClioOpenContext::record{
    "ClioOpenContext",
    json::field("matter_id", &ClioOpenContext::matter_id),
    json::field("matter_subject_url", &ClioOpenContext::matter_subject_url),
    json::field("connection_id", &ClioOpenContext::connection_id),
};

namespace {

// Used when the service gives no expiry that can be parsed.
constexpr int64_t kUsualTokenSeconds = 604'500;  // Five minutes short of a week.

// The optional members are those the service may leave out; fetch_connection and expiry_of supply
// what stands in for them.
struct PickupResponse {
  std::string connection_id;
  std::string region;
  std::optional<std::string> account_label;
  std::string provider_account_id;
  std::string access_token;
  std::optional<std::string> refresh_token;
  std::optional<std::string> expires_at;
  static const json::Record record;
};

struct PendingPickupResponse {
  std::string ticket;
  static const json::Record record;
};

const json::Record PickupResponse::record{
    "PickupResponse",
    json::field("connection_id", &PickupResponse::connection_id),
    json::field("region", &PickupResponse::region),
    json::field("account_label", &PickupResponse::account_label),
    json::field("provider_account_id", &PickupResponse::provider_account_id),
    json::field("access_token", &PickupResponse::access_token),
    json::field("refresh_token", &PickupResponse::refresh_token),
    json::field("expires_at", &PickupResponse::expires_at),
};

const json::Record PendingPickupResponse::record{
    "PendingPickupResponse",
    json::field("ticket", &PendingPickupResponse::ticket),
};

// One call to the service. Its failures begin with its name.
struct Call {
  std::string_view name;
  std::string method;
  std::string path;
  std::string body = {};

  // The sign-in is checked on every call, before anything is sent. Only HttpError, where no reply
  // came, is reworded here; a reply with a bad status is returned for the caller to judge.
  Reply send(Tokens& tokens, const Run& run) const {
    require_sign_in(tokens);
    try {
      return ask_service(tokens, method, path, body, run);
    } catch (const HttpError& error) {
      throw Error(caused_by(error.sentence(), kServiceSilent, fmt::format("{} network", name)));
    }
  }

  // The quoted text goes to the end of the technical message, while the sentence for people comes
  // from the service's reply.
  Error refusal(const Reply& reply, std::string_view quoted = "") const {
    return Error(meaning(said_by_service(reply.body, reply.status),
                         fmt::format("{} failed ({}){}", name, http_status_text(reply.status), quoted)));
  }

  template <class Record>
  Record read(const Reply& reply) const {
    // The status is tested before parsing, so a refusal is not mistaken for a broken record. Its
    // message quotes the whole body.
    if (!reply.ok()) throw refusal(reply, fmt::format(": {}", reply.body));
    try {
      return json::from_json<Record>(reply.body);
    } catch (const json::ReadError& error) {
      throw Error(meaning(kServiceUnreadable, fmt::format("{} json: {}", name, error.what())));
    }
  }
};

int64_t expiry_of(const PickupResponse& pickup) {
  const std::optional<WallTime> told = parse_time(pickup.expires_at.value_or(""));
  // Counts from now: at Unix second 1,000,000 the token is taken to expire at 1,604,500.
  if (!told) return unix_seconds() + kUsualTokenSeconds;
  // Rounds down, so a time ending in 0.9 seconds never yields a later expiry than the one told.
  return std::chrono::floor<std::chrono::seconds>(*told).time_since_epoch().count();
}

}  // namespace

ClioAuth fetch_connection(Tokens& tokens, const std::string& ticket, const Run& run) {
  // The ticket is encoded because a character such as & would otherwise end the value and start
  // another parameter.
  const Call call{"pickup", "GET", "clio/pickup?ticket=" + encode_query_value(ticket)};
  const auto pickup = call.read<PickupResponse>(call.send(tokens, run));
  // The owner stays empty, as the service doesn't name it; Account::connect fills it in before
  // saving. A missing refresh token or label becomes empty text.
  return {.access_token = pickup.access_token,
          .refresh_token = pickup.refresh_token.value_or(""),
          .region = pickup.region,
          .clio_user_id = pickup.provider_account_id,
          .email = pickup.account_label.value_or(""),
          .expires_at_secs = expiry_of(pickup),
          .connection_id = pickup.connection_id,
          .owner = {}};
}

std::optional<std::string> find_waiting_ticket(Tokens& tokens, const Run& run) {
  const Call call{"pending pickup", "GET", "clio/pickup/pending"};
  const Reply reply = call.send(tokens, run);
  // 204 means that no ticket waits. It has no body, so it must be caught before read, which would
  // report it as unreadable JSON.
  if (reply.status == 204) return std::nullopt;
  // Refused here rather than in read, so that the message leaves out the reply's body.
  if (!reply.ok()) throw call.refusal(reply);
  return call.read<PendingPickupResponse>(reply).ticket;
}

ClioOpenContext clio_exchange_open_ticket(Tokens& tokens, const std::string& ticket, const Run& run) {
  // Built as a JSON value, so that quotes or backslashes in the ticket are escaped.
  const json::Value body = json::Value::Object{{"ticket", ticket}};
  const Call call{"exchange", "POST", "clio/exchange", json::to_json_string(body)};
  return call.read<ClioOpenContext>(call.send(tokens, run));
}

}  // namespace quorva::clio
