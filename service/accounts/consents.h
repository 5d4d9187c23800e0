// What people have agreed to, kept so that it can be shown later.
#pragma once

#include <string>

#include "db/engine/database.h"
#include "json/record.h"

namespace quorva::service {

inline constexpr const char* kTermsVersion = "2026-05-16";

struct Consent {
  std::string consent_type;  // "terms_of_service"
  std::string consent_version;
  std::string consent_text_hash;  // SHA-256 of what the person has read.
  std::string app_version;
  std::string platform;
  static const json::Record record;
};

void record_consent(const Connection& db, const std::string& account, const Consent& consent);
void record_consent_on_page(const Connection& db, const std::string& account);  // To the terms, as pages ask.

}  // namespace quorva::service
