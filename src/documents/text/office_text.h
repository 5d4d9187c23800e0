// The text of Word documents (docx) and PowerPoint presentations (pptx). Nothing when they hold none. Both
// throw Error when the file can't be read, is no archive or needs a password, and Stopped.
#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "base/task.h"

namespace quorva {

std::optional<std::string> docx_text(const std::filesystem::path& file,
                                     const Run& run);  // With headers, without notes.
std::optional<std::string> pptx_text(const std::filesystem::path& file,
                                     const Run& run);  // A damaged slide is left out.

}  // namespace quorva
