// Whether the files of a folder lie on this computer, on another disk or with a cloud service.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "base/phrase.h"
#include "json/record.h"

namespace quorva {

struct CloudStorageCheck {
  bool is_cloud_storage = false;
  bool is_external_drive = false;
  std::optional<std::string> provider;  // "iCloud", "OneDrive", "Dropbox" or "Google Drive".
  uint64_t total_files = 0;             // Directly in the folder.
  uint64_t available_locally = 0;
  std::vector<std::string> cloud_only_files;
  bool can_proceed = true;
  std::optional<std::string> message;
  static const json::Record record;
};

inline constexpr Phrase kPathGone{"folder.path_gone", "There is nothing at {folder}.",
                                  Fixed("Path does not exist: {folder}")};
CloudStorageCheck check_cloud_storage(const std::filesystem::path& folder);  // Throws it.

}  // namespace quorva
