// The text layer of PDF files, under a crash quarantine: a file on which the reader crashed twice is not
// parsed again until it changes. Any thread may call.
#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>

#include "db/engine/database.h"
#include "documents/pdf/pdf_reader.h"
#include "json/record.h"

namespace quorva {

// Throws as parse_pdf_text_layer() does.
PdfText pdf_text_guarded(const std::filesystem::path& file, const Run& run, const PdfReader& reader = {});

// The quarantine holds from now on, for as long as the database is open.
void pdf_crash_quarantine_init(const std::shared_ptr<Database>& database);

// How reading PDF files went; part of a usage event.
struct PdfOutcomeCounts {
  uint64_t crash_quarantined = 0;  // Files that had their second crash.
  uint64_t crash_suspects = 0;     // Crashes that were laid on a file.
  uint64_t empty = 0;
  uint64_t err_encrypted = 0;
  uint64_t err_not_pdf = 0;
  uint64_t err_other = 0;
  uint64_t ok_text = 0;
  uint64_t panic = 0;
  uint64_t quarantined = 0;
  static const json::Record record;
};
PdfOutcomeCounts take_pdf_outcome_counts();  // Since they were last taken.

}  // namespace quorva
