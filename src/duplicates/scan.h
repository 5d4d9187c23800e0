// Searches a folder for files that hold the same.
#pragma once

#include <cstdint>
#include <filesystem>

#include "base/task.h"
#include "duplicates/records.h"
#include "files/paths/skip_rules.h"

namespace quorva {

// Other programs know these texts. Pages have their own for them, in ui/text/ownWords.ts.
inline constexpr ScanRefusals kDuplicatesRefusals{
    .not_found = {"duplicates.not_found", "duplicates_error:not_found"},
    .is_protected = {"duplicates.protected", "duplicates_error:protected:{reason}"},
    .inside_duplicates = {"duplicates.inside_duplicates", "duplicates_error:inside_duplicates"}};

// Throws one of them when the folder must be left alone. A stopped search finds nothing.
DuplicateScanResult scan_duplicate_files(const std::filesystem::path& folder, uint32_t max_depth,
                                         const Run& run);

}  // namespace quorva
