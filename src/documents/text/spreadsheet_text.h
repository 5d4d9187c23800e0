// The text of an Excel workbook, xls or xlsx: its first bytes tell which, whatever its name says.
#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "base/task.h"

namespace quorva {

// Throws Error when it can't be opened as a workbook, as when it is encrypted, and Stopped.
std::optional<std::string> spreadsheet_text(const std::filesystem::path& file, const Run& run);

}  // namespace quorva
