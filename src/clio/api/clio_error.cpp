#include "clio/api/clio_error.h"

#include <fmt/format.h>

#include "base/text.h"

namespace quorva::clio {
namespace {

constexpr size_t kMostShownCharacters = 1000;  // A proxy may answer with a whole web page.

std::string_view code_of_status(int status) {
  if (status == 401) return "unauthorized";
  if (status == 403) return "forbidden";
  if (status == 404) return "not_found";
  if (status == 429) return "rate_limited";
  return status < 500 ? "api_other" : "server_error";
}

}  // namespace

ClioError ClioError::not_connected() {
  return {Kind::kNotConnected, "clio auth missing locally"};
}

ClioError ClioError::reauth_required() {
  return {Kind::kReauthRequired, "clio asked for re-authentication"};
}

ClioError ClioError::api(int status, const std::string& reply) {
  ClioError error(Kind::kApi, fmt::format("clio API error {}: {}", status,
                                          first_characters(reply, kMostShownCharacters)));
  error.status = status;
  error.reply = reply;
  return error;
}

ClioError ClioError::network(const HttpError& error) {
  return {error.kind == HttpError::Kind::kTimedOut ? Kind::kTimedOut : Kind::kNetwork,
          fmt::format("network: {}", error.what())};
}

ClioError ClioError::unreadable(std::string_view why) {
  return {Kind::kNetwork, fmt::format("network: {}", why)};
}

ClioError ClioError::local(std::string_view message) {
  return {Kind::kLocal, fmt::format("local: {}", message)};
}

bool ClioError::is_refusal(std::string_view type) const {
  return reply.find(type) != std::string::npos;
}

std::string_view clio_error_code(const ClioError& error) {
  switch (error.kind) {
    case ClioError::Kind::kNotConnected:
      return "not_connected";
    case ClioError::Kind::kReauthRequired:
      return "reauth_required";
    case ClioError::Kind::kApi:
      return code_of_status(error.status);
    case ClioError::Kind::kTimedOut:
      return "timeout";
    case ClioError::Kind::kNetwork:
      return "network";
    case ClioError::Kind::kLocal:
      return "local";
  }
  return {};
}

}  // namespace quorva::clio
