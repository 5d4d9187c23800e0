// Searches a folder for files that hold the same.
#pragma once

#include <cstdint>
#include <filesystem>

#include "base/task.h"
#include "duplicates/records.h"
#include "files/paths/skip_rules.h"

namespace quorva {

inline constexpr ScanRefusals kDuplicatesRefusals{
    .not_found = {"duplicates.not_found", "That folder is no longer there. Choose it again.",
                  Fixed("duplicates_error:not_found")},
    .is_protected = {"duplicates.protected", "Quorva does not look for duplicates here: this is {reason}.",
                     Fixed("duplicates_error:protected:{reason}")},
    .inside_duplicates = {
        "duplicates.inside_duplicates",
        "This folder contains copies that were already set aside. Choose its parent folder.",
        Fixed("duplicates_error:inside_duplicates")}};

// Throws one of them when the folder must be left alone. A stopped search finds nothing.
DuplicateScanResult scan_duplicate_files(const std::filesystem::path& folder, uint32_t max_depth,
                                         const Run& run);

}  // namespace quorva
