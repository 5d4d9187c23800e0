/*
 * Registers the document commands by name in the command table. Each entry lists argument names in
 * the order of its lambda's parameters, and the lambda hands them to the function that does the
 * work. Optional arguments that a page leaves out get their defaults here or are passed on as
 * absent.
 */
#include "documents/commands.h"

#include <utility>

#include "documents/facts/image_facts.h"
#include "documents/facts/sortable_files.h"
#include "documents/ocr/installation.h"
#include "documents/ocr/languages.h"
#include "documents/pdf/pdf_reader.h"
#include "documents/text/compound_file.h"
#include "documents/text/damage.h"
#include "documents/text/file_text.h"
#include "os/file_facts.h"

namespace quorva {

void add_document_commands(CommandTable& table) {
  table.phrases({kFileMissing, kNeedsPassword, kDamagedDocument, kNoPdfReader});
  table.disk_task(
      "get_files_for_sorting",
      {"path", "maxDepth", "excludePatterns", "includeHidden", "sortBy", "scanMode", "fileCap"},
      [](std::string folder, std::optional<uint32_t> max_depth,
         std::optional<std::vector<std::string>> exclude_patterns, std::optional<bool> include_hidden,
         std::optional<std::string> sort_by, std::optional<ScanMode> mode, std::optional<uint64_t> file_cap) {
        // Only "mtime_desc" sorts by time. Any other text, or none, sorts by name without an
        // error. The braces fill the options by position, so their order must follow that struct.
        return get_files_for_sorting(folder,
                                     {max_depth, std::move(exclude_patterns), include_hidden, mode, file_cap},
                                     sort_by == "mtime_desc" ? FileOrder::kNewestFirst : FileOrder::kByName);
      });

  table.disk_task("get_file_metadata", {"path"}, [](std::string file) { return read_file_info(file); });
  table.disk_task("extract_exif_data", {"path"}, [](std::string file) {
    // Asked first, so that a missing file is reported as such, with its path, before any reading
    // of EXIF begins.
    if (!file_facts_behind_links(file)) throw Error(kFileMissing, {{"file", file}});
    return read_exif(file);
  });
  table.disk_task("get_file_content", {"path", "maxBytes"},
                  [](std::string file, std::optional<uint64_t> most_bytes) {
                    // Without a limit from the page, 10 KiB.
                    return get_file_content(file, most_bytes.value_or(10'240));
                  });
  table.disk_task("extract_text_for_classification", {"path", "maxChars", ""},
                  [](std::string file, std::optional<uint64_t> most_characters, Run run) {
                    // This limit counts characters, not bytes as the one above does. The Run is
                    // handed on to the extraction.
                    return extract_text_for_classification(file, most_characters.value_or(15'000), run);
                  });

  table.task("get_ocr_status", {"db"}, [](Database& database) { return ocr_status(database); });
  table.quick("get_ocr_languages", {"db"}, [](Database& database) { return ocr_languages(database); });
}

}  // namespace quorva
