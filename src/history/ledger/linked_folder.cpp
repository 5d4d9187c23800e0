/*
 * Weighs evidence about a link, the surest first: the identity of the folder behind it, then the
 * runs that have used it, then the places the ledger knows. The search along a path passes over
 * links that prove right.
 */
#include "history/ledger/linked_folder.h"

#include <ranges>
#include <string>

#include "base/clock.h"
#include "base/paths.h"
#include "files/paths/file_paths.h"
#include "history/ledger/identity.h"
#include "os/file_facts.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

// By a run, which has found or put files there.
bool was_used(const fs::path& link, const FileLines& lines) {
  const auto facts = file_facts(link);
  if (!facts) return false;
  const std::string since = time_text(facts->changed + kBirthTick);
  // Goes back from the newest step and ends at the first that isn't later than the link, so the
  // steps must be in order of time.
  for (int step = lines.count() - 1; step >= 0 && lines.at(step).created_at > since; --step) {
    const bool is_there =
        is_within(lines.home(step), link.native()) || is_within(lines.target(step), link.native());
    if (is_there && lines.at(step).by == FileLines::By::kRun) return true;
  }
  return false;
}

}  // namespace

bool leads_to_own_folder(const fs::path& link, const FileLines& lines) {
  const auto folder = lines.folder_known_at(link);
  // Without a known folder `real` stays empty, and the next check must end it, because `*folder`
  // is read after that.
  const fs::path real = folder ? resolve_links(link) : fs::path();
  const auto there = own_file_details(real);
  if (!there || there->kind != FileKind::kFolder) return false;
  const std::string* const own = lines.last_identity(*folder);
  const auto identity = identity_of(real, *there);
  if (own && identity == *own) return true;
  const auto other = identity ? lines.folder_with(*identity) : std::nullopt;
  if (other && other != folder) return false;
  if (was_used(link, lines)) return true;  // Perhaps it lies on another disk, as a copy.
  // With no identity on record, a real place that the ledger doesn't know passes, and one of
  // another folder doesn't.
  return !own && lines.folder_known_at(real).value_or(*folder) == *folder;
}

std::optional<fs::path> wrong_link_around(const fs::path& path, const FileLines& lines) {
  for (const std::string_view folder : folder_ancestors(path.native()) | std::views::reverse) {
    const auto facts = file_facts(folder);
    if (facts && facts->kind == FileKind::kLink && !leads_to_own_folder(folder, lines)) return folder;
  }
  return std::nullopt;
}

}  // namespace quorva
