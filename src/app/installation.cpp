/*
 * Describes to JSON where the program lies; kInstallKinds holds the words for `kind`, and the
 * struct's default must be among them.
 */
#include "app/installation.h"

#include "json/words.h"

namespace quorva {

constexpr auto kInstallKinds = json::words("unsupported");
const json::Record InstallLocation::record{
    "InstallLocation",
    json::field("shouldOfferMove", &InstallLocation::should_offer_move),
    json::word_field<kInstallKinds>("kind", &InstallLocation::kind),
    json::field("appPath", &InstallLocation::app_path),
    json::field("translocated", &InstallLocation::translocated),
};

}  // namespace quorva
