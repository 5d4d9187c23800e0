/*
 * Sends HTTP requests and turns the answers into a Reply of status and body. begin adds the user
 * agent and the idle limit; above it, send_patiently repeats after a 429 and ask_service repeats
 * once after a renewed sign-in. clio_api_url decides which addresses may receive the Clio token.
 */
#include "clio/api/requests.h"

#include <fmt/format.h>

#include <chrono>
#include <utility>

#include "account/service_calls.h"
#include "net/endpoints.h"
#include "net/refusals.h"
#include "net/retry_after.h"
#include "net/url.h"

namespace quorva::clio {
namespace {

constexpr std::chrono::seconds kIdleLimit{60};
constexpr int kMostResends = 5;

HttpResponse begin(HttpRequest request, const Run& run) {
  request.headers.push_back("User-Agent: quorva-mac/" QUORVA_VERSION);
  request.limits.idle = kIdleLimit;
  return send(request, run);
}

Reply read_whole(HttpResponse response) {
  return {response.status(), response.ok() ? response.text() : response.text_if_readable()};
}

std::string clio_region_base_url(const std::string& region) {
  if (region == "US") return address_of(Endpoint::kClio);
  if (region == "EU") return address_of(Endpoint::kClioEurope);
  if (region == "CA") return address_of(Endpoint::kClioCanada);
  if (region == "AU") return address_of(Endpoint::kClioAustralia);
  throw ClioError::local(meaning({kUnknownRegion, {{"region", region}}}, "Unknown Clio region: " + region));
}

}  // namespace

Reply send_once(const HttpRequest& request, const Run& run) {
  return read_whole(begin(request, run));
}

Reply send_patiently(const HttpRequest& request, const Run& run) {
  for (int resends = 0;; ++resends) {
    HttpResponse response = begin(request, run);
    if (response.status() != 429) return read_whole(std::move(response));
    const RetryAfter wait = read_retry_after(response.header("Retry-After"));
    // Tested before the count, so even a first 429 with a long wait fails at once instead of
    // blocking the caller.
    if (wait.is_too_long())
      throw ClioError::api(429, fmt::format("wait {} s", wait.seconds),
                           {kClioBusy, {{"count", wait.minutes()}}});
    // With five resends a request goes out six times at most; the sixth 429 is returned as a plain
    // reply.
    if (resends == kMostResends) return read_whole(std::move(response));
    if (!run.wait_for(std::chrono::seconds(wait.seconds))) throw Stopped();
  }
}

Reply ask_service(Tokens& tokens, std::string method, std::string_view path, std::string body,
                  const Run& run) {
  const auto ask_with = [&](const std::string& token) {
    return send_once(request_as(token, method, "/api/integrations/" + std::string(path), body), run);
  };
  const std::string token = tokens.access_token();
  const Reply reply = ask_with(token);
  // A 401 has two causes here: an ended Clio grant, which a new sign-in token can't mend, and a
  // refused sign-in, which is renewed.
  if (reply.status != 401 || says_grant_has_ended(reply)) return reply;
  const std::optional<std::string> newer = tokens.renew(token, run);
  // Without a newer token the first 401 goes back to the caller.
  return newer ? ask_with(*newer) : reply;
}

void require_sign_in(const Tokens& tokens) {
  if (!tokens.is_signed_in())
    throw ClioError::not_connected(
        meaning(refusals::kSignInFirst, "Quorva sign-in required: nobody is signed in"));
}

bool says_grant_has_ended(const Reply& reply) {
  // It stands in the code of the phrase, and in the sentence of an older service, which sends none.
  return reply.status == 401 && reply.body.find("needs_reauth") != std::string::npos;
}

std::string clio_api_url(const std::string& region, const std::string& path) {
  const std::string base = clio_region_base_url(region);
  // "/api/v4/matters.json" gets the base in front; a whole address, such as that of a next page,
  // is left as it is and must pass the test below.
  const std::string url = path.starts_with('/') ? base + path : path;
  if (!have_same_origin(url, base))  // It gets the token.
    throw ClioError::local(meaning(kUnsafeAddress, "next page is not at Clio"));
  return url;
}

}  // namespace quorva::clio
