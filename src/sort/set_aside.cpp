/*
 * Lays down the JSON form of what a person asks to set aside, of the files and folders found, and
 * of the scan for folders of programs. The tables hold no logic; units are part of the keys, as in
 * "Ms" and "Bytes".
 */
#include "sort/set_aside.h"

namespace quorva {

// The limits are optional in the struct, so an absent one differs from 0. `include_subfolders` is
// a plain bool and is the one marked as defaulted.
const json::Record SetAsideCriteria::record{
    "SetAsideCriteria",
    json::field("modifiedBeforeMs", &SetAsideCriteria::modified_before_ms),
    json::field("largerThanBytes", &SetAsideCriteria::larger_than_bytes),
    json::field("extensions", &SetAsideCriteria::extensions),
    json::field("includeSubfolders", &SetAsideCriteria::include_subfolders).defaulted(),
    json::field("intoFolder", &SetAsideCriteria::into_folder),
};

// `modified_ms` is optional, so a file without a known time isn't taken for one from 1970.
const json::Record SetAsideMatch::record{
    "SetAsideMatch",
    json::field("path", &SetAsideMatch::path),
    json::field("relPath", &SetAsideMatch::rel_path),
    json::field("size", &SetAsideMatch::size),
    json::field("modifiedMs", &SetAsideMatch::modified_ms),
    json::field("cloudOnly", &SetAsideMatch::cloud_only),
};

const json::Record SetAsideFolder::record{
    "SetAsideFolder",
    json::field("relDir", &SetAsideFolder::rel_dir),
    json::field("files", &SetAsideFolder::files),
};

// `total_matches` is a number of its own beside the list, so readers shouldn't count `matches` in
// its place. `total_bytes` includes what `local_bytes` leaves out.
const json::Record SetAsideScanResult::record{
    "SetAsideScanResult",
    json::field("rootPath", &SetAsideScanResult::root_path),
    json::field("filesScanned", &SetAsideScanResult::files_scanned),
    json::field("filesInSubfolders", &SetAsideScanResult::files_in_subfolders),
    json::field("matches", &SetAsideScanResult::matches),
    json::field("totalMatches", &SetAsideScanResult::total_matches),
    json::field("totalBytes", &SetAsideScanResult::total_bytes),
    json::field("localBytes", &SetAsideScanResult::local_bytes),
    json::field("folders", &SetAsideScanResult::folders),
    json::field("skippedPrograms", &SetAsideScanResult::skipped_programs),
    json::field("rootLibraries", &SetAsideScanResult::root_libraries),
    json::field("skippedPackages", &SetAsideScanResult::skipped_packages),
    json::field("skippedUnreadable", &SetAsideScanResult::skipped_unreadable),
    json::field("cancelled", &SetAsideScanResult::cancelled),
    json::field("durationMs", &SetAsideScanResult::duration_ms),
};

// Shares the keys "rootLibraries" and "cancelled" with SetAsideScanResult, but "folders" holds
// plain strings here and records there.
const json::Record ProgramFolderScanResult::record{
    "ProgramFolderScanResult",
    json::field("folders", &ProgramFolderScanResult::folders),
    json::field("rootLibraries", &ProgramFolderScanResult::root_libraries),
    json::field("cancelled", &ProgramFolderScanResult::cancelled),
};

}  // namespace quorva
