#include "rules/run/file_text.h"

#include <algorithm>

#include "base/error.h"
#include "base/scrubber.h"
#include "base/text.h"
#include "documents/text/file_text.h"
#include "documents/text/readable_types.h"
#include "files/paths/file_names.h"
#include "os/file_content.h"
#include "os/system_error.h"

namespace quorva::rules {
namespace {

constexpr size_t kMostCharacters = 15'000;
constexpr size_t kMostBytes = 4 * kMostCharacters;

// Some of them look like plain text from the outside.
constexpr std::string_view kDocuments[] = {".pdf", ".xls", ".rtf", ".docx", ".pptx", ".xlsx"};

// Of any file that holds UTF-8, whatever it is called.
std::string plain_text(const FileMetadata& file) {
  const std::string bytes = read_beginning(file.path, kMostBytes + 1);
  const std::string_view text = first_bytes(bytes, kMostBytes);
  if (to_valid_utf8(text) != text) return "";
  return std::string(first_characters(scrub_pii(text).text, kMostCharacters));
}

}  // namespace

std::optional<std::string> load_rule_file_content(const FileMetadata& file, const Run& run) {
  if (file.size == 0) return std::nullopt;
  if (file.size > kLargestReadFile) {
    if (is_text_extractable(file.path))
      throw Error(sentence_of(std::make_error_code(std::errc::file_too_large)));
    return std::nullopt;
  }
  std::string text = std::ranges::count(kDocuments, to_lower(file.extension)) > 0 ? "" : plain_text(file);
  if (text.empty()) text = extract_text_for_classification(file.path, kMostCharacters, run);
  return text.empty() ? std::nullopt : std::optional(std::move(text));
}

}  // namespace quorva::rules
