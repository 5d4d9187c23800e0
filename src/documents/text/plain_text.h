// The text of a plain text file, whichever way its characters are stored. Most are UTF-8; Excel writes CSV
// files in the language's own code page, and Notepad wrote UTF-16.
#pragma once

#include <filesystem>
#include <string>

namespace quorva {

// Its first kMostPlainText bytes, up to the end of a line. Throws Error when it can't be read or is no text.
std::string read_plain_text(const std::filesystem::path& file);

}  // namespace quorva
