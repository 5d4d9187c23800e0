// What can be read of files, told by the ending of their names alone. Whoever asks, also on the pages, gets
// this answer: a new kind of document needs its line here, and its reader in file_text.cpp.
#pragma once

#include <cstdint>
#include <string_view>

namespace quorva {

constexpr uint64_t kLargestReadFile = 50 * 1024 * 1024;

enum class TextFormat {
  kNone,
  kPlain,
  kCode,  // Plain, too, but of programmers: it is read when it is asked for, and not into the index.
  kPdf,
  kSpreadsheet,
  kDocx,
  kPptx,
  kOpenDocument,
  kRtf,
  kDoc,
};
TextFormat text_format_of(std::string_view file);

bool is_text_extractable(std::string_view file);  // They hold text that is worth an index.
bool is_ocr_candidate(std::string_view file);     // They may hold a picture of one.

}  // namespace quorva
