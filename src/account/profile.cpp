/*
 * Carries the person's profile, preferences, consents, feedback and account deletion to the
 * service. Each function builds one request with the given access token and hands it to
 * call_service() with three texts: for no answer, for a refusal and for an answer that cannot be
 * read. Nothing is renewed or tried again here; the commands wrap these functions in renewing()
 * for that. The records at the top fix the JSON names of the fields.
 */
#include "account/profile.h"

#include "account/service_calls.h"
#include "account/tokens.h"
#include "base/query.h"

namespace quorva {

// A name that is none is left out of the JSON, so the service can tell "leave it" from a new
// value. With only first_name set to "Ada", the body is {"first_name":"Ada"}.
const json::Record UpdateProfileRequest::record{
    "UpdateProfileRequest",
    json::field("first_name", &UpdateProfileRequest::first_name).defaulted().omit_empty(),
    json::field("last_name", &UpdateProfileRequest::last_name).defaulted().omit_empty(),
};
// Names may be missing from the service's answer; defaulted() lets it be read all the same.
const json::Record ProfileNames::record{
    "ProfileNames",
    json::field("first_name", &ProfileNames::first_name).defaulted(),
    json::field("last_name", &ProfileNames::last_name).defaulted(),
};
// The optional keeps a choice of false apart from one that was not made, which is left out.
const json::Record UserPreferencesRequest::record{
    "UserPreferencesRequest",
    json::field("marketing_email", &UserPreferencesRequest::marketing_email).defaulted().omit_empty(),
    json::field("product_announcements", &UserPreferencesRequest::product_announcements)
        .defaulted()
        .omit_empty(),
};
// No field is defaulted or left out when empty, so a consent goes to the service with all five.
const json::Record ConsentRecord::record{
    "ConsentRecord",
    json::field("consent_type", &ConsentRecord::consent_type),
    json::field("consent_version", &ConsentRecord::consent_version),
    json::field("consent_text_hash", &ConsentRecord::consent_text_hash),
    json::field("app_version", &ConsentRecord::app_version),
    json::field("platform", &ConsentRecord::platform),
};

ProfileNames get_profile(const std::string& access_token) {
  return call_service<ProfileNames>(
      request_as(access_token, "GET", "/api/v2/users/me"),
      {"get_profile request failed: {why}", "get_profile failed ({status}): {why}",
       "Failed to parse get_profile response: {why}"});
}

json::Value update_profile(const std::string& access_token, const UpdateProfileRequest& request) {
  // Checked before the request is built, so the person reads what to do instead of a refusal, and
  // nothing is sent.
  if (is_nobody(access_token)) throw Error(kSignInForProfile);
  return call_service<json::Value>(
      request_as(access_token, "PATCH", "/api/v2/users/me", json::to_json_string(request)),
      {"update_profile request failed: {why}", "update_profile failed ({status}): {why}",
       "Failed to parse update_profile response: {why}"});
}

json::Value update_user_preferences(const std::string& access_token, const UserPreferencesRequest& request) {
  if (is_nobody(access_token)) throw Error(kSignInForPreferences);
  try {
    return call_service<json::Value>(
        request_as(access_token, "POST", "/api/v2/users/me/preferences", json::to_json_string(request)),
        {"update_user_preferences failed: {why}", "update_user_preferences failed ({status}): {why}",
         "Failed to parse preferences response: {why}"});
  } catch (const ServiceRefusal& refusal) {
    // A 404 here is taken to mean that this service has no such endpoint yet. Other refusals are
    // thrown on as they are, so that a caller can still see their status.
    if (refusal.status == 404) throw Error(kNoPreferences);
    throw;
  }
}

json::Value record_consent(const std::string& access_token, const ConsentRecord& consent) {
  return call_service<json::Value>(
      request_as(access_token, "POST", "/api/consent/", json::to_json_string(consent)),
      {"record_consent request failed: {why}", "record_consent failed ({status}): {why}",
       "Failed to parse consent response: {why}"});
}

json::Value get_consent_status(const std::string& access_token, const std::string& consent_type) {
  // Encoded because it becomes part of the address: an "&" within the type would otherwise begin
  // another parameter.
  return call_service<json::Value>(
      request_as(access_token, "GET", "/api/consent/?consent_type=" + encode_query_value(consent_type)),
      {"get_consent_status request failed: {why}", "get_consent_status failed ({status}): {why}",
       "Failed to parse consent response: {why}"});
}

json::Value chat_submit_feedback(const std::string& access_token, const std::string& message_id,
                                 int32_t rating, const std::optional<std::string>& reason) {
  // Without a reason the key is still sent, as null, unlike the unset fields of the update
  // requests, which are left out.
  json::Value::Object feedback{{"message_id", message_id}, {"rating", rating}, {"reason", nullptr}};
  if (reason) feedback["reason"] = *reason;
  return call_service<json::Value>(
      request_as(access_token, "POST", "/api/v2/chat/feedback", json::to_json_string(json::Value(feedback))),
      {"Feedback request failed: {why}", "Feedback failed ({status})", "Feedback request failed: {why}"});
}

AccountDeletionResponse delete_account(const std::string& access_token) {
  // The fixed body is the confirmation sent along with the request. The third text names status
  // 200 because it is for an answer that came without a refusal but could not be read.
  return call_service<AccountDeletionResponse>(
      request_as(access_token, "DELETE", "/api/v2/auth/account/", R"({"confirm":"DELETE"})"),
      {"Delete account request failed: {why}", "Delete account failed ({status}): {why}",
       "Delete account failed (200): {why}"});
}

}  // namespace quorva
