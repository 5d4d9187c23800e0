// Some of the files in a folder. By them a copy of it is known, though the system tells that it is another
// folder. An empty one is known by what lies beside it.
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

// For an empty folder, of the one in which it will lie: "../letter.txt".
inline constexpr std::string_view kBeside = "../";
FolderSample sample_beside(const std::filesystem::path& around);

// For the ledger, in place of the hash of a file. None for none.
std::optional<std::string> text_of(const FolderSample& sample);
FolderSample folder_sample_of(std::string_view text);

// The person may have changed some of them. Never if there are none.
bool holds_most_of(const std::filesystem::path& folder, const FolderSample& sample);

}  // namespace quorva
