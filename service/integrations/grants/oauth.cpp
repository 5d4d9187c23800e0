/*
 * Carries a grant through OAuth at Clio and Google, with the client id and secret from
 * settings.json. authorize_url sends the browser off to consent, and redeem trades the code that
 * comes back for tokens and asks whose they are. From then on ask_with_grant sends requests,
 * renewing the tokens through renew when they run out or are turned down. Both token requests go
 * through ask_for_tokens, which adds the client. Renewed tokens are written to the caller's grant
 * as well as to the database.
 */
#include "service/integrations/grants/oauth.h"

#include <algorithm>

#include "base/text.h"
#include "net/endpoints.h"
#include "os/file_store.h"

namespace quorva::service::integrations {
namespace {

// The narrower "drive.file" sees nothing without Google's own picker.
constexpr std::string_view kDriveScope = "https://www.googleapis.com/auth/drive";
// Keeps a token from running out on its way: one that expires at 1000 is used up to 939 and
// renewed from 940 on.
constexpr int64_t kRenewalMargin = 60;  // Seconds.

struct Client {
  std::string id;
  std::string secret;
};

struct TokenReply {
  std::string access_token;
  std::optional<std::string> refresh_token;
  int64_t expires_in = 3600;
  std::optional<std::string> scope;
  static const json::Record record;
};
const json::Record TokenReply::record{
    "TokenReply",
    json::field("access_token", &TokenReply::access_token),
    json::field("refresh_token", &TokenReply::refresh_token),
    json::field("expires_in", &TokenReply::expires_in).defaulted(),
    json::field("scope", &TokenReply::scope),
};

// The token request has to repeat the address of the authorization exactly, so both take it from
// here.
std::string redirect_uri(const Desk& desk, const Integration& integration) {
  return fmt::format("{}/api/integrations/{}/callback", desk.address, integration.slug);
}

std::filesystem::path settings_file(const Desk& desk) {
  return desk.office.folder / "settings.json";
}

// Nothing when the file is there and cannot be understood.
std::optional<json::Value> read_settings(const Desk& desk) {
  try {
    // A missing file reads as an empty object, which means no client yet. Only a file that fails
    // to be read or parsed gives nothing, and how_to_set_up has another sentence for that.
    return json::parse(read_file(settings_file(desk)).value_or("{}"));
  } catch (const Error&) {
    return std::nullopt;
  }
}

// Reads the file anew at each call, so an edited client counts without a restart. An id without a
// secret, or the reverse, is no client; blanks around them are dropped.
std::optional<Client> find_client(const Desk& desk, const Integration& integration) {
  const json::Value settings = read_settings(desk).value_or(nullptr);
  const auto value = [&](std::string_view key) {
    const std::string* text = settings.text_at(fmt::format("/{}/{}", integration.slug, key));
    return text ? std::string(trim(*text)) : "";
  };
  Client client{value("client_id"), value("client_secret")};
  return client.id.empty() || client.secret.empty() ? std::nullopt : std::optional(std::move(client));
}

Sentence how_to_set_up(const Desk& desk, const Integration& integration) {
  const bool is_shared = desk.office.is_shared();
  // People at a shared service see only the file's name, not its path on the server.
  const std::string file = is_shared ? settings_file(desk).filename().string() : settings_file(desk).string();
  if (!read_settings(desk))
    return {refusals::kSettingsUnreadable, {{"name", integration.name}, {"file", file}}};
  return {is_shared ? refusals::kSetUpAtService : refusals::kSetUpHere,
          {{"name", integration.name},
           {"maker", integration.oauth_maker},
           {"address", redirect_uri(desk, integration)},
           {"file", file},
           {"example",
            fmt::format(R"({{"{}": {{"client_id": "…", "client_secret": "…"}}}})", integration.slug)}}};
}

Client client_of(const Desk& desk, const Integration& integration) {
  if (auto client = find_client(desk, integration)) return std::move(*client);
  throw Refusal(503, how_to_set_up(desk, integration));
}

Answer ask_for_tokens(const Desk& desk, const Integration& integration, std::vector<QueryPair> form,
                      const Run& run) {
  const Client client = client_of(desk, integration);
  form.insert(form.end(), {{"client_id", client.id}, {"client_secret", client.secret}});
  // Integrations are told apart by address, here and below, so pass the catalog's own objects and
  // never a copy.
  const std::string url = &integration == &kClio ? address_of(Endpoint::kClio) + "/oauth/token"
                                                 : address_of(Endpoint::kGoogleOAuth) + "/token";
  Answer answer = ask_outside(integration, form_post(url, form), run);
  // This refuses the client, not the person's grant, so it must not end the grant as
  // "invalid_grant" does.
  if (answer.text_at("/error") == "invalid_client") {
    throw Refusal(502, refusals::kClientRefused, {{"maker", integration.oauth_maker}});
  }
  return answer;
}

bool is_invalid_grant(const Answer& answer) {
  // An outage with a 5xx status never counts, whatever its body says; otherwise it could end a
  // good grant.
  return answer.status() < 500 && answer.text_at("/error") == "invalid_grant";
}

// A renewal brings no new refresh token; the one before stays good.
GrantTokens tokens_of(const TokenReply& reply, const std::string& refresh_before = "") {
  constexpr int64_t kYear = 365 * 24 * 3600;
  // An empty refresh token counts as none. The lifetime is held between zero and a year, so -5
  // gives a token that is due at once and a huge number cannot overflow the sum.
  return {reply.access_token,
          reply.refresh_token.value_or("").empty() ? refresh_before : *reply.refresh_token,
          unix_seconds() + std::clamp<int64_t>(reply.expires_in, 0, kYear)};
}

// Takes the request by value, as the bearer header goes into this copy. The caller's request stays
// clean and can be sent again with another token.
Answer ask_with(const Grant& grant, HttpRequest request, const Run& run) {
  request.headers.push_back(bearer(grant.tokens.access));
  return ask_outside(*grant.integration, std::move(request), run);
}

void ask_clio_who(Grant& grant, const Run& run) {
  const Answer answer = ask_with(
      grant, {.url = address_of(Endpoint::kClio) + "/api/v4/users/who_am_i.json?fields=id,email"}, run);
  const auto id = answer.read<json::Value>().count_at("/data/id");
  if (!id) throw NoAnswer(kClio, refusals::kOutsideUnreadable);
  grant.user = std::to_string(*id);
  grant.label = answer.text_at("/data/email");
}

void ask_google_who(Grant& grant, const Run& run) {
  const std::vector<std::string_view> scopes = split(grant.scope, ' ');
  // People can grant less than was asked for. Whole scopes are compared, because the address of
  // "drive.file" begins with that of "drive" and would pass a search within the text.
  if (std::ranges::find(scopes, kDriveScope) == scopes.end()) {
    throw Refusal(400, refusals::kDriveNotAllowed);
  }
  const Answer answer =
      ask_with(grant, {.url = address_of(Endpoint::kGoogleApis) + "/drive/v3/about?fields=user"}, run);
  if (answer.status() == 403) {  // Most often the Drive API is not enabled for the client.
    throw refusal_of(answer);
  }
  grant.user = grant.label = answer.text_at("/user/emailAddress");
  if (grant.user.empty()) throw NoAnswer(kDrive, Sentence(answer.head.status_text()));
}

}  // namespace

std::optional<Sentence> missing_for(const Desk& desk, const Integration& integration) {
  if (integration.oauth_maker.empty() || find_client(desk, integration)) return std::nullopt;
  return how_to_set_up(desk, integration);
}

// Google gets only the hash of the verifier here, and redeem sends the verifier itself. Both calls
// therefore need the same one, or Google refuses the code.
std::string authorize_url(const Desk& desk, const Authorization& authorization, const std::string& state) {
  const Integration& integration = *authorization.integration;
  std::vector<QueryPair> query{{"response_type", "code"},
                               {"client_id", client_of(desk, integration).id},
                               {"redirect_uri", redirect_uri(desk, integration)},
                               {"state", state}};
  if (&integration == &kClio) {
    query.emplace_back("redirect_on_decline", "true");
    return address_of(Endpoint::kClio) + "/oauth/authorize?" + write_query(query);
  }
  query.insert(query.end(), {{"scope", std::string(kDriveScope)},
                             {"access_type", "offline"},  // Only with these two does a refresh token come.
                             {"prompt", "consent"},
                             {"code_challenge", base64url(sha256(authorization.verifier))},
                             {"code_challenge_method", "S256"}});
  return address_of(Endpoint::kGoogleAccounts) + "/o/oauth2/v2/auth?" + write_query(query);
}

// The tokens come first, since asking who the person is already needs them. The grant is returned
// without being stored, so a refusal on the way leaves the account's earlier grant as it was.
Grant redeem(const Desk& desk, const Authorization& authorization, const Run& run) {
  const Integration& integration = *authorization.integration;
  std::vector<QueryPair> form{{"grant_type", "authorization_code"},
                              {"code", authorization.code},
                              {"redirect_uri", redirect_uri(desk, integration)}};
  if (&integration == &kDrive) form.emplace_back("code_verifier", authorization.verifier);
  const Answer answer = ask_for_tokens(desk, integration, std::move(form), run);
  if (is_invalid_grant(answer)) throw Refusal(400, refusals::kConnectAgain);
  const auto reply = answer.read<TokenReply>();

  Grant grant;
  grant.integration = &integration;
  grant.account = authorization.account.id;
  grant.scope = reply.scope.value_or("");
  grant.tokens = tokens_of(reply);
  (&integration == &kClio ? ask_clio_who : ask_google_who)(grant, run);
  return grant;
}

void renew(Desk& desk, Grant& grant, const Run& run) {
  const Answer answer =
      ask_for_tokens(desk, *grant.integration,
                     {{"grant_type", "refresh_token"}, {"refresh_token", grant.tokens.refresh}}, run);
  // Leaves the function by throwing, so a refused refresh token never reaches the lines below.
  if (is_invalid_grant(answer)) desk.grants.end(grant);
  grant.tokens = tokens_of(answer.read<TokenReply>(), grant.tokens.refresh);
  desk.grants.store_tokens(grant);
}

// Sends the request at most twice. A 401 before the expiry means that the token was withdrawn
// early, so it is renewed and tried once more; the second answer goes back whatever its status,
// which rules out a loop.
Answer ask_with_grant(Desk& desk, Grant& grant, const HttpRequest& request, const Run& run) {
  if (grant.tokens.expires_at - kRenewalMargin > unix_seconds()) {
    Answer answer = ask_with(grant, request, run);
    if (answer.status() != 401) return answer;
  }
  renew(desk, grant, run);
  return ask_with(grant, request, run);
}

void revoke_at_google(const Grant& grant, const Run& run) {
  const Answer answer = ask_outside(
      kDrive, form_post(address_of(Endpoint::kGoogleOAuth) + "/revoke", {{"token", grant.tokens.refresh}}),
      run);
  // Google answers 400 for a token that is no longer valid, so revoking one twice does not fail.
  const bool was_ended_before = answer.status() == 400;
  if (!answer.head.ok() && !was_ended_before) throw NoAnswer(kDrive, Sentence(answer.head.status_text()));
}

}  // namespace quorva::service::integrations
