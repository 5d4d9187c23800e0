/*
 * Chooses the reader for a workbook by its first bytes and gives failures of both readers one
 * common wording. Both write into the same SheetText, whose trimmed text is the answer.
 */
#include "documents/text/spreadsheet_text.h"

#include <fmt/format.h>

#include "documents/text/compound_file.h"
#include "documents/text/damage.h"
#include "documents/text/xls.h"
#include "documents/text/xlsx.h"
#include "os/regular_file.h"

namespace quorva {

constexpr const char kFailed[] = "spreadsheet open failed: {}";

std::optional<std::string> spreadsheet_text(const std::filesystem::path& file, const Run& run) {
  FileDescriptor in = open_regular_file(file);
  SheetText text;
  try {
    // Read at a fixed offset, before the descriptor is either read whole or moved into the
    // archive.
    if (read_at(in, 0, CompoundFile::kSignature.size()) == CompoundFile::kSignature) {
      read_xls(read_whole(in), text);
    } else {
      OfficeArchive archive(std::move(in), run);
      read_xlsx(archive, text);
    }
  } catch (const ZipError& error) {
    throw damaged_document(fmt::format(kFailed, error.what()));
  } catch (const Error& error) {
    // Goes up unchanged, so that callers can still recognise it.
    if (error.is(kNeedsPassword)) throw;
    throw Error(meaning(error.sentence(), fmt::format(kFailed, error.what())));
  }
  return text.finish();
}

}  // namespace quorva
