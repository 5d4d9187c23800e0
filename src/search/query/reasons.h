// Why a file fits a request. Other programs read these texts; pages have words of their own for most of them.
#pragma once

#include "base/phrase.h"

namespace quorva::search {

inline constexpr Phrase kModifiedThen{"match.modified", "modified in range"};
inline constexpr Phrase kCreatedThen{"match.created", "created in range"};
inline constexpr Phrase kBearsDate{"match.document_date", "document date in range"};
inline constexpr Phrase kAuthoredThen{"match.authored", "authored in range"};
inline constexpr Phrase kTakenThen{"match.taken", "taken in range"};
inline constexpr Phrase kDatedByName{"match.dated_by_name", "dated in range (from the filename)"};
inline constexpr Phrase kDatedThen{"match.dated", "file dates to this range"};
inline constexpr Phrase kHasType{"match.type", "{type} file"};
inline constexpr Phrase kHasPlace{"match.place", "has location"};
inline constexpr Phrase kTakenWith{"match.camera", "{name}"};
inline constexpr Phrase kHasSize{"match.dimensions", "{width}x{height}"};
inline constexpr Phrase kIsBy{"match.author", "by {name}"};
inline constexpr Phrase kHasPages{"match.pages", "{count} page", "{count} pages"};
inline constexpr Phrase kHasWords{"match.words", "{count} word", "{count} words"};
inline constexpr Phrase kMentions{"match.mentions", "mentions the named entity"};
inline constexpr Phrase kIsSensitive{"match.sensitive", "contains sensitive data"};
inline constexpr Phrase kIsScanned{"match.scanned", "scanned"};
inline constexpr Phrase kIsFrom{"match.host", "from {name}"};

inline constexpr Phrase kReasons[] = {
    kModifiedThen, kCreatedThen, kBearsDate, kAuthoredThen, kTakenThen, kDatedByName,
    kDatedThen,    kHasType,     kHasPlace,  kTakenWith,    kHasSize,   kIsBy,
    kHasPages,     kHasWords,    kMentions,  kIsSensitive,  kIsScanned, kIsFrom,
};

}  // namespace quorva::search
