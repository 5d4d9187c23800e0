// Deletions that leave nothing behind because of one hiccup: servers refuse at times, and obey when asked
// again.
#pragma once

#include <filesystem>
#include <system_error>

namespace quorva {

[[nodiscard]] std::error_code remove_name(const std::filesystem::path& file);  // Anything but a folder.
[[nodiscard]] std::error_code remove_empty_folder(
    const std::filesystem::path& folder);  // `directory_not_empty` if it isn't.

}  // namespace quorva
