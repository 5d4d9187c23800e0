// How a path lies to a folder, also when one of them leads over symlinks.
#pragma once

#include <filesystem>
#include <optional>

namespace quorva {

// The path without links in it, also of what isn't there; empty when the system won't tell.
std::filesystem::path resolve_links(const std::filesystem::path& path);

// The way from the folder to the path, empty for the folder itself; nothing when the path lies elsewhere.
std::optional<std::filesystem::path> relative_path_under(const std::filesystem::path& path,
                                                         const std::filesystem::path& folder);

}  // namespace quorva
