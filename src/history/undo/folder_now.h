// A sorted folder that has been renamed or moved since. Activity goes on calling it as it was called then,
// and another folder may have that name by now. So checks and results of undos tell where it is.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "history/ledger/file_lines.h"
#include "json/record.h"

namespace quorva {

struct FolderNow {
  std::string folder;  // As Activity says.
  std::string now;
  bool operator==(const FolderNow&) const = default;
  static const json::Record record;
};

// Nothing while it is where the entry says, or can't be found. Asks the disk.
std::optional<FolderNow> folder_now(const FileLines& lines, std::string_view session);

}  // namespace quorva
