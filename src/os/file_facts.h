// What the system tells about a file without reading it.
#pragma once

#include <filesystem>

namespace quorva {

// A file that has a size but nothing on this disk: its content lies with a cloud service, and reading it
// would fetch it.
bool is_cloud_placeholder(const std::filesystem::path& file);

}  // namespace quorva
