// The cells of an Excel workbook in the Office Open XML format. A formula gives its stored result.
#pragma once

#include "documents/text/office_archive.h"
#include "documents/text/sheet_text.h"

namespace quorva {

// A damaged sheet is left out. Throws Error when the archive holds no workbook, and Stopped.
void read_xlsx(OfficeArchive& archive, SheetText& text);

}  // namespace quorva
