// The cells of a binary Excel workbook (BIFF), from Excel 5 to 2003. A formula gives its stored result.
#pragma once

#include <string_view>

#include "documents/text/sheet_text.h"

namespace quorva {

// Of a compound file's bytes. Throws Error when they hold no such workbook, or an encrypted one.
void read_xls(std::string_view bytes, SheetText& text);

}  // namespace quorva
