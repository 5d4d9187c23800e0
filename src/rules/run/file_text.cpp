/*
 * Gets the text of a file in up to three steps: its bytes as they are if they hold UTF-8, else
 * what the extractor finds, and then text recognition where that is still needed.
 * load_rule_file_content runs these steps and reaches recognition only through the `read_scan`
 * that it is given. text_of_scan can fill that place once its database, service and run are bound.
 * It records failures in the database and asks for them before it tries a picture.
 */
#include "rules/run/file_text.h"

#include "base/error.h"
#include "base/scrubber.h"
#include "base/text.h"
#include "documents/ocr/installation.h"
#include "documents/ocr/languages.h"
#include "documents/ocr/ocr_cache.h"
#include "documents/ocr/ocr_file.h"
#include "documents/text/file_text.h"
#include "documents/text/readable_types.h"
#include "files/paths/file_names.h"
#include "knowledge/reading/reading_memory.h"
#include "os/file_content.h"
#include "os/file_facts.h"
#include "os/system_error.h"

namespace quorva::rules {
namespace {

constexpr size_t kMostCharacters = 15'000;
// A UTF-8 character takes at most 4 bytes, so 60,000 bytes hold at least 15,000 characters.
constexpr size_t kMostBytes = 4 * kMostCharacters;

// Of any file that holds UTF-8, whatever it is called.
std::string plain_text(const std::string& file) {
  const std::string bytes = read_beginning(file, kMostBytes + 1);
  const std::string_view text = first_bytes(bytes, kMostBytes);
  // Empty tells the caller to try the extractor instead.
  if (to_valid_utf8(text) != text) return "";
  // Scrubbed before the cut, so that the character limit can't split a number and hide it from the
  // scrubber.
  return std::string(first_characters(scrub_pii(text).text, kMostCharacters));
}

}  // namespace

std::optional<std::string> text_of_scan(Database& db, OcrService* ocr, const std::string& file,
                                        const Run& run) {
  if (!ocr || !ocr_enabled(db)) {
    const OcrCacheKey key = ocr_cache_key(file, ocr_langs::fingerprint(db));
    return non_blank_text(ocr_cache_select(db, key));
  }
  // A picture that is damaged, or takes minutes, is tried as often as for the index.
  const FileFacts facts = file_facts_behind_links(file).value_or(FileFacts());
  const FileState state(file, facts.modified, facts.size);
  if (failures_suppress_retry(db, state, OcrConditions(db))) return std::nullopt;
  auto text = ocr->text_of(file, OcrLabel::kOther, run);
  // Having no text is a failure only if the file isn't queued and the cache has no entry for it.
  if (!text && !ocr->is_ocr_queued(file) && ocr_cache_lookup_for_file(db, file) == OcrCacheState::kMissing)
    record_failure(db, state,
                   ocr->ocr_in_flight_contains(file) ? FailureKind::kTimeout : FailureKind::kOcrError);
  return text;
}

std::optional<std::string> load_rule_file_content(const std::string& file, uint64_t size,
                                                  const ReadScan& read_scan, const Run& run) {
  if (size == 0) return std::nullopt;
  if (size > kLargestReadFile) {
    // Only a file that could have given text is an error here; a large video, say, just has none.
    if (is_text_extractable(file)) throw Error(sentence_of(std::make_error_code(std::errc::file_too_large)));
    return std::nullopt;
  }
  const TextFormat format = text_format_of(file);
  // Some documents look like plain text from the outside.
  const bool is_document =
      format != TextFormat::kNone && format != TextFormat::kPlain && format != TextFormat::kCode;
  std::string text = is_document ? "" : plain_text(file);
  if (text.empty()) text = extract_text_for_classification(file, kMostCharacters, run);
  if (read_scan && needs_recognition(file, text)) {
    const std::string recognised = read_scan(file).value_or("");
    text.append(text.empty() || recognised.empty() ? "" : "\n").append(recognised);
    // The two parts together keep to the limit: 14,990 characters, a line break and 20 recognised
    // ones make 15,011, of which the last 11 go.
    text.resize(first_characters(text, kMostCharacters).size());
  }
  return text.empty() ? std::nullopt : std::optional(std::move(text));
}

}  // namespace quorva::rules
