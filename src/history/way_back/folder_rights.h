// The rights that a folder had, for one that was made anew.
#pragma once

#include <cstdint>
#include <filesystem>

namespace quorva {

// The system has given it these. All others its person has chosen.
bool are_of_new_folder(uint32_t rights);
// Only if it has those of a new one: else its person has changed them since.
void give_rights(const std::filesystem::path& folder, uint32_t rights);

}  // namespace quorva
