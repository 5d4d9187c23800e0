// The one recursive directory walk. It follows no symlinks:
//
//   walk(folder, {.max_depth = 10}, [&](const WalkEntry& entry) {
//     if (run.stopped()) return WalkStep::kStop;
//     if (entry.kind == FileKind::kFolder && is_duplicates_folder_name(entry.name())) return WalkStep::kSkip;
//     ...
//     return WalkStep::kOn;
//   });
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <string_view>
#include <system_error>

#include "os/file_facts.h"

namespace quorva {

struct WalkEntry {
  std::filesystem::path path;  // The walked folder's path as given, and the names below it, byte for byte.
  uint32_t depth = 0;          // 1 for what lies in the walked folder itself.
  FileKind kind = FileKind::kOther;
  // What could not be read. Of a folder that can't be listed, the error comes as a second entry.
  std::error_code error;

  std::string_view name() const;
  // Of the walked folder. Empty for that one itself, which is shown if it can't be listed.
  std::string_view path_within(const std::filesystem::path& folder) const;
};

struct WalkLimits {
  uint32_t max_depth = UINT32_MAX;
  bool one_volume = false;  // Shows folders where other disks are mounted, but doesn't enter them.
};

enum class WalkStep {
  kOn,
  kSkip,  // Doesn't enter this folder.
  kStop,
};

// Shows everything below the folder: in the order of the names' bytes, a folder before what lies in it. Links
// are shown and not followed, but the walked folder itself may be one.
void walk(const std::filesystem::path& folder, const WalkLimits& limits,
          const std::function<WalkStep(const WalkEntry&)>& visit);

}  // namespace quorva
