// The patterns that the program brings along. More than one room
// looks for the same things in names and texts.
#pragma once

#include "base/patterns.h"

namespace quorva {

// {file.name} in a rule; the name is in the first bracket.
inline constinit const FixedPattern TEMPLATE_VARIABLE_RE(R"(\{([^{}]+)\})");

// The user asks to group photos by who is in them, or by how they look.
inline constinit const FixedPattern FACE_GROUPING_REQUEST_RE(
    R"((?i)\b(?:face[- ]?(?:similarity|based|grouping|groups?|recognition|matche?[sd]?|matching|clusters?|clustering)|facial|same (?:person|face|people)|person clusters?|(?:first|second|third|fourth|another|different|new) person\b|visual(?:ly)?[- ]similar\w*|similar[- ]looking|looks? (?:alike|similar)|look-?alike|who(?:'s| is) in (?:the|this|these|each)))");

// The stem of a file's name says that it is a copy: "Copy of Report", "photo (1)", "Notes-DESKTOP-AB12CD".
inline constinit const FixedPattern COPY_MARKER_RE(
    R"((?i)^copy of |[ _-]copy( \d+)?$| - copy( \(\d+\))?$| \(\d+\)$|conflicted copy|的副本| kopie$| copie$| \(copia\)$| 복사본|-(desktop|laptop)-[a-z0-9]{6,10}$)");

// The rest of a stem behind another file's whole stem, as cameras and downloads add it: " 2", "-AB-12".
inline constinit const FixedPattern TWIN_SUFFIX_RE(R"(^(?: [0-9]{1,3}|(?:-[A-Z0-9]+)+)$)");

// A folder with one folder for each customer or partner: "02 - Customers".
inline constinit const FixedPattern CUSTOMER_COLLECTION_FOLDER_RE(
    R"((?i)^(?:\d+\s*[-_.]\s*)?(?:customers?|clients?(?: and opportunities)?|client work|customer work|partners?|channel partners?(?: and distributors)?|distributors?)$)");

// A folder for what fits nowhere: "Other", "General Files".
inline constinit const FixedPattern CATCH_ALL_FOLDER_RE(
    R"((?i)^(?:other|unknown|unclassified|uncategorized|general|all|review)(?:\b|$))");

// The user asks to sort by organisation.
inline constinit const FixedPattern ORGANISATION_WORDS_RE(
    R"((?i)customers?|clients?|partners?|organisations?|organizations?|departments?)");

// Whom a document was written for; the name is in the first bracket.
inline constinit const FixedPattern PREPARED_FOR_RE(
    R"((?i)(?:prepared for|(?:project plan|proposal|quote|invoice|statement of work|request|rfi(?: technical responses)?|rfq|tender)\s+(?:prepared\s+)?(?:from|for))\s+([^\n.;]{2,160}))");

// Where "clientInvoices" becomes two words: between the two brackets.
inline constinit const FixedPattern CAMEL_CASE_BOUNDARY_RE(R"(([a-z])([A-Z]))");

// Numbers and keys of persons; base/scrubber.h takes them out of texts.
inline constinit const FixedPattern SSN_DASHED_RE(R"(\b\d{3}-\d{2}-\d{4}\b)");
inline constinit const FixedPattern SSN_CONTEXT_BEFORE_RE(
    R"((?i)\b(?P<ctx>SSN|social\s*security(?:\s*(?:number|no\.?|#))?)(?P<gap>[^\d\n]{0,8})(?P<digits>\d{9})\b)");
inline constinit const FixedPattern SSN_CONTEXT_AFTER_RE(
    R"((?i)\b(?P<digits>\d{9})(?P<gap>[^\d\n]{0,8})(?P<ctx>SSN|social\s*security)\b)");
inline constinit const FixedPattern CARD_NUMBER_RE(R"(\b(?:\d[ -]?){12,18}\d\b)");
// A card's number with other digits before or behind it; it is in the bracket. Numbers in groups count only
// when they begin as cards do, because tables are full of them.
inline constinit const FixedPattern CARD_AMONG_DIGITS_RE(
    R"(\b(?=(\d{13,19}\b|(?:[3-6]\d|2[2-7])\d\d(?:[ -]\d{4}){3}\b|3\d{3}[ -]\d{6}[ -]\d{4,5}\b)))");
inline constinit const FixedPattern NINE_DIGITS_RE(R"(\b\d{9}\b)");
inline constinit const FixedPattern ACCOUNT_NUMBER_RE(R"(\b\d{6,17}\b)");
inline constinit const FixedPattern OPENAI_KEY_RE(R"(\bsk-[A-Za-z0-9_-]{20,}\b)");
inline constinit const FixedPattern AWS_ACCESS_KEY_ID_RE(R"(\b(?:AKIA|ASIA)[A-Z0-9]{16}\b)");
inline constinit const FixedPattern GITHUB_TOKEN_RE(R"(\bgh[pousr]_[A-Za-z0-9]{30,}\b)");
inline constinit const FixedPattern SLACK_TOKEN_RE(R"(\bxox[baprs]-[A-Za-z0-9-]{10,}\b)");
inline constinit const FixedPattern JWT_RE(
    R"(\beyJ[A-Za-z0-9_-]{10,}\.eyJ[A-Za-z0-9_-]{10,}\.[A-Za-z0-9_-]{10,}\b)");

// A text that begins like the path of a file.
inline constinit const FixedPattern PATH_LIKE_RE(
    R"(^(~[/\\]|/(Users|home|Volumes|mnt|media|private|var|tmp|Library|opt|srv|run)/|[A-Za-z]:[/\\]|\\\\))");

// "1.2.3"
inline constinit const FixedPattern DOTTED_VERSION_RE(R"(\d+\.\d+\.\d+)");

}  // namespace quorva
