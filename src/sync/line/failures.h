// What goes wrong in a sync, in words that pages translate.
#pragma once

#include "base/phrase.h"

namespace quorva::sync {

inline constexpr Phrase kChangesRefused{
    "sync.changes_refused",
    "Push failed: the service refused 1 change, which stays here. Check the date and time of this computer.",
    "Push failed: the service refused {count} changes, which stay here. Check the date and time of this "
    "computer."};
inline constexpr Phrase kChangeRefused{"sync.change_refused", "Skipping event {id}: {reason}"};
inline constexpr Phrase kRuleNotMerged{"sync.rule_not_merged", "Failed to merge remote rule {id}: {cause}"};

}  // namespace quorva::sync
