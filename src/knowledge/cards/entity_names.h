// How the names of people, organizations and places are compared and written.
#pragma once

#include <string>
#include <string_view>

namespace quorva {

// Trimmed, in lower case, and with plain apostrophes and hyphens, which programs curl and bend as they like.
// Two entities with the same one are one entity. What is stored of it follows a change here by
// graph/duplicate_entities.h.
std::string normalized_name(std::string_view name);

// By this two computers find that they know one name, and neither is told a name that it doesn't know. Teams
// keep it, so it never changes: only letter case and the spaces around the name don't count.
std::string name_fingerprint(std::string_view name);

// The words with single spaces between them.
std::string join_name_tokens(std::string_view text);

// The letter case in which a name is shown: "BANK OF THE WEST LLC" gives "Bank of the West LLC". "IBM" and
// "U.S.A." stay as they are, and so does whatever is written in both cases: "Ajuntament de Sant Feliu".
std::string normalize_name_case(std::string_view name);

std::string with_capital(std::string_view word);  // The first character in upper case, the rest as it is.

}  // namespace quorva
