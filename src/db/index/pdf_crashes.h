// How often the reading of a PDF file ended in a crash. A count holds for one state of the file and one
// generation of the parser. Paths are keys (kg_path::key). Nothing here throws: a record that is lost only
// means one more try.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "db/engine/database.h"

namespace quorva {

struct PdfVersion {
  std::string key;
  int64_t mtime = 0;
  int64_t size = 0;
};

int64_t query_pdf_crash_count(const Connection& db, const PdfVersion& pdf);
bool write_pdf_crash_count(const Connection& db, const PdfVersion& pdf, int64_t crashes);
void clear_pdf_crash_record(const Connection& db, std::string_view key);
void drop_crashes_of_other_parsers(const Connection& db);

}  // namespace quorva
