#include "account/sign_in.h"

#include "account/identity.h"
#include "account/saved_auth.h"
#include "account/service_calls.h"
#include "base/log.h"
#include "net/url.h"

namespace quorva {
namespace {

using Facts = json::Value::Object;

constexpr std::string_view kLoginPath = "/api/v2/auth/login/";
constexpr std::string_view kRefreshPath = "/api/v2/auth/refresh/";

HttpRequest json_request(const std::string& url, const Facts& facts) {
  return json_post(url, json::to_json_string(json::Value(facts)));
}

// A call at an address that the service has told: the base, or the whole address. Others than this computer
// get passwords and tokens only where nobody can read along.
std::string call_url(std::string auth_url, std::string_view path, const CallTexts& texts) {
  if (!is_safe_address(auth_url)) {
    throw Error(meaning(kNoSafeAddress, fill_in(texts.no_answer, "the address is not a safe one")));
  }
  while (auth_url.ends_with('/')) auth_url.pop_back();
  if (auth_url.ends_with(path.substr(0, path.size() - 1))) return auth_url + "/";
  return auth_url + std::string(path);
}

}  // namespace

TokenResponse login(const std::string& email, const std::string& password) {
  static constexpr CallTexts kTexts{"Login failed: {why}", "Login failed: {why}",
                                    "Failed to parse login response: {why}"};
  log_info("Logging in: {}", loggable_email(email));
  return call_service<TokenResponse>(
      json_request(service_url(kLoginPath), {{"email", email}, {"password", password}}), kTexts);
}

TokenResponse team_login(const std::string& email, const std::string& password, const std::string& auth_url) {
  static constexpr CallTexts kTexts{"Failed to login: {why}", "Team login failed: {why}",
                                    "Failed to parse login response: {why}"};
  return call_service<TokenResponse>(
      json_request(call_url(auth_url, kLoginPath, kTexts), {{"email", email}, {"password", password}}),
      kTexts);
}

TokenResponse register_account(const std::string& email, const std::string& password,
                               const std::string& first_name, const std::string& last_name) {
  static constexpr CallTexts kTexts{"Registration failed: {why}", "Registration failed: {why}",
                                    "Failed to parse registration response: {why}"};
  log_info("Registering new account for: {}", loggable_email(email));
  return call_service<TokenResponse>(
      json_request(
          service_url("/api/v2/auth/register/"),
          {{"email", email}, {"password", password}, {"first_name", first_name}, {"last_name", last_name}}),
      kTexts);
}

AcceptedInvite accept_team_invite(const std::string& invite, const std::string& password) {
  static constexpr CallTexts kTexts{"Failed to accept invite: {why}", "Accept team invite failed: {why}",
                                    "Failed to parse invite response: {why}"};
  return call_service<AcceptedInvite>(
      json_request(service_url("/api/v2/auth/accept-invite/"), {{"token", invite}, {"password", password}}),
      kTexts);
}

AuthMethod resolve_auth_method(const std::optional<std::string>& email) {
  static constexpr CallTexts kTexts{"Failed to resolve auth method: {why}",
                                    "Auth method resolution failed: {why}",
                                    "Failed to parse auth method response: {why}"};
  return call_service<AuthMethod>(
      json_request(service_url("/api/v2/auth/resolve/"), email ? Facts{{"email", *email}} : Facts{}), kTexts);
}

DeviceFlowResponse start_device_flow() {
  static constexpr CallTexts kTexts{"Failed to start device flow: {why}", "Device flow start failed: {why}",
                                    "Failed to parse device flow response: {why}"};
  log_info("Starting Auth0 device flow");
  const auto started = call_service<DeviceFlowResponse>(
      form_post(identity_url("/oauth/device/code"),
                {{"client_id", kClientId}, {"audience", kAudience}, {"scope", "openid profile email"}}),
      kTexts);
  log_info("Device flow started, user_code: {}", started.user_code);
  return started;
}

TokenResponse poll_device_flow(const std::string& device_code) {
  return ask_for_tokens({{"grant_type", "urn:ietf:params:oauth:grant-type:device_code"},
                         {"device_code", device_code},
                         {"client_id", kClientId}},
                        "Failed to poll device flow: {why}", kNoTokenYet);
}

TokenResponse spend_refresh_token(const std::string& refresh_token, const std::string& auth_url,
                                  const std::string& device_id, const Run& run) {
  static constexpr CallTexts kTexts{"Failed to refresh token: {why}",
                                    "Team token refresh failed: {status}: {why}",
                                    "Failed to parse refresh response: {why}"};
  HttpRequest request =
      json_request(auth_url.empty() ? service_url(kRefreshPath) : call_url(auth_url, kRefreshPath, kTexts),
                   {{"refresh_token", refresh_token}});
  // If the answer is lost, the same device may ask again.
  request.headers.push_back("X-Device-Id: " + device_id);
  try {
    auto tokens = call_service<TokenResponse>(std::move(request), kTexts, run);
    if (!tokens.access_token.empty()) return tokens;
  } catch (const ServiceRefusal& refusal) {
    if (!refusal.ends_sign_in()) throw;
    throw ServiceRefusal(meaning({kNotRenewed, {{"cause", refusal.sentence()}}}, refusal.what()),
                         refusal.status, refusal.reply);
  }
  throw Error(meaning(kServiceUnreadable, fill_in(kTexts.unreadable, "it has no token")));
}

void check_session(const std::string& access_token) {
  static constexpr CallTexts kTexts{"Could not check the sign-in: {why}",
                                    "Could not check the sign-in: {why}", ""};
  try {
    call_service(request_as(access_token, "GET", "/api/v2/users/me"), kTexts);
  } catch (const ServiceRefusal& refusal) {
    if (refusal.status != 401) throw;
    const std::string text =
        refusal.reply.empty() ? "AUTH_EXPIRED_401" : "AUTH_EXPIRED_401: " + refusal.reply;
    if (!text_in(refusal.reply, "/code")) throw Error(meaning(kTokenRunOut, text));
    throw Error(meaning({kSignInOver, {{"cause", refusal.sentence()}}}, text));
  }
}

void logout() {
  const std::string query =
      write_query({{"client_id", kClientId}, {"returnTo", service_url("/api/success")}});
  try {
    call_service({.url = identity_url("/v2/logout?" + query), .headers = {}, .body = "", .limits = {}},
                 {"", "", ""});
  } catch (const Error&) {
    // The person is signed out here in any case.
  }
}

json::Value logout_account(const std::string& refresh_token) {
  static constexpr CallTexts kTexts{"Logout failed: {why}", "Logout failed: {why}", "Logout failed: {why}"};
  return call_service<json::Value>(
      json_request(service_url("/api/v2/auth/logout/"), {{"refresh_token", refresh_token}}), kTexts);
}

}  // namespace quorva
