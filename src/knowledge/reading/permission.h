// Whether the person lets the program look into files. When that can't be asked, they don't.
#pragma once

#include <optional>
#include <string>

#include "base/phrase.h"
#include "db/engine/database.h"

namespace quorva {

bool is_content_analysis_enabled(const Connection& db);

inline constexpr Phrase kTermsNotAccepted{
    "consent.missing", "Please agree to the Terms of Service and the Privacy Policy first.",
    Fixed("Consent required — Terms of Service not accepted")};
inline constexpr Phrase kTermsUnreadable{
    "consent.unreadable", "Quorva can’t tell whether you have agreed to the Terms of Service: {details}",
    Fixed("Consent required — failed to read setting: {details}")};
std::optional<Sentence> missing_consent(const Connection& db);  // The refusal, unless the terms are accepted.

}  // namespace quorva
