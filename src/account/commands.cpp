/*
 * Binds the names that pages call to the functions behind them, each with its argument names in
 * the order the handler takes them. add_account_commands() first gives the table the phrases that
 * may reach a person, then adds the commands group by group. Sign-ins in progress live in
 * PendingSignIns, which handlers reach by reference, while Tokens and AnalyticsService come in as
 * arguments. Requests about the profile go through renewing(), and saving, loading or clearing
 * tokens also runs the caller's SignInSteps.
 */
#include "account/commands.h"

#include <optional>
#include <string>

#include "account/device.h"
#include "account/failures.h"
#include "account/profile.h"
#include "account/renewal.h"
#include "account/sign_in.h"
#include "account/team_policy.h"
#include "account/tokens.h"
#include "analytics/analytics.h"
#include "base/error.h"
#include "base/log.h"
#include "net/integration_refusals.h"
#include "net/line_failures.h"
#include "net/pack_refusals.h"
#include "net/refusals.h"

namespace quorva {
namespace {

// The handlers keep a reference to pending, so it has to live as long as these commands can be
// called.
void add_sign_in_commands(CommandTable& table, PendingSignIns& pending) {
  table.task("login", {"email", "password"}, login);
  table.task("register", {"email", "password", "firstName", "lastName"}, register_account);
  table.task("team_login", {"email", "password", "authUrl"}, team_login);
  table.task("resolve_auth_method", {"email"}, resolve_auth_method);
  table.task("accept_team_invite", {"token", "password"}, accept_team_invite);

  // The state that begin() returns is what the page hands to await_browser_sign_in. With another
  // one, await() throws kSignInCancelled.
  table.task("begin_browser_sign_in", {"connection"},
             [&](std::optional<std::string> connection) { return pending.browser.begin(connection); });
  table.task("await_browser_sign_in", {"state"},
             [&](std::string state) { return pending.browser.await(state); });
  // May come while await_browser_sign_in still waits: await() holds no lock during the wait, so
  // cancel() gets through and ends the attempt.
  table.urgent("cancel_browser_sign_in", {}, [&] { pending.browser.cancel(); });

  table.task("start_device_flow", {}, start_device_flow);
  table.task("poll_device_flow", {"deviceCode"}, poll_device_flow);
  table.quick("begin_web_auth", {}, [&] { return pending.web.begin(); });
}

// Goes on to the next step when one fails, so that a failure leaves as little of the account
// behind as it can. One failure is kept, the latest: when at_sign_out and tokens.forget() both
// throw, the person reads the cause from tokens.forget().
void sign_out(Tokens& tokens, AnalyticsService& analytics, const std::function<void()>& at_sign_out) {
  std::optional<Error> failure;
  // The caller's step comes first, while the tokens have not been forgotten yet.
  const std::function<void()> steps[] = {at_sign_out, [&] { tokens.forget(); }, forget_team_policy};
  for (const auto& step : steps) {
    try {
      // A step has to report its failure as Error. Another exception would leave at once and skip
      // the steps after it and the two analytics calls.
      step();
    } catch (const Error& error) {
      failure.emplace(error);  // The others are done all the same.
    }
  }
  // Asked for after the steps, so that analytics gets what tokens holds now. Both calls stand
  // before the throw, so they are made after a failed step too.
  analytics.set_token(tokens.access_token());
  analytics.set_user("");
  if (failure) throw Error(kStillSignedIn, {{"cause", failure->sentence()}});
  log_info("Auth tokens cleared");
}

// at_sign_in and at_sign_out are copied into the handlers, which are called after this function
// has returned and its steps are gone.
void add_token_commands(CommandTable& table, SignInSteps steps) {
  table.event(kAuthExpired);
  table.task("team_refresh_token", {"tokens", "refreshToken", "authUrl"},
             [](Tokens& tokens, std::string refresh_token, std::string auth_url) {
               return tokens.exchange(refresh_token, auth_url);
             });
  table.task("check_session", {"token"}, check_session);
  // Saves first: when save() throws, at_sign_in does not run. When at_sign_in throws, the command
  // fails although save() is already done.
  table.quick("save_auth_tokens", {"tokens", "accessToken", "refreshToken", "email"},
              [at_sign_in = steps.at_sign_in](Tokens& tokens, std::string access_token,
                                              std::string refresh_token, std::string email) {
                tokens.save({access_token, refresh_token, email});
                at_sign_in();
              });
  // at_sign_in runs before the page has its answer, so an Error from it reaches the page in place
  // of the loaded auth.
  table.quick("load_auth_tokens", {"tokens"}, [at_sign_in = steps.at_sign_in](Tokens& tokens) {
    SavedAuth auth = tokens.load();
    at_sign_in();
    return auth;
  });
  table.quick("clear_auth_tokens", {"tokens", "analytics"},
              [at_sign_out = steps.at_sign_out](Tokens& tokens, AnalyticsService& analytics) {
                sign_out(tokens, analytics, at_sign_out);
              });
  table.task("logout", {}, logout);
  table.task("logout_account", {"refreshToken"}, logout_account);
}

// renewing() takes a function whose first argument is the access token and gives one that wants
// Tokens ahead of it. That is why these commands name "tokens" before "token".
void add_profile_commands(CommandTable& table) {
  table.task("get_profile", {"tokens", "token"}, renewing(get_profile));
  table.task("update_profile", {"tokens", "token", "request"}, renewing(update_profile));
  table.task("update_user_preferences", {"tokens", "token", "request"}, renewing(update_user_preferences));
  table.task("delete_account", {"tokens", "token"}, renewing(delete_account));
  table.task(
      "record_consent",
      {"tokens", "token", "consentType", "consentVersion", "consentTextHash", "appVersion", "platform"},
      [](Tokens& tokens, std::string token, std::string type, std::string version, std::string text_hash,
         std::string app_version, std::string platform) {
        // Pages pass five strings, but record_consent() takes one ConsentRecord. The braces fill
        // its fields by position, and as all five are strings, the compiler would not notice two
        // that changed places.
        return renewing(record_consent)(tokens, token, {type, version, text_hash, app_version, platform});
      });
  table.task("get_consent_status", {"tokens", "token", "consentType"}, renewing(get_consent_status));
  table.task("chat_submit_feedback", {"tokens", "token", "messageId", "rating", "reason"},
             renewing(chat_submit_feedback));

  table.task("fetch_team_policy", {"tokens", "token", "teamId"},
             [](Tokens& tokens, const std::string& token, const std::string& team_id) {
               enter_team(team_id);  // Once: a call that is made again may come after the next change.
               return renewing(fetch_team_policy)(tokens, token, team_id);
             });
  table.quick("get_present_team", {}, present_team);
  table.quick("get_cached_policy", {}, get_cached_policy);
  table.quick("is_setting_locked", {"settingKey"}, is_setting_locked);
}

void add_analytics_commands(CommandTable& table) {
  table.quick("track_event", {"analytics", "eventType", "properties"},
              [](AnalyticsService& analytics, const std::string& event, const json::Value& properties) {
                analytics.track(event, properties);
              });
  table.task("flush_analytics", {"analytics"}, [](AnalyticsService& analytics) { analytics.flush(Run()); });
  table.quick("set_analytics_opt_in", {"analytics", "enabled"},
              [](AnalyticsService& analytics, bool enabled) { analytics.set_opt_in(enabled); });
  table.quick("set_analytics_token", {"analytics", "tokens", "token"},
              [](AnalyticsService& analytics, Tokens& tokens, const std::string& token) {
                // kNoAccount stands for the account the program itself keeps, so the token then
                // comes from Tokens. Another text is passed on as given.
                analytics.set_token(token == kNoAccount ? tokens.access_token() : token);
              });
  table.quick("set_analytics_user", {"analytics", "userId"},
              [](AnalyticsService& analytics, const std::string& user_id) { analytics.set_user(user_id); });
  table.quick("get_analytics_queue_size", {"analytics"},
              [](AnalyticsService& analytics) { return analytics.queue_size(); });
  // Saving and loading both use event_queue_file(), so that the one finds what the other wrote.
  table.quick("save_analytics_offline", {"analytics"},
              [](AnalyticsService& analytics) { analytics.save_queue(event_queue_file()); });
  table.quick("load_analytics_offline", {"analytics"},
              [](AnalyticsService& analytics) { return analytics.load_queue(event_queue_file()); });
}

}  // namespace

void add_account_commands(CommandTable& table, PendingSignIns& pending, SignInSteps steps) {
  // A list kept by hand: a phrase added to account/failures.h has to be added here as well, or
  // this call does not tell the table of it. The first six are declared elsewhere.
  table.phrases({kAddressNotFound,   kNothingAnswers,     kConnectionLost,   kNoAnswerCame,
                 kAnswerTooLong,     kAnsweredTooLate,    kServiceSilent,    kServiceSays,
                 kServiceUnreadable, kNoSafeAddress,      kTokenRunOut,      kSignInOver,
                 kNotRenewed,        kSignedOutMeanwhile, kSignInForProfile, kSignInForPreferences,
                 kNoPreferences,     kStillSignedIn,      kNoDeviceId,       kPortTaken,
                 kSignInCancelled,   kSignInTooLate,      kNotSignedIn,      kNoTokenYet,
                 kCodeNotEntered,    kAskedTooOften,      kCodeExpired,      kSignInDenied,
                 kBackToQuorva,      kTryAgainInQuorva,   kNotAwaited});
  // Also kept by hand, name by name, for the refusals that stand as single constants.
  table.phrases({refusals::kSignInFirst,
                 refusals::kUnknownSignIn,
                 refusals::kSignedOut,
                 refusals::kAccountDeleted,
                 refusals::kTokenExpired,
                 refusals::kUnknownDevice,
                 refusals::kWrongPassword,
                 refusals::kTooManyWrongPasswords,
                 refusals::kTooManyAttempts,
                 refusals::kSignUpClosed,
                 refusals::kTermsFirst,
                 refusals::kEmailTaken,
                 refusals::kEmailUnknown,
                 refusals::kEmailNotWhole,
                 refusals::kNameTooLong,
                 refusals::kPasswordTooShort,
                 refusals::kPasswordTooLong,
                 refusals::kUnknownCode,
                 refusals::kInviteAccepted,
                 refusals::kInviteExpired,
                 refusals::kInviteUnknown,
                 refusals::kAlreadyMember,
                 refusals::kTeamNameLength,
                 refusals::kTeamNotFound,
                 refusals::kNoMember,
                 refusals::kOnlyAdmins,
                 refusals::kNotInTeam,
                 refusals::kOwnerStays,
                 refusals::kSyncsAsAnother,
                 refusals::kServiceFault,
                 refusals::kRulesTooLarge,
                 refusals::kNothingHere,
                 refusals::kNoRelease,
                 refusals::kFormOfAnotherPage,
                 refusals::kOnlyAtItsAddress,
                 refusals::kOnlyOnThisComputer,
                 refusals::kOnlyItsPerson,
                 refusals::kOnlyQuorva,
                 refusals::kFeedbackStored,
                 refusals::kFeedbackStoredShared,
                 refusals::kNoRoom});
  // This array and the next are given whole, from begin to end, so a refusal added to either needs
  // no change here.
  table.phrases({std::begin(refusals::kIntegrationRefusals), std::end(refusals::kIntegrationRefusals)});
  table.phrases({std::begin(refusals::kPackRefusals), std::end(refusals::kPackRefusals)});
  add_sign_in_commands(table, pending);
  // The last use of steps, so it can be moved.
  add_token_commands(table, std::move(steps));
  add_profile_commands(table);
  add_analytics_commands(table);
  // A page asks for the id first and passes it back as "deviceId" below, since create_device_jwt()
  // reads no stored id itself.
  table.quick("get_or_create_device_id", {}, get_or_create_device_id);
  table.quick("create_device_jwt", {"deviceId"}, create_device_jwt);
}

}  // namespace quorva
