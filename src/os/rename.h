// Atomic renames that tell the truth: what an NFS or SMB server did, but reported as failed, counts as done.
#pragma once

#include <filesystem>
#include <optional>
#include <system_error>

#include "os/file_facts.h"

namespace quorva {

// Gives a file or folder a name that is free; `file_exists` when it isn't. Both lie on one volume, else the
// error is `cross_device_link`. Whatever fails, everything is as it was. `moved` gets what has moved; before,
// it may hold what the caller has just seen there.
[[nodiscard]] std::error_code rename_to_free_name(const std::filesystem::path& from,
                                                  const std::filesystem::path& to,
                                                  std::optional<FileFacts>* moved = nullptr);
// The same for a name that may be taken: what had it is gone then.
[[nodiscard]] std::error_code rename_over(const std::filesystem::path& from, const std::filesystem::path& to);

// Whether a file system can't do the above in one step: then an empty file or folder keeps the name first.
// Both names are free, lie in one folder, and are so again.
bool needs_placeholders(const std::filesystem::path& name, const std::filesystem::path& other);
// Whether it is an empty file or folder, as such a one.
bool is_placeholder(const std::filesystem::path& path);
[[nodiscard]] std::error_code remove_placeholder(const std::filesystem::path& path);  // Anything else stays.

}  // namespace quorva
