// The folders that a sort moves files into: found by their names, or made once.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "service/integrations/drive/jobs.h"

namespace quorva::service::integrations {

// The name by which plans know a file or folder of Drive, where "2023/24" and "Photos " are names, too.
std::string without_separators(std::string_view name);

class TargetFolders {
 public:
  TargetFolders(Database& db, Drive& drive, const DriveJob& job) : db_(db), drive_(drive), job_(job) {}

  // Of "Invoices/2024" below the sorted folder, or of that itself, which is ".". Nothing when a part of a
  // path is blank, "." or "..".
  std::optional<std::string> id_of(std::string_view path);

 private:
  using IdsByName = std::map<std::string, std::string>;

  IdsByName& subfolders_of(const std::string& parent);
  std::string make(const std::string& parent, const std::string& name);

  Database& db_;
  Drive& drive_;
  const DriveJob& job_;
  std::map<std::string, IdsByName> listed_;  // By their parent.
};

}  // namespace quorva::service::integrations
