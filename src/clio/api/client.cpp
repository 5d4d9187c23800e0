/*
 * Sends requests to Clio with one ClioAuth that is fetched when the object is built. A request
 * passes through send_clio_request, which completes its address for the region and tries it with
 * the current token; a 401 makes the keeper renew that token for one more try.
 */
#include "clio/api/client.h"

#include <utility>

namespace quorva::clio {

Client::Client(Keeper& keeper, Run run)
    : keeper_(keeper),
      run_(std::move(run)),
      auth_(in_step("ensure fresh tokens", [&] { return keeper_.fresh_clio_auth(run_); })) {}

void Client::stay_fresh() {
  keeper_.fresh_clio_auth(run_);
  // The account is compared before auth_ is replaced, so a series can't slip over to another Clio
  // account halfway.
  auth_ = keeper_.newest(auth_);
}

HttpRequest Client::with_data(std::string method, const std::string& path, json::Value::Object data) {
  const json::Value body = json::Value::Object{{"data", std::move(data)}};
  HttpRequest request = json_post(path, json::to_json_string(body));
  request.method = std::move(method);
  return request;
}

Reply Client::send_clio_request(HttpRequest request) {
  request.url = clio_api_url(auth_.region, request.url);
  Reply reply = send_with_token(request);
  if (reply.status != 401) return reply;
  auth_ = keeper_.refresh_clio_token(auth_, run_);
  reply = send_with_token(request);
  if (reply.status == 401) throw ClioError::reauth_required();
  return reply;
}

Reply Client::send_with_token(HttpRequest request) const {
  // The request is a copy, so the second try carries only the new token.
  request.headers.insert(request.headers.end(),
                         {bearer(auth_.access_token), "X-API-VERSION: 4.0.13", "Accept: application/json"});
  try {
    return send_patiently(request, run_);
  } catch (const HttpError& error) {
    throw ClioError::network(error);
  }
}

}  // namespace quorva::clio
