/*
 * Picks a reader by the file's name and hands on its text, whole or cut for a model. Both ways
 * lead through extract_text, where a ZipError becomes the error for damaged documents while other
 * errors pass as they are. get_file_content uses no reader and takes the raw beginning of the
 * file.
 */
#include "documents/text/file_text.h"

#include <string_view>

#include "base/error.h"
#include "base/scrubber.h"
#include "base/text.h"
#include "documents/pdf/pdf_text.h"
#include "documents/text/damage.h"
#include "documents/text/legacy_doc.h"
#include "documents/text/office_text.h"
#include "documents/text/plain_text.h"
#include "documents/text/readable_types.h"
#include "documents/text/rtf.h"
#include "documents/text/spreadsheet_text.h"
#include "files/read/zip_archive.h"
#include "os/file_content.h"
#include "os/file_facts.h"
#include "os/regular_file.h"

namespace quorva {
namespace {

FileFacts facts_of(const std::filesystem::path& file) {
  const auto facts = file_facts_behind_links(file);
  if (!facts) throw Error(kFileMissing, {{"file", file.native()}});
  return *facts;
}

std::optional<std::string> read_by_type(const std::filesystem::path& file, const Run& run) {
  switch (text_format_of(file.native())) {
    case TextFormat::kNone:
      return std::nullopt;
    case TextFormat::kPlain:
    case TextFormat::kCode:
      return read_plain_text(file);
    case TextFormat::kPdf:
      return pdf_text_guarded(file, run).text;
    case TextFormat::kSpreadsheet:
      return spreadsheet_text(file, run);
    case TextFormat::kDocx:
      return docx_text(file, run);
    case TextFormat::kPptx:
      return pptx_text(file, run);
    case TextFormat::kOpenDocument:
      return open_document_text(file, run);
    case TextFormat::kRtf:
      return rtf_to_text(file);
    case TextFormat::kDoc:
      return legacy_doc_text(file);
  }
  // Reached only when the format is none of the values above.
  return std::nullopt;
}

}  // namespace

std::optional<std::string> extract_text(const std::filesystem::path& file, const Run& run) {
  try {
    return read_by_type(file, run);
  } catch (const ZipError& error) {
    throw damaged_document(error.what());
  }
}

std::string extract_text_for_classification(const std::filesystem::path& file, size_t most_characters,
                                            const Run& run) {
  // Asking for the size first makes a missing file an error even when its kind has no reader, and
  // keeps one above the limit from being read.
  if (facts_of(file).size > kLargestReadFile) return "";
  // Scrubbed before it is cut: a number that the cut went through might no longer be recognised,
  // and its first digits would stay.
  const std::string text = scrub_pii(extract_text(file, run).value_or("")).text;
  return std::string(first_characters(text, most_characters));
}

std::string get_file_content(const std::filesystem::path& file, size_t most_bytes) {
  // Called for its error alone.
  facts_of(file);
  std::string content = read_beginning(file, most_bytes);
  // Bytes that would need repair are refused, as the caller is to get them unchanged.
  if (to_valid_utf8(content) != content) throw damaged_document("File content is not valid UTF-8");
  return content;
}

}  // namespace quorva
