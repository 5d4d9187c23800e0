// The text of Word documents (docx), PowerPoint presentations (pptx) and all that OpenDocument has (odt, ods,
// odp). Nothing when they hold none. All of them throw Error when the file can't be read, is no archive or
// needs a password, and Stopped.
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
std::optional<std::string> open_document_text(const std::filesystem::path& file, const Run& run);

}  // namespace quorva
