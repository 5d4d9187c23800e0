// The folders that are never sorted, watched, moved into or restored into: the system's own, the home folder
// as a whole, and what programs keep for themselves below it.
//
//   if (const auto reason = classify_protected_folder(folder)) {
//     throw Error(fmt::format("Refusing to watch a protected folder — it is {}", *reason));
//   }
#pragma once

#include <filesystem>
#include <optional>
#include <string_view>

namespace quorva {

// What the folder is, such as "your home folder", when it is protected. Judges by the text alone: no link is
// followed but that of the home folder. Systems of all kinds are known, because a disk of another computer
// may be mounted here.
std::optional<std::string_view> classify_protected_folder(const std::filesystem::path& folder);

// The same for a user with another home; "" when it is not known.
std::optional<std::string_view> classify_protected_folder(const std::filesystem::path& folder,
                                                          const std::filesystem::path& home);

}  // namespace quorva
