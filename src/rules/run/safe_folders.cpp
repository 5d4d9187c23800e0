#include "rules/run/safe_folders.h"

#include <filesystem>
#include <unordered_set>

#include "base/error.h"
#include "files/paths/file_paths.h"
#include "files/paths/protected_folders.h"
#include "os/file_facts.h"
#include "os/folders.h"
#include "rules/language/folders.h"

namespace quorva::rules {
namespace {

std::optional<Phrase> why_protected(std::string_view folder) {
  const auto as_written = classify_protected_folder(folder);
  return as_written ? as_written : classify_protected_folder(resolve_links(folder));
}

// Programs keep their keys, settings and start scripts there: a file "authorized_keys" in "~/.ssh" lets
// strangers in. Scans and restores may go there, so classify_protected_folder doesn't know these.
bool is_hidden_at_home(const std::filesystem::path& folder) {
  std::filesystem::path home;
  try {
    home = home_folder();
  } catch (const Error&) {  // Then there are none.
    return false;
  }
  for (const auto& path : {folder, resolve_links(folder)}) {
    const auto below_home = relative_path_under(path, home);
    if (below_home && !below_home->empty() && below_home->begin()->native().starts_with('.')) return true;
  }
  return false;
}

std::optional<Sentence> refusal_of(const std::string& folder) {
  if (const auto reason = why_protected(folder))
    return Sentence(kProtectedDestination, {{"folder", folder}, {"reason", Sentence(*reason)}});
  if (is_hidden_at_home(folder)) return Sentence(kHiddenDestination, {{"folder", folder}});
  if (file_facts(folder.substr(0, folder.find('/', 1)))) return std::nullopt;
  return Sentence(kDestinationInRoot, {{"folder", folder}});
}

}  // namespace

void refuse_protected_files(const std::vector<std::string>& files, const Phrase& refusal) {
  std::unordered_set<std::string_view> seen;
  for (const std::string& file : files) {
    const std::string_view folder = folder_of(file);
    if (folder.empty() || !seen.insert(folder).second) continue;
    if (const auto reason = why_protected(folder))
      throw Error(refusal, {{"folder", folder}, {"reason", Sentence(*reason)}});
  }
}

std::optional<Sentence> file_in_the_way(std::string_view folder, const PlannedDisk& disk) {
  for (; folder.size() > 1; folder = folder_of(folder)) {
    const auto found = disk.kind_at(std::string(folder));
    if (found == FileKind::kFolder) break;
    if (found) return Sentence(kFileInTheWay, {{"name", name_of(folder)}});
  }
  return std::nullopt;
}

void SafeDestinations::validate_move_destination(const std::string& folder) {
  const auto [known, is_new] = refusals_.try_emplace(folder);
  if (is_new) known->second = refusal_of(folder);
  if (known->second) throw Error(*known->second);
}

}  // namespace quorva::rules
