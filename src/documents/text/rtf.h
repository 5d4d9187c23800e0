// The text of a Rich Text Format file. It is one forward scan and no full parser: tables of fonts, styles and
// the like are passed over, a few control words become line breaks and spaces, and all others are dropped.
// No library does it: what there is converts whole documents, in a program of its own.
#pragma once

#include <filesystem>
#include <optional>
#include <string>

namespace quorva {

// Nothing when it holds none. Throws Error when the file can't be read; what is malformed is passed over.
std::optional<std::string> rtf_to_text(const std::filesystem::path& file);

}  // namespace quorva
