/*
 * Checks by a table of paths which files count as readable text and which as candidates for OCR.
 */
#include "documents/text/readable_types.h"

#include <gtest/gtest.h>

namespace quorva {
namespace {

// Case does not matter, an ending in a folder's name does not count, and a bare .pdf has none.
TEST(ReadableTypesTest, TheLastEndingDecides) {
  const struct {
    const char* file;
    bool text;
    bool ocr;
  } rows[] = {
      {"/home/t/Report.PDF", true, true}, {"a.tar.yml", true, false},   {"scan.JPE", false, true},
      {"main.c", false, false},           {"photo.heic", false, false}, {"pdf", false, false},
      {"/notes.txt/plan", false, false},  {"", false, false},           {".pdf", false, false},
      {"Letter.odt", true, false},        {"mail.eml", false, false},   {"a.md txt", false, false},
  };
  for (const auto& row : rows) {
    EXPECT_EQ(is_text_extractable(row.file), row.text) << row.file;
    EXPECT_EQ(is_ocr_candidate(row.file), row.ocr) << row.file;
  }
}

}  // namespace
}  // namespace quorva
