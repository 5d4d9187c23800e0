#include "app/installation.h"

#include <unistd.h>

namespace quorva {

const json::Record InstallLocation::record{
    "InstallLocation",
    json::field("shouldOfferMove", &InstallLocation::should_offer_move),
    json::field("kind", &InstallLocation::kind),
    json::field("appPath", &InstallLocation::app_path),
    json::field("translocated", &InstallLocation::translocated),
};

const json::Record SelfUpdateCheck::record{
    "SelfUpdateCheck",
    json::field("viable", &SelfUpdateCheck::viable),
    json::field("reason", &SelfUpdateCheck::reason),
    json::field("appPath", &SelfUpdateCheck::app_path),
};

SelfUpdateCheck check_self_update(const std::filesystem::path& program) {
  const bool viable = !program.empty() && access(program.parent_path().c_str(), W_OK) == 0;
  return {viable, viable ? std::nullopt : std::optional<std::string>("read_only"), program.string()};
}

}  // namespace quorva
