#include "app/installation.h"

namespace quorva {

const json::Record InstallLocation::record{
    "InstallLocation",
    json::field("shouldOfferMove", &InstallLocation::should_offer_move),
    json::field("kind", &InstallLocation::kind),
    json::field("appPath", &InstallLocation::app_path),
    json::field("translocated", &InstallLocation::translocated),
};

}  // namespace quorva
