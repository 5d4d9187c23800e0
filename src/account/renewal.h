// A call to the service that outlasts the end of its access token: after a 401 it is made once more, with a
// renewed one.
//
//   with_renewal(tokens, token, run, [&](const std::string& good_token) {
//     return call_service(request_as(good_token, "GET", "/api/v2/users/me"), texts, run);
//   });
#pragma once

#include <string>
#include <type_traits>

#include "account/service_calls.h"
#include "account/tokens.h"
#include "json/web_token.h"

namespace quorva {

// Whose token this says it is. Empty for one that does not say.
inline std::string account_of(const std::string& access_token) {
  const auto token = json::read_web_token(access_token);
  return token ? token->claim("sub") : "";
}

// Throws what `call` throws. The keeper renews for whoever is signed in now, and that may be somebody else by
// then: a call never goes on in their name.
template <class Call>
auto with_renewal(Tokens& tokens, const std::string& access_token, const Run& run, Call call) {
  const std::string newest = tokens.newest(access_token);
  try {
    return call(newest);
  } catch (const ServiceRefusal& refusal) {
    const auto renewed = refusal.status == 401 ? tokens.renew(newest, run) : std::nullopt;
    if (!renewed || account_of(*renewed) != account_of(newest)) throw;
    return call(*renewed);
  }
}

// The body of a command that a page calls with its access token, made of a function that takes one first:
//
//   table.task("update_profile", {"tokens", "token", "request"}, renewing(update_profile));
template <class Answer, class... More>
auto renewing(Answer (*function)(const std::string&, More...)) {
  return [function](Tokens& tokens, const std::string& access_token,
                    const std::remove_cvref_t<More>&... more) -> Answer {
    return with_renewal(tokens, access_token, Run(),
                        [&](const std::string& good_token) { return function(good_token, more...); });
  };
}

}  // namespace quorva
