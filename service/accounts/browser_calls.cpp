// The pages that Quorva opens in the browser: a new account, a new password, and what there is to read.
#include <chrono>

#include "base/clock.h"
#include "base/query.h"
#include "base/signatures.h"
#include "net/refusals.h"
#include "os/file_store.h"
#include "os/folders.h"
#include "service/accounts/calls.h"
#include "service/accounts/consents.h"
#include "service/accounts/referrals.h"
#include "service/http/page.h"

namespace quorva::service {
namespace fs = std::filesystem;
namespace {

constexpr std::chrono::minutes kResetTime{15};

// Takes the person back into Quorva, signed in. Quorva believes it only with the state that it gave.
std::string link_back(const TokenReply& tokens, const std::string& state) {
  return "com.quorva.quorva://auth/complete?" + write_query({{"access_token", tokens.access_token},
                                                             {"refresh_token", tokens.refresh_token},
                                                             {"state", state}});
}

Reply register_page(const Office& office, const Request& request, Fields values, unsigned status = 200) {
  if (!office.is_sign_up_open())
    return message_page("By invitation only", std::string(refusals::kSignUpClosed.text), 403);
  values["shared"] = flag(office.is_shared());
  values["query"] = request.query_text;
  values["tos_acked"] = flag(value_of(request.query, "tos_acked") == "1");
  return page_reply("register", values, status);
}

Reply register_person(Office& office, const std::string& address, const Request& request) {
  Fields form = request.form();
  try {
    if (value_of(request.query, "tos_acked") != "1" && value_of(form, "agreed").empty()) {
      throw Refusal(400, refusals::kTermsFirst);
    }
    const Account account = office.sign_up(request, value_of(form, "email"), value_of(form, "password"),
                                           value_of(form, "first_name"), value_of(form, "last_name"));
    record_consent_on_page(office.database, account.id);
    count_referral(office.database, value_of(request.query, "ref"));
    const std::string state = value_of(request.query, "state");
    const std::string link = state.empty() ? "" : link_back(office.sign_ins.start(account), state);
    return page_reply(
        "registered",
        {{"email", account.email}, {"link", link}, {"address", office.is_shared() ? address : ""}});
  } catch (const Refusal& refusal) {
    form["error"] = refusal.what();
    return register_page(office, request, std::move(form), refusal.status);
  }
}

// There is no email that could prove who somebody is. But in the folder of its own service only this user's
// Quorva can leave a file. For a shared one see password_resets.h.
fs::path reset_code_file(const Office& office) {
  return office.folder / "reset_code";
}

bool is_reset_code(const Office& office, const std::string& given) {
  if (office.is_shared()) return office.resets.account_of(given).has_value();
  std::error_code missing;
  const auto written = fs::last_write_time(reset_code_file(office), missing);
  if (missing || fs::file_time_type::clock::now() - written > kResetTime) return false;
  return equal_secrets(read_file(reset_code_file(office)).value_or(""), given) && !given.empty();
}

Reply how_to_get_code(const Office& office) {
  if (office.is_shared()) {
    return message_page(
        "Ask for a new link",
        "This service sends no email. Whoever runs it can give you a link with which you choose "
        "a new password. Each link works once.",
        403);
  }
  return message_page(
      "Open this page from Quorva",
      "In Quorva, choose \"Forgot your password?\" where you sign in. That way it is sure that "
      "nobody else changes your password.",
      403);
}

// A link of a shared service is for one account, whatever the form says.
std::optional<Account> account_of_link(const Office& office, const Request& request) {
  const auto id = office.resets.account_of(value_of(request.query, "code"));
  return id ? office.accounts.find(*id) : std::nullopt;
}

Reply reset_page(const Office& office, const Request& request, Fields values = {}, unsigned status = 200) {
  if (!is_reset_code(office, value_of(request.query, "code"))) return how_to_get_code(office);
  if (const auto account = account_of_link(office, request)) values["email"] = account->email;
  values["shared"] = flag(office.is_shared());
  values["query"] = request.query_text;
  return page_reply("reset", values, status);
}

Reply reset_password(Office& office, const Request& request) {
  const Fields form = request.form();
  const std::string email = value_of(form, "email");
  if (!is_reset_code(office, value_of(request.query, "code"))) return how_to_get_code(office);
  try {
    office.limit_rate(request);
    const auto account =
        office.is_shared() ? account_of_link(office, request) : office.accounts.find_email(email);
    if (!account) throw Refusal(404, refusals::kEmailUnknown);
    office.accounts.set_password(account->id, value_of(form, "password"));
    office.sign_ins.end_all(account->id);  // Whoever knew the old one is out.
    fs::remove(reset_code_file(office));
    return message_page("Your password is changed", "Go back to Quorva and sign in with the new one.");
  } catch (const Refusal& refusal) {
    return reset_page(office, request, {{"email", email}, {"error", refusal.what()}}, refusal.status);
  }
}

Fields where_it_runs(const Office& office) {
  if (office.is_shared()) return {{"shared", flag(true)}, {"address", office.sharing->address}};
  return {{"folder", office.folder.parent_path().string()}, {"private_folder", private_folder().string()}};
}

}  // namespace

void add_browser_calls(Server& server, Office& office) {
  server.get("/auth/register", [&](const Request& request) { return register_page(office, request, {}); });
  server.post_slow("/auth/register", [&](const Request& request) {
    return register_person(office, server.address(), request);
  });
  server.get("/auth/reset", [&](const Request& request) { return reset_page(office, request); });
  server.post_slow("/auth/reset", [&](const Request& request) { return reset_password(office, request); });

  server.get("/terms-and-conditions",
             [&](const Request&) { return page_reply("terms", where_it_runs(office)); });
  server.get("/privacy-policy", [&](const Request&) {
    return page_reply(office.is_shared() ? "privacy_shared" : "privacy", where_it_runs(office));
  });
  server.get("/ai-disclosures", [&](const Request&) { return page_reply("ai", where_it_runs(office)); });
}

}  // namespace quorva::service
