// Finds folders that lie side by side and whose names nearly say the same: "Invoices", "invoice",
// "Copy of Invoices", "Invoices (2)". Nothing changes on the disk.
#pragma once

#include <filesystem>
#include <string_view>
#include <vector>

#include "sort/tidy/folder_merge.h"

namespace quorva {

// In the whole folder; those with the most files first. What has to stay as it is, such as repositories,
// packages and programs, is not looked into.
std::vector<FolderCluster> find_folder_clusters(const std::filesystem::path& folder);

// Whether two names are of one cluster. Other years are other folders.
bool are_folder_names_alike(std::string_view one, std::string_view other);

}  // namespace quorva
