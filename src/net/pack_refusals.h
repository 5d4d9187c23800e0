// What Quorva's service says when a rule pack can't be shared or found, as those of net/refusals.h.
#pragma once

#include "base/phrase.h"

namespace quorva::refusals {

// The first three each name something that was not found: the creator, the pack, or a rule chosen
// for sharing.
inline constexpr Phrase kNoCreator{"pack.no_creator", "There is no such creator."};
inline constexpr Phrase kNoPack{"pack.none", "There is no such rule pack."};
inline constexpr Phrase kRuleNotInAccount{"pack.rule_not_in_account",
                                          "One of the chosen rules is not in your account."};
// Concerns importing, where most of this file is about sharing. "Nothing was imported" holds only
// if the size of old and new rules together is checked before the first one is stored. The 4 MB
// are fixed in the words, as in kRulesTooLarge of net/refusals.h.
inline constexpr Phrase kNoRoomForPack{"pack.no_room",
                                       "With this pack, your rules would be larger than 4 MB together. "
                                       "Delete some first. Nothing was imported."};
inline constexpr Phrase kTooManyPacks{"pack.too_many", "An account can share at most {most} packs."};

// The bounds come in as {least} and {most} and are both inclusive: with {least} at 5, a title of 5
// characters passes and one of 4 gets this text.
inline constexpr Phrase kPackTitleShort{"pack.title_short",
                                        "Use at least {least} characters for the listing title."};
inline constexpr Phrase kPackDescriptionShort{"pack.description_short",
                                              "Use at least {least} characters for the description."};
inline constexpr Phrase kPackTitleLong{"pack.title_long",
                                       "Use at most {most} characters for the listing title."};
inline constexpr Phrase kPackDescriptionLong{"pack.description_long",
                                             "Use at most {most} characters for the description."};
inline constexpr Phrase kPackCategoryLong{"pack.category_long",
                                          "Use at most {most} characters for the category."};
inline constexpr Phrase kPackTagLong{"pack.tag_long", "Use at most {most} characters for a tag."};
// An empty category has a text of its own, since kPackCategoryLong speaks only of the upper bound.
inline constexpr Phrase kPackNeedsCategory{"pack.needs_category", "Enter a category."};
inline constexpr Phrase kPackNeedsRule{"pack.needs_rule", "Choose at least one saved rule."};
inline constexpr Phrase kPackTags{"pack.too_many_tags", "Use no more than {most} tags."};

// From here on {rule} names the one rule that stands in the way, so that the person can find it
// among several chosen ones.
inline constexpr Phrase kRuleUnreadable{"pack.rule_unreadable",
                                        "The rule \"{rule}\" cannot be shared: it cannot be read."};
inline constexpr Phrase kRuleNested{"pack.rule_nested",
                                    "The rule \"{rule}\" cannot be shared: it has nested condition groups."};
inline constexpr Phrase kRuleLinked{"pack.rule_linked",
                                    "The rule \"{rule}\" cannot be shared: it is linked to a fallback rule."};
inline constexpr Phrase kRuleNameLong{
    "pack.rule_name_long", "The rule \"{rule}\" cannot be shared: its name has more than {most} characters."};
// The unit is part of the text, so {most} is a number of kilobytes. A limit held in bytes must be
// divided before it is filled in.
inline constexpr Phrase kRuleLarge{"pack.rule_large",
                                   "The rule \"{rule}\" cannot be shared: it is larger than {most} KB."};

// Holds each phrase of this file once. The order is not quite that of the declarations:
// kNoRoomForPack comes last. A phrase added above must be entered here by hand, as the compiler
// does not notice one that is left out.
inline constexpr Phrase kPackRefusals[] = {
    kNoCreator,         kNoPack,
    kRuleNotInAccount,  kTooManyPacks,
    kPackTitleShort,    kPackDescriptionShort,
    kPackTitleLong,     kPackDescriptionLong,
    kPackCategoryLong,  kPackTagLong,
    kPackNeedsCategory, kPackNeedsRule,
    kPackTags,          kRuleUnreadable,
    kRuleNested,        kRuleLinked,
    kRuleNameLong,      kRuleLarge,
    kNoRoomForPack,
};

}  // namespace quorva::refusals
