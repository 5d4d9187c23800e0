/*
 * Builds short, uniform keys and texts for OCR failures, so that the same failure or kind of file
 * gets the same key each time.
 */
#include "documents/ocr/failure_codes.h"

#include <fmt/format.h>

#include <algorithm>
#include <system_error>

#include "base/text.h"
#include "files/paths/file_names.h"

namespace quorva {

// With the code "read" and the error 2, the full code is "read.os2".
OcrError::OcrError(std::string_view code, std::string_view text, int os_error)
    : OcrError(fmt::format("{}.os{}", code, os_error), fmt::format("{}: {}", text, os_error_text(os_error))) {
}

std::string os_error_text(int code) {
  return fmt::format("{} (os error {})", std::generic_category().message(code), code);
}

std::string extension_key(const std::filesystem::path& file) {
  const std::string extension(name_extension(file.filename().native()));
  // An extension that isn't valid UTF-8 counts as none.
  return normalize_extension_key(to_valid_utf8(extension) == extension ? extension : "");
}

std::string normalize_extension_key(std::string_view extension) {
  if (extension.empty()) return "(none)";
  // These are results already; their brackets would turn them into "(other)" below.
  if (extension == "(none)" || extension == "(unknown)") return std::string(extension);
  const auto is_plain = [](char c) { return is_ascii_letter(c) || is_ascii_digit(c); };
  // "JPG" becomes "jpg", and "tar_gz" becomes "(other)".
  return extension.size() <= 10 && std::ranges::all_of(extension, is_plain) ? to_lower(extension) : "(other)";
}

}  // namespace quorva
