// Why a file fits a request. Other programs read these texts; pages have words of their own for most of them.
#pragma once

#include "base/phrase.h"

namespace quorva::search {

// The date phrases differ by which date of the file fell into the period: one from the disk, one
// in the content, or one in the name. Braces in the texts mark values to be filled in.
inline constexpr Phrase kModifiedThen{"match.modified", "Changed in that period", Fixed("modified in range")};
inline constexpr Phrase kCreatedThen{"match.created", "Created in that period", Fixed("created in range")};
inline constexpr Phrase kBearsDate{"match.document_date", "Mentions a date in that period",
                                   Fixed("document date in range")};
inline constexpr Phrase kAuthoredThen{"match.authored", "Written in that period", Fixed("authored in range")};
inline constexpr Phrase kTakenThen{"match.taken", "Taken in that period", Fixed("taken in range")};
inline constexpr Phrase kDatedByName{"match.dated_by_name", "Has a date from that period in its name",
                                     Fixed("dated in range (from the filename)")};
inline constexpr Phrase kDatedThen{"match.dated", "Dates from that period",
                                   Fixed("file dates to this range")};
inline constexpr Phrase kHasType{"match.type", "{type} file"};
inline constexpr Phrase kHasPlace{"match.place", "Has location data", Fixed("has location")};
inline constexpr Phrase kTakenWith{"match.camera", "Taken with {name}", Fixed("{name}")};
// Both texts need the same placeholder names. With 1920 and 1080 they read "1920 × 1080 pixels"
// and "1920x1080".
inline constexpr Phrase kHasSize{"match.dimensions", "{width} × {height} pixels", Fixed("{width}x{height}")};
inline constexpr Phrase kIsBy{"match.author", "By {name}", Fixed("by {name}")};
// A count has a singular and a plural text in place of a Fixed one: "1 page", but "3 pages".
inline constexpr Phrase kHasPages{"match.pages", "{count} page", "{count} pages"};
inline constexpr Phrase kHasWords{"match.words", "{count} word", "{count} words"};
// The Fixed text leaves the name out, so it is the same for each entity.
inline constexpr Phrase kMentions{"match.mentions", "Mentions {name}", Fixed("mentions the named entity")};
inline constexpr Phrase kIsSensitive{"match.sensitive", "Contains sensitive data",
                                     Fixed("contains sensitive data")};
inline constexpr Phrase kIsScanned{"match.scanned", "Scanned", Fixed("scanned")};
inline constexpr Phrase kIsFrom{"match.host", "Downloaded from {name}", Fixed("from {name}")};

// Holds every phrase above, in the same order. Nothing ties the two together: a new phrase must be
// added here by hand, or whoever goes through this list misses it.
inline constexpr Phrase kReasons[] = {
    kModifiedThen, kCreatedThen, kBearsDate, kAuthoredThen, kTakenThen, kDatedByName,
    kDatedThen,    kHasType,     kHasPlace,  kTakenWith,    kHasSize,   kIsBy,
    kHasPages,     kHasWords,    kMentions,  kIsSensitive,  kIsScanned, kIsFrom,
};

}  // namespace quorva::search
