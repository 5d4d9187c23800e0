// The cells of a binary Excel workbook (BIFF), from Excel 5 to 2003. A formula gives its stored result.
// No library does it: they open files by path only, and know no limit on a damaged one's work.
#pragma once

#include <string_view>

#include "documents/text/sheet_text.h"

namespace quorva {

// Of a compound file's bytes. Throws Error when they hold no such workbook, or an encrypted one.
void read_xls(std::string_view bytes, SheetText& text);

}  // namespace quorva
