// Some of the files in a folder. By them a copy of it is known, though the system tells that it is another
// folder.
#pragma once

#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "files/read/fingerprint.h"

namespace quorva {

using FolderSample = std::map<std::string, ContentFingerprint>;  // By their paths in it.

// Hidden and empty files, which are alike in many folders, have no part in it. So an empty folder has none.
FolderSample sample_folder(const std::filesystem::path& folder);

// For the ledger, in place of the hash of a file. None for none.
std::optional<std::string> text_of(const FolderSample& sample);
FolderSample folder_sample_of(std::string_view text);

}  // namespace quorva
