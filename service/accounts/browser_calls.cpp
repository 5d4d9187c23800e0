// The pages that Quorva opens in the browser: a new account, a new password, and what there is to read.
#include <algorithm>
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

// How old the file with the code may be. It applies to a service that is not shared.
constexpr std::chrono::minutes kResetTime{15};

// Takes the person back into Quorva, signed in. Quorva believes it only with the state that it gave.
std::string link_back(const TokenReply& tokens, const std::string& state) {
  return "com.quorva.quorva://auth/complete?" + write_query({{"access_token", tokens.access_token},
                                                             {"refresh_token", tokens.refresh_token},
                                                             {"state", state}});
}

// In Chinese and Korean the family name comes first.
std::vector<Fields> name_fields(const Language& language, const Fields& form) {
  // One entry for each input of the form. `typed` puts back what the person wrote when the form
  // returns with an error, and `kind` has the words by which browsers fill in names.
  std::vector<Fields> names{{{"field", "first_name"},
                             {"label", page_text(language, "register.firstName")},
                             {"typed", value_of(form, "first_name")},
                             {"kind", "given-name"}},
                            {{"field", "last_name"},
                             {"label", page_text(language, "register.lastName")},
                             {"typed", value_of(form, "last_name")},
                             {"kind", "family-name"}}};
  // Chinese has several codes that begin with "zh", so the start is compared; Korean is compared
  // whole.
  if (language.code() == "ko" || language.code().starts_with("zh")) std::ranges::reverse(names);
  // Set after the reversal, so that it marks whichever field is shown first.
  names.front()["is_first"] = flag(true);
  return names;
}

// Shows the empty form as well as one that was refused, then with `values` from the form, the
// error and the status of the refusal. When sign-up is closed, the answer is 403 whatever status
// was asked for.
Reply register_page(const Office& office, const Request& request, Fields values, unsigned status = 200) {
  if (!office.is_sign_up_open())
    return refusal_page(request.language(), "byInvitation", Refusal(403, refusals::kSignUpClosed));
  values["shared"] = flag(office.is_shared());
  // register_person reads `state`, `ref` and `tos_acked` from the query, not from the form, so the
  // page needs the query to hand it on.
  values["query"] = request.query_text;
  values["tos_acked"] = flag(value_of(request.query, "tos_acked") == "1");
  return page_reply(request.language(), "register", values, status,
                    {{"names", name_fields(request.language(), values)}});
}

// Creates the account, then records consent and counts the referral, and last signs the person in.
// The order matters: consent needs the account's id, and a refused sign-up must not count as a
// referral.
Reply register_person(Office& office, const std::string& address, const Request& request) {
  Fields form = request.form();
  try {
    // The terms may have been accepted before the page was opened, which the query says, or on the
    // page itself, by the field `agreed`. One of the two is enough.
    if (value_of(request.query, "tos_acked") != "1" && value_of(form, "agreed").empty()) {
      throw Refusal(400, refusals::kTermsFirst);
    }
    const Account account = office.sign_up(request, value_of(form, "email"), value_of(form, "password"),
                                           value_of(form, "first_name"), value_of(form, "last_name"));
    record_consent_on_page(office.database, account.id);
    count_referral(office.database, value_of(request.query, "ref"));
    const std::string state = value_of(request.query, "state");
    // Without a state there is no Quorva waiting for an answer. Then no sign-in is started, and
    // the page gets an empty link.
    const std::string link = state.empty() ? "" : link_back(office.sign_ins.start(account), state);
    return page_reply(
        request.language(), "registered",
        {{"email", account.email}, {"link", link}, {"address", office.is_shared() ? address : ""}});
  } catch (const Refusal& refusal) {
    // The form goes back with everything that was typed, so only the mistake has to be corrected.
    form["error"] = request.language().say(refusal.sentence());
    return register_page(office, request, std::move(form), refusal.status);
  }
}

// There is no email that could prove who somebody is. But in the folder of its own service only this user's
// Quorva can leave a file. For a shared one see password_resets.h.
fs::path reset_code_file(const Office& office) {
  return office.folder / "reset_code";
}

