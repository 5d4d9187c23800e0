// What is wrong with a regular expression that a person has written. Fits into brackets behind it.
#pragma once

#include "base/phrase.h"

namespace quorva {

// Pairs a code with a short English clause for each way in which a pattern can fail to compile.
// `fault()` in patterns.cpp chooses one by the error number of PCRE2, and takes
// `kPatternUnreadable` for a number that has no clause of its own.
inline constexpr Phrase kParenthesisNotClosed{"pattern.parenthesis_not_closed", "a “(” is never closed"};
inline constexpr Phrase kParenthesisNotOpened{"pattern.parenthesis_not_opened", "a “)” has no “(”"};
inline constexpr Phrase kBracketNotClosed{"pattern.bracket_not_closed", "a “[” is never closed"};
inline constexpr Phrase kRangeBackwards{"pattern.range_backwards", "a range such as “a-z” runs backwards"};
inline constexpr Phrase kNothingToRepeat{"pattern.nothing_to_repeat",
                                         "“*”, “+” or “?” stands where there is nothing to repeat"};
inline constexpr Phrase kEndsWithBackslash{"pattern.ends_with_backslash", "nothing follows its last “\\”"};
inline constexpr Phrase kPatternUnreadable{"pattern.unreadable", "Quorva can’t read it"};

// These are copies, so a phrase added above has to be added here too.
inline constexpr Phrase kPatternFaults[] = {
    kParenthesisNotClosed, kParenthesisNotOpened, kBracketNotClosed,  kRangeBackwards,
    kNothingToRepeat,      kEndsWithBackslash,    kPatternUnreadable,
};

}  // namespace quorva
