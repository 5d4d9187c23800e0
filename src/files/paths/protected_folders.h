// The folders that are never sorted, watched, moved into or restored into: the system's own, the home folder
// as a whole, and what programs keep for themselves below it.
//
//   if (const auto reason = classify_protected_folder(folder)) {
//     throw Error(kRefusal, {{"folder", folder.native()}, {"reason", *reason}});
//   }
#pragma once

#include <filesystem>
#include <optional>

#include "base/phrase.h"

namespace quorva {

inline constexpr Phrase kWholeDisk{"protected.disk", "the filesystem root"};
inline constexpr Phrase kHomeFolder{"protected.home", "your home folder"};
inline constexpr Phrase kHoldsHomesOrDisks{"protected.holder", "a system folder"};
inline constexpr Phrase kSystemFolder{"protected.system", "a protected system folder"};
inline constexpr Phrase kSystemFolderOnVolume{"protected.system_on_volume",
                                              "a system folder on a mounted volume"};
inline constexpr Phrase kAppDataFolder{"protected.app_data", "your personal app-data folder"};

// What the folder is, such as "your home folder", when it is protected. Judges by the text alone: no link is
// followed but that of the home folder. Systems of all kinds are known, because a disk of another computer
// may be mounted here.
std::optional<Phrase> classify_protected_folder(const std::filesystem::path& folder);

// The same for a user with another home; "" when it is not known.
std::optional<Phrase> classify_protected_folder(const std::filesystem::path& folder,
                                                const std::filesystem::path& home);

}  // namespace quorva
