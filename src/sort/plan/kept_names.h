// Names that a model leaves as they are. Asked for new ones it repeats those that are good, and types them as
// people do: ’ becomes ', two blanks become one, ".JPG" becomes ".jpg". Nobody sees that, so nobody means it,
// unless the wish is about such things.
#pragma once

#include <string_view>

namespace quorva {

// "No typographic quotes", "lower case names".
bool speaks_of_spelling(std::string_view wish);

// Whether a new name is only the known one again, perhaps without its extension. In a wish about spelling it
// has to be that exactly.
bool is_kept_name(std::string_view name, std::string_view known, bool is_about_spelling);

}  // namespace quorva
