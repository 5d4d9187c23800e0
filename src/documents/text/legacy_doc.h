// The text of a binary Word document (.doc), by its piece table or, for old files, its one range of text.
// No library does it: the one that Debian has, wv, was given up long ago, and trusts what a file says.
#pragma once

#include <filesystem>
#include <optional>
#include <string>

namespace quorva {

// Nothing for a file that is none, is encrypted or is too damaged. Throws Error when it can't be read.
std::optional<std::string> legacy_doc_text(const std::filesystem::path& file);

}  // namespace quorva
