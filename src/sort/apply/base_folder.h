// The folder below which a person wants files moved or renamed. It is looked at before anything changes.
#pragma once

#include <filesystem>

namespace quorva {

// Where the folder really lies. Throws an ApplyError when it is none, or a protected one: `refusal` then
// takes the folder and what it is, as "Refusing to sort {} — it is {}."
std::filesystem::path check_base_folder(const std::filesystem::path& folder, const char* refusal);

}  // namespace quorva