// Two kinds of code: a shared service looks up which account the code is for, any other compares
// it with the file that Quorva left in the folder.
bool is_reset_code(const Office& office, const std::string& given) {
  if (office.is_shared()) return office.resets.account_of(given).has_value();
  std::error_code missing;
  const auto written = fs::last_write_time(reset_code_file(office), missing);
  // `missing` must be tested first, as the time means nothing without a file. A code written 14
  // minutes ago still counts, one of 16 minutes does not.
  if (missing || fs::file_time_type::clock::now() - written > kResetTime) return false;
  // The file may be gone since its time was read, and then reads as empty. An empty code is
  // refused by itself, or it would match that.
  return equal_secrets(read_file(reset_code_file(office)).value_or(""), given) && !given.empty();
}

Reply how_to_get_code(const Office& office, const Request& request) {
  return message_page(request.language(), office.is_shared() ? "askForLink" : "openFromQuorva", 403);
}

// A link of a shared service is for one account, whatever the form says.
std::optional<Account> account_of_link(const Office& office, const Request& request) {
  // Empty, too, when the code is known but its account has been deleted since.
  const auto id = office.resets.account_of(value_of(request.query, "code"));
  return id ? office.accounts.find(*id) : std::nullopt;
}

// Checks the code itself, so it can be called from anywhere. When reset_password comes back here
// with an error and the code has run out meanwhile, the person sees how to get a new one instead
// of the form.
Reply reset_page(const Office& office, const Request& request, Fields values = {}, unsigned status = 200) {
  if (!is_reset_code(office, value_of(request.query, "code"))) return how_to_get_code(office, request);
  // Replaces the address that came from the form, so the page names the account whose password
  // will change.
  if (const auto account = account_of_link(office, request)) values["email"] = account->email;
  values["shared"] = flag(office.is_shared());
  values["query"] = request.query_text;
  return page_reply(request.language(), "reset", values, status);
}

Reply reset_password(Office& office, const Request& request) {
  const Fields form = request.form();
  const std::string email = value_of(form, "email");
  if (!is_reset_code(office, value_of(request.query, "code"))) return how_to_get_code(office, request);
  try {
    office.limit_rate(request);
    // In a shared service the code decides whose password it is. Elsewhere the form does, since
    // the code only proves access to the folder.
    const auto account =
        office.is_shared() ? account_of_link(office, request) : office.accounts.find_email(email);
    if (!account) throw Refusal(404, refusals::kEmailUnknown);
    // Throws Refusal for a password that is too short, before anything has changed. The sign-ins
    // and the code are still there then, and the same page can be sent again.
    office.accounts.set_password(account->id, value_of(form, "password"));
    office.sign_ins.end_all(account->id);  // Whoever knew the old one is out.
    // Last, so that the code in the file is used up only by a reset that worked.
    fs::remove(reset_code_file(office));
    return message_page(request.language(), "passwordChanged");
  } catch (const Refusal& refusal) {
    return reset_page(office, request,
                      {{"email", email}, {"error", request.language().say(refusal.sentence())}},
                      refusal.status);
  }
}

// Translations lead to the English text, which counts. Whoever looks at it goes on in their own language.
Reply legal_page(const Office& office, const Request& request, std::string_view name) {
  // Only the presence of `original` counts, whatever its value.
  const bool is_original = request.query.contains("original");
  const Language& language = is_original ? Language::english() : request.language();
  Fields values{{"version", std::string(kTermsVersion)},
                {"translated", flag(&language != &Language::english())},
                {"folder", office.folder.parent_path().string()},
                {"private_folder", private_folder().string()}};
  if (office.is_shared()) values.insert({{"shared", flag(true)}, {"address", office.sharing->address}});
  return page_reply(language, name, values);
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
             [&](const Request& request) { return legal_page(office, request, "terms"); });
  server.get("/privacy-policy", [&](const Request& request) {
    return legal_page(office, request, office.is_shared() ? "privacy_shared" : "privacy");
  });
  server.get("/ai-disclosures", [&](const Request& request) { return legal_page(office, request, "ai"); });
}

}  // namespace quorva::service
