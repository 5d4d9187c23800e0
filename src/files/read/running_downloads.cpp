/*
 * Tells from the names beside a file whether a download is still being written. Both questions use
 * a list per folder that is made on first need and then kept, so names that appear later go
 * unseen.
 */
#include "files/read/running_downloads.h"

#include <algorithm>

#include "base/clock.h"
#include "files/paths/file_names.h"
#include "files/paths/sidecars.h"
#include "files/paths/skip_rules.h"
#include "files/read/walk.h"

namespace quorva {
namespace {

constexpr std::chrono::minutes kIfGivenUp{2};

}  // namespace

bool RunningDownloads::is_placeholder(const std::filesystem::path& file) {
  const auto facts = file_facts(file);
  if (!facts || facts->size > 0) return false;
  // The dot ends the stem: "film.mp4" gives "film.", which begins "film.x7Qa.mp4.part" but not
  // "film2.mp4.part".
  const std::string beginning = file.stem().native() + ".";
  return std::ranges::any_of(unfinished_in(file.parent_path()),
                             [&](const std::string& name) { return name.starts_with(beginning); });
}

bool RunningDownloads::is_file_of(const std::filesystem::path& sidecar) {
  return std::ranges::any_of(unfinished_in(sidecar.parent_path()), [&](const std::string& name) {
    if (!bond(sidecar.filename().native(), name_stem(name))) return false;
    // Read anew at each call, unlike the names. A download left unchanged for two minutes no
    // longer holds its sidecar back.
    const auto facts = file_facts(sidecar.parent_path() / name);
    return facts && wall_now() - facts->modified < kIfGivenUp;
  });
}

const std::vector<std::string>& RunningDownloads::unfinished_in(const std::filesystem::path& folder) {
  const auto [known, is_new] = unfinished_.try_emplace(folder);
  if (is_new) {
    walk(folder, {.max_depth = 1}, [&](const WalkEntry& entry) {
      if (is_hidden_or_junk_name(entry.name())) known->second.emplace_back(entry.name());
      return WalkStep::kOn;
    });
  }
  return known->second;
}

}  // namespace quorva
