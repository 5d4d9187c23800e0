#include "rules/authoring/surroundings.h"

#include <fmt/format.h>

#include <string_view>
#include <vector>

#include "base/composed.h"
#include "base/error.h"
#include "base/paths.h"
#include "base/text.h"
#include "files/read/folder_browsing.h"
#include "files/read/walk.h"
#include "json/record.h"
#include "rules/run/special_folders.h"

namespace quorva::rules {
namespace {

constexpr size_t kMostFiles = 60;
constexpr size_t kMostFolders = 400;
constexpr uint32_t kDeepest = 4;

std::vector<std::string> some_files_in(const std::string& folder) {
  std::vector<std::string> names;
  walk(folder, {.max_depth = 1}, [&](const WalkEntry& entry) {
    if (!entry.error && entry.kind == FileKind::kFile && !entry.name().starts_with('.'))
      names.emplace_back(entry.name());
    return names.size() < kMostFiles ? WalkStep::kOn : WalkStep::kStop;
  });
  return names;
}

std::string line(std::string_view title, const std::vector<std::string>& names) {
  return names.empty() ? "" : fmt::format("\n{}: {}", title, json::to_json_string(names));
}

std::string folders_below(const std::string& folder, std::string_view called) {
  try {
    return line(fmt::format("Folders in {}", called), list_folder_tree(folder, kDeepest, kMostFolders));
  } catch (const Error&) {  // It is missing, or nobody may look into it.
    return "";
  }
}

}  // namespace

std::string surroundings(const std::string& wish, const std::optional<std::string>& folder) {
  std::string told;
  if (folder)
    told += line("Some files in {path.applied}", some_files_in(*folder)) +
            folders_below(*folder, "{path.applied}");
  const std::string words = to_lower(composed(wish));
  const auto own_folders = special_folders();
  const auto home = own_folders.find("HOME");  // Stands for each that the desktop doesn't have.
  for (const auto& [token, path] : own_folders) {
    const auto is_named = [&](std::string_view name) {
      return !name.empty() && words.find(to_lower(composed(name))) != std::string::npos;
    };
    if (path != home->second && path != folder && (is_named(token) || is_named(search_name(path))))
      told += folders_below(path, fmt::format("{{{}}}", token));
  }
  return told.empty() ? "" : "\n\nWhat is there now. Use these folders where they fit:" + told;
}

}  // namespace quorva::rules
