// What goes wrong in a sync, in words that pages translate.
#pragma once

#include "base/phrase.h"

namespace quorva::sync {

// The number chooses between the forms: three changes read "refused 3 changes". The singular of
// the Fixed wording has its 1 written out, so only its plural uses the count.
inline constexpr Phrase kChangesRefused{
    "sync.changes_refused",
    "The service refused {count} change, which stays here. Check the date and time of this computer.",
    "The service refused {count} changes, which stay here. Check the date and time of this computer.",
    Fixed("Push failed: the service refused 1 change, which stays here. Check the date and time of this "
          "computer.",
          "Push failed: the service refused {count} changes, which stay here. Check the date and time of "
          "this computer.")};
// Whoever fills this in must give both values, though the translated text shows the reason alone:
// the id appears in the Fixed wording.
inline constexpr Phrase kChangeRefused{"sync.change_refused", "A change was left out: {reason}",
                                       Fixed("Skipping event {id}: {reason}")};
// Needs the id as well as the cause, for the same reason.
inline constexpr Phrase kRuleNotMerged{"sync.rule_not_merged",
                                       "A rule from your account could not be taken over: {cause}",
                                       Fixed("Failed to merge remote rule {id}: {cause}")};

}  // namespace quorva::sync
