// A link (symlink) may have the place of a folder. A person sorts the folder by way of it, or has moved the
// folder elsewhere and left a link. If it leads to another folder, nothing may go home through it: what lies
// there has places of its own, and two folders would be mixed for good.
#pragma once

#include <filesystem>
#include <optional>

#include "history/ledger/file_lines.h"

namespace quorva {

// Whether it leads to the folder that the ledger knows in its place. Asks the disk.
bool leads_to_own_folder(const std::filesystem::path& link, const FileLines& lines);

// The outermost link around `path` that leads to another folder, or to none.
std::optional<std::filesystem::path> wrong_link_around(const std::filesystem::path& path,
                                                       const FileLines& lines);

}  // namespace quorva
