#include "documents/text/file_text.h"

#include <algorithm>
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
#include "files/paths/file_names.h"
#include "files/read/zip_archive.h"
#include "os/file_content.h"
#include "os/file_facts.h"
#include "os/regular_file.h"

namespace quorva {
namespace {

constexpr std::string_view kPlainTexts[] = {
    "c",   "h",   "md",  "rs",  "py",  "js",  "ts",   "go",   "sh",   "txt",  "csv",  "xml",  "htm",  "yml",
    "cpp", "zsh", "log", "cfg", "ini", "env", "json", "html", "yaml", "toml", "java", "bash", "conf", "swift",
};

FileFacts facts_of(const std::filesystem::path& file) {
  const auto facts = file_facts_behind_links(file);
  if (!facts) throw Error(kFileMissing, {{"file", file.native()}});
  return *facts;
}

std::optional<std::string> read_by_type(const std::filesystem::path& file, const Run& run) {
  const std::string extension = to_lower(name_extension(file.filename().native()));
  if (extension == "pdf") return pdf_text_guarded(file, run).text;
  if (extension == "xls" || extension == "xlsx") return spreadsheet_text(file, run);
  if (extension == "docx") return docx_text(file, run);
  if (extension == "pptx") return pptx_text(file, run);
  if (extension == "rtf") return rtf_to_text(file);
  if (extension == "doc") return legacy_doc_text(file);
  if (std::ranges::find(kPlainTexts, extension) == std::end(kPlainTexts)) return std::nullopt;
  return read_plain_text(file);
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
  if (facts_of(file).size > kLargestReadFile) return "";
  const std::string text = scrub_pii(extract_text(file, run).value_or("")).text;
  return std::string(first_characters(text, most_characters));
}

std::string get_file_content(const std::filesystem::path& file, size_t most_bytes) {
  facts_of(file);
  std::string content = read_beginning(file, most_bytes);
  if (to_valid_utf8(content) != content) throw damaged_document("File content is not valid UTF-8");
  return content;
}

}  // namespace quorva
