/*
 * Builds requests to the identity pages and turns their refusals into sentences. ask_for_tokens()
 * posts the fields as a form and reads a TokenResponse; when refused, it takes the code at
 * "/error" in the reply and lets grant_refusal() choose the phrase.
 */
#include "account/identity.h"

#include "account/service_calls.h"
#include "net/endpoints.h"

namespace quorva {

std::string identity_url(const std::string& path) {
  return address_of(Endpoint::kIdentity) + path;
}

HttpRequest form_post(std::string url, const std::vector<QueryPair>& fields) {
  return {.url = std::move(url),
          .method = "POST",
          .headers = {"Content-Type: application/x-www-form-urlencoded"},
          .body = write_query(fields),
          .limits = {}};
}

Sentence grant_refusal(const std::optional<std::string>& code, const Phrase& unknown) {
  if (!code) return unknown;
  for (const Phrase& known : {kCodeNotEntered, kAskedTooOften, kCodeExpired, kSignInDenied}) {
    // For example, "slow_down" gives kAskedTooOften. A code outside these four, say
    // "invalid_grant", falls through to `unknown` together with the code itself.
    if (known.fixed.text() == *code) return known;
  }
  return meaning(unknown, *code);
}

TokenResponse ask_for_tokens(const std::vector<QueryPair>& fields, const char* no_answer,
                             const Phrase& unknown) {
  try {
    return call_service<TokenResponse>(form_post(identity_url("/oauth/token"), fields),
                                       {no_answer, "{why}", "Failed to parse token response: {why}"});
  } catch (const ServiceRefusal& refusal) {
    // Only refusals are put into other words here; a missing or unreadable answer keeps the texts
    // given above.
    throw Error(grant_refusal(text_in(refusal.reply, "/error"), unknown));
  }
}

}  // namespace quorva
