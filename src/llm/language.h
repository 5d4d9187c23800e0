// The language in which models write what people read, and name folders; and that of the pages.
#pragma once

#include <string>
#include <string_view>

#include "db/engine/database.h"

namespace quorva {

// Its English name, such as "German": the person's choice, or else the system's language.
std::string content_language(const Connection& db);

std::string language_of_pages(const Connection& db);  // "de"; empty before the pages have noted it.

// Questions name controls as the English pages do: "Set aside duplicates". The person looks for the name that
// stands on theirs.
std::string with_controls_of_pages(std::string question, std::string_view language_of_pages);

// "German" for "de", "de-AT" and "de_AT.UTF-8"; English for what is no language.
std::string english_name_of(std::string_view language_tag);

}  // namespace quorva
