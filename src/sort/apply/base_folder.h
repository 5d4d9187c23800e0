// The folder below which a person wants files moved or renamed. It is looked at before anything changes.
#pragma once

#include <filesystem>

#include "base/phrase.h"

namespace quorva {

// Where the folder really lies. Throws an ApplyError when it is none, or a protected one: `refusal` then gets
// the `folder` and the `reason`.
std::filesystem::path check_base_folder(const std::filesystem::path& folder, const Phrase& refusal);

}  // namespace quorva
