/*
 * Compares a session's folder as first recorded with where it is now, and returns both only when
 * the latter is a folder and another one.
 */
#include "history/undo/folder_now.h"

#include <filesystem>
#include <system_error>

namespace quorva {
namespace fs = std::filesystem;

const json::Record FolderNow::record{
    "FolderNow",
    json::field("folder", &FolderNow::folder),
    json::field("now", &FolderNow::now),
};

std::optional<FolderNow> folder_now(const FileLines& lines, std::string_view session) {
  const std::string& then = lines.folder_then(session);
  const std::string now = lines.folder_of(session);
  std::error_code error;
  // If the old path is gone, `equivalent` gives false instead of throwing, so the folder counts as
  // moved.
  const bool is_same = now == then || fs::equivalent(now, then, error);  // One may lead there through a link.
  return is_same || !fs::is_directory(now, error) ? std::nullopt : std::optional(FolderNow{then, now});
}

}  // namespace quorva
