// Searches a folder for files that hold the same.
#pragma once

#include <cstdint>
#include <filesystem>

#include "base/error.h"
#include "base/task.h"
#include "duplicates/records.h"

namespace quorva {

// Pages know these texts, such as "duplicates_error:not_found".
Error duplicates_error(std::string_view code);  // To be thrown.

// Throws a duplicates_error when the folder must be left alone. A stopped search finds nothing.
DuplicateScanResult scan_duplicate_files(const std::filesystem::path& folder, uint32_t max_depth,
                                         const Run& run);

}  // namespace quorva
