// The folders that no rule takes files from or puts files into. Each is judged as it is written and with its
// symlinks resolved, so that no link leads round the protection.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "base/phrase.h"
#include "rules/run/planned_disk.h"

namespace quorva::rules {

inline constexpr Phrase kHiddenDestination{
    "rules.hidden_destination",
    "{folder} is a hidden folder for programs. Rules put no files there. Choose another folder.",
    Fixed(
        "{folder} is a hidden folder for programs. Automations put no files there. Choose another folder.")};

inline constexpr Phrase kFileInTheWay{"rules.file_in_the_way", "There is already a file called {name}."};

inline constexpr Phrase kProtectedDestination{
    "rules.protected_destination", "Rules put no files into {folder}: it is {reason}.",
    Fixed("MOVE destination '{folder}' is {reason} — refusing to move files there.")};
inline constexpr Phrase kDestinationInRoot{
    "rules.destination_in_root", "There is no folder {folder}, and rules create none at the top of the disk.",
    Fixed("MOVE destination '{folder}' would create a directory at filesystem root — this is almost "
          "certainly wrong")};

// Throws this refusal, with the `folder` and the `reason`, when one of the files lies in a protected folder.
void refuse_protected_files(const std::vector<std::string>& files, const Phrase& refusal);

// A file that lies where this folder, or one around it, would be.
std::optional<Sentence> file_in_the_way(std::string_view folder, const PlannedDisk& disk = {});

// The destinations of one run. It asks the disk once about each.
class SafeDestinations {
 public:
  void validate_move_destination(const std::string& folder);  // Throws Error.

 private:
  std::unordered_map<std::string, std::optional<Sentence>> refusals_;
};

}  // namespace quorva::rules
