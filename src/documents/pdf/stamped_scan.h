// Tells scans on which a scanner's app has put its stamp. Their text layer is not empty, but says nothing.
#pragma once

#include <filesystem>
#include <string_view>

namespace quorva {

// Whether a PDF's pages are pictures with next to no text beside them. `text` is its text layer. Never fails.
bool is_stamped_scan(const std::filesystem::path& file, std::string_view text);

}  // namespace quorva
