// The rights that a folder had, for one that was made anew.
#pragma once

#include <cstdint>
#include <filesystem>

namespace quorva {

// A new folder may be written. One that may not was protected by the person since.
void give_rights(const std::filesystem::path& folder, uint32_t rights);

}  // namespace quorva
