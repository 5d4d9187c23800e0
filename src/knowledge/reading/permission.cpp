/*
 * Turns two stored settings into permissions: only an exact "true", or for content analysis also
 * "1", counts as a yes, and any other text is a no.
 */
#include "knowledge/reading/permission.h"

#include "db/settings.h"

namespace quorva {

bool is_content_analysis_enabled(const Connection& db) {
  const auto setting = read_setting_if_readable(db, "content_analysis_enabled");
  return setting == "true" || setting == "1";
}

std::optional<Sentence> missing_consent(const Connection& db) {
  try {
    if (read_setting(db, "tos_accepted") == "true") return std::nullopt;
    return Sentence(kTermsNotAccepted);
  } catch (const DatabaseError& error) {
    return Sentence(kTermsUnreadable, {{"details", error.sentence()}});
  }
}

}  // namespace quorva
