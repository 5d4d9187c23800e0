// A small, fixed vocabulary for what went wrong in text recognition, so that usage events can count failures
// without telling anything of a file. It is read from the error texts, whose wording therefore stays.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

namespace quorva {

bool is_permanent_read_failure(std::string_view error);  // Trying again cannot help.

// A code, with the number that the text tells: "tesseract_lang_missing.exit1", "hard_budget", "other".
std::string failure_key(std::string_view error);

// "No such file or directory (os error 2)": the form in which the error texts tell the system's reason.
std::string os_error_text(int code);

// A file's extension as a label for counting: "pdf", "(none)" or "(other)".
std::string extension_key(const std::filesystem::path& file);
std::string normalize_extension_key(std::string_view extension);

}  // namespace quorva
