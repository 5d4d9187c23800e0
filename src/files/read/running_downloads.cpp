#include "files/read/running_downloads.h"

#include <algorithm>

#include "files/paths/skip_rules.h"
#include "files/read/walk.h"

namespace quorva {

bool RunningDownloads::is_placeholder(const std::filesystem::path& file) {
  const auto facts = file_facts(file);
  if (!facts || facts->size > 0) return false;
  const auto [folder, is_new] = unfinished_.try_emplace(file.parent_path());
  std::vector<std::string>& names = folder->second;
  if (is_new) {
    walk(file.parent_path(), {.max_depth = 1}, [&](const WalkEntry& entry) {
      if (is_hidden_or_junk_name(entry.name())) names.emplace_back(entry.name());
      return WalkStep::kOn;
    });
  }
  const std::string beginning = file.stem().native() + ".";
  return std::ranges::any_of(names, [&](const std::string& name) { return name.starts_with(beginning); });
}

}  // namespace quorva
