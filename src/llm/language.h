// The language in which models write what people read, and name folders.
#pragma once

#include <string>
#include <string_view>

#include "db/engine/database.h"

namespace quorva {

// Its English name, such as "German": the person's choice, or else the system's language.
std::string content_language(const Connection& db);

// "German" for "de", "de-AT" and "de_AT.UTF-8"; English for what is no language.
std::string english_name_of(std::string_view language_tag);

}  // namespace quorva
