// What the service keeps of a person: name, wishes, consents, opinions. All of these throw Error with a text
// for the person.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "account/sign_in_records.h"
#include "json/record.h"

namespace quorva {

// What is none stays as it is.
struct UpdateProfileRequest {
  std::optional<std::string> first_name;
  std::optional<std::string> last_name;
  static const json::Record record;
};
struct ProfileNames {
  std::string first_name;
  std::string last_name;
  static const json::Record record;
};
struct UserPreferencesRequest {
  std::optional<bool> marketing_email;
  std::optional<bool> product_announcements;
  static const json::Record record;
};

struct ConsentRecord {
  std::string consent_type;
  std::string consent_version;
  std::string consent_text_hash;
  std::string app_version;
  std::string platform;
  static const json::Record record;
};

ProfileNames get_profile(const std::string& access_token);
json::Value update_profile(const std::string& access_token, const UpdateProfileRequest& request);
json::Value update_user_preferences(const std::string& access_token, const UserPreferencesRequest& request);
json::Value record_consent(const std::string& access_token, const ConsentRecord& consent);
json::Value get_consent_status(const std::string& access_token, const std::string& consent_type);
json::Value chat_submit_feedback(const std::string& access_token, const std::string& message_id,
                                 int32_t rating, const std::optional<std::string>& reason);
AccountDeletionResponse delete_account(const std::string& access_token);

}  // namespace quorva
