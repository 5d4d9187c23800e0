/*
 * Posts a batch of usage events as one JSON body and sorts the refusals. A 401 leads to one
 * renewal of the token and a second try with the same body; a 400 or 413 becomes EventsRefused,
 * and other refusals go on unchanged.
 */
#include "account/event_upload.h"

#include "account/service_calls.h"

namespace quorva {
namespace {

void send_with(const std::string& token, const std::string& body, const Run& run) {
  HttpRequest request = json_post(service_url("/api/events/"), body);
  // Without a token the events go out with no authorization header.
  if (!token.empty()) request.headers.push_back(bearer(token));
  call_service(std::move(request), {"{why}", "{status}: {why}", "{why}"}, run);
}

}  // namespace

void upload_events(Tokens& tokens, const std::vector<AnalyticsEvent>& events, const std::string& token,
                   const Run& run) {
  const std::string body = R"({"events":)" + json::to_json_string(events) + "}";
  const std::string newest = tokens.newest(token);
  try {
    try {
      send_with(newest, body, run);
    } catch (const ServiceRefusal& refusal) {
      const auto renewed = refusal.status == 401 ? tokens.renew(newest, run) : std::nullopt;
      if (!renewed) throw;
      // A refusal of this second try goes to the outer catch and is sorted like the first, with no
      // further renewal.
      send_with(*renewed, body, run);
    }
  } catch (const ServiceRefusal& refusal) {
    constexpr int kMalformed = 400, kTooLarge = 413;
    if (refusal.status != kMalformed && refusal.status != kTooLarge) throw;
    throw EventsRefused(refusal.sentence());
  }
}

}  // namespace quorva
