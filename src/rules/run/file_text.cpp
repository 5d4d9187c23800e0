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
constexpr std::string_view kDocuments[] = {"pdf", "xls", "rtf", "docx", "pptx", "xlsx"};

// Of any file that holds UTF-8, whatever it is called.
std::string plain_text(const std::string& file) {
  const std::string bytes = read_beginning(file, kMostBytes + 1);
  const std::string_view text = first_bytes(bytes, kMostBytes);
  if (to_valid_utf8(text) != text) return "";
  return std::string(first_characters(scrub_pii(text).text, kMostCharacters));
}

}  // namespace

std::optional<std::string> load_rule_file_content(const std::string& file, uint64_t size, const Run& run) {
  if (size == 0) return std::nullopt;
  if (size > kLargestReadFile) {
    if (is_text_extractable(file)) throw Error(sentence_of(std::make_error_code(std::errc::file_too_large)));
    return std::nullopt;
  }
  const bool is_document = std::ranges::count(kDocuments, to_lower(name_extension(file))) > 0;
  std::string text = is_document ? "" : plain_text(file);
  if (text.empty()) text = extract_text_for_classification(file, kMostCharacters, run);
  return text.empty() ? std::nullopt : std::optional(std::move(text));
}

}  // namespace quorva::rules
