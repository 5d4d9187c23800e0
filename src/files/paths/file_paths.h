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

// The way below the folder in the spelling of the folders that are there. Those from a Mac may have their
// accents decomposed (NFD): a second one would look just the same.
std::filesystem::path way_as_spelled_there(const std::filesystem::path& folder,
                                           const std::filesystem::path& way);

}  // namespace quorva
