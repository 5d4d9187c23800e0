// Texts with names in braces, such as "{count} files were moved."
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace quorva {

// Told a name and the text behind its brace, of which it may take away a beginning. A name for which it has
// nothing stays as it is.
using BraceFiller = std::function<std::optional<std::string>(std::string_view name, std::string_view& rest)>;

// Goes through the text once, so that a value with braces is not filled in again.
std::string fill_braces(std::string_view text, const BraceFiller& filler);

}  // namespace quorva
