// The zip of the files that a run of a rule is about to move. It gets its name when it is whole, so every
// one that is listed can be restored, whenever the program died.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "base/task.h"

namespace quorva {

// Files that can't be read, or lie only in the cloud, are left out. Nothing is made for more than 500 MB,
// for files that share no folder into which they could be restored, and when the run is stopped.
// Throws Error.
std::optional<std::filesystem::path> create_rule_run_backup(const std::string& session_id,
                                                            const std::vector<std::filesystem::path>& files,
                                                            const Run& run);

// For a run that has moved nothing after all. Ten such runs would push out every backup that counts.
void drop_rule_run_backup(const std::filesystem::path& backup);

}  // namespace quorva
