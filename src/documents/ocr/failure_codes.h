// How text recognition fails. No page shows it: such a file is found by its name alone. So a failure has a
// text for the log, and a key for usage events, out of a small, fixed vocabulary that tells nothing of the
// file.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <utility>

#include "base/error.h"

namespace quorva {

class OcrError : public Error {
 public:
  OcrError(std::string key, std::string text) : Error(Sentence(std::move(text))), key(std::move(key)) {}
  // The system's reason stands in both: "tesseract_unavailable.os13".
  OcrError(std::string_view code, std::string_view text, int os_error);
  const std::string key;
};

// It lies at the file, so trying again cannot help.
class OcrRefusal : public OcrError {
 public:
  using OcrError::OcrError;
};

// "No such file or directory (os error 2)"
std::string os_error_text(int code);

// A file's extension as a label for counting: "pdf", "(none)" or "(other)".
std::string extension_key(const std::filesystem::path& file);
std::string normalize_extension_key(std::string_view extension);

}  // namespace quorva
