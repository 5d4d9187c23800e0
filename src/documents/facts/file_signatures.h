// Tells the kind of a file from its first bytes, whatever its name says. No library does it: libmagic brings
// a database of several megabytes for the few dozen kinds that matter here.
#pragma once

#include <cstddef>
#include <filesystem>
#include <optional>
#include <string_view>

namespace quorva {

constexpr size_t kSignatureBytes = 8192;  // So many are worth giving.

// Nothing for plain texts and for what it doesn't know.
std::optional<std::string_view> mime_type_from_signature(std::string_view first_bytes);

// Also looks further into the file when those don't tell which of the older Office programs wrote it. Throws
// Error when it can't be read.
std::optional<std::string_view> mime_type_of_content(const std::filesystem::path& file,
                                                     std::string_view first_bytes);

}  // namespace quorva
