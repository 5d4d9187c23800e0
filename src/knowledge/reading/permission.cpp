#include "knowledge/reading/permission.h"

#include <fmt/format.h>

#include "db/settings.h"

namespace quorva {

bool is_content_analysis_enabled(const Connection& db) {
  const auto setting = read_setting_if_readable(db, "content_analysis_enabled");
  return setting == "true" || setting == "1";
}

std::optional<std::string> missing_consent(const Connection& db) {
  try {
    if (read_setting(db, "tos_accepted") == "true") return std::nullopt;
    return "Consent required — Terms of Service not accepted";
  } catch (const DatabaseError& error) {
    return fmt::format("Consent required — failed to read setting: {}", error.what());
  }
}

}  // namespace quorva
