// The kind of a file as programs name it: "image/jpeg".
#pragma once

#include <optional>
#include <string_view>

namespace quorva {

// As the end of a file's name tells it.
std::optional<std::string_view> mime_type_for_extension(std::string_view name);

}  // namespace quorva
