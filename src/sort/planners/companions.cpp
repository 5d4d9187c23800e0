/*
 * Finds files that belong to another and makes them share its fate: they get its folder and a name
 * that fits its new one, or stay where it stays. Ownership is worked out over plan rows and
 * left-in-place items together, as indexes into a joint list; files then change between the two
 * lists where needed. For a plan without a model, files of saved pages and placeholders of running
 * downloads are held back first, so that their companions stay as well.
 */
#include "sort/planners/companions.h"

#include <algorithm>
#include <filesystem>
#include <iterator>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>

#include "files/move/file_groups.h"
#include "files/paths/sidecars.h"
#include "files/read/running_downloads.h"
#include "os/file_facts.h"
#include "sort/plan/reasons.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

// What browsers put behind a saved page's stem to name the folder with its pictures.
constexpr std::string_view kPageFolderEndings[] = {"_files", "-Dateien", "_archivos", "_fichiers"};

bool is_saved_page(const fs::path& file) {
  if (file.extension() != ".html" && file.extension() != ".htm") return false;
  return std::ranges::any_of(kPageFolderEndings, [&](std::string_view ending) {
    // For /a/trip.html this looks for the folders /a/trip_files, /a/trip-Dateien and so on; the
    // ending is joined on without a slash.
    const auto folder = file_facts(fs::path(file).replace_extension() += ending);
    return folder && folder->kind == FileKind::kFolder;
  });
}

bool lies_in_page_folder(const fs::path& file) {
  const std::string folder = file.parent_path();
  return std::ranges::any_of(kPageFolderEndings, [&](std::string_view ending) {
    if (!folder.ends_with(ending)) return false;
    // The other way round: /a/trip_files/logo.png leads to /a/trip.html or /a/trip.htm. Only the
    // folder directly around the file is looked at.
    const std::string stem = folder.substr(0, folder.size() - ending.size());
    return file_facts(stem + ".html") || file_facts(stem + ".htm");
  });
}

Sentence belongs_to(const fs::path& owner) {
  return {kBelongsTo, {{"file", owner.filename().native()}}};
}

}  // namespace

void follow(SortingPlan& sidecar, const SortingPlan& owner) {
  const fs::path owner_name = fs::path(*owner.source_path).filename();
  sidecar.target_folder = owner.target_folder;
  sidecar.fallback_routed = owner.fallback_routed;
  sidecar.reason = belongs_to(owner_name);
  // The companion's own new name is dropped: it keeps its old one unless its owner gets a new one.
  sidecar.rename.reset();
  if (!owner.rename) return;
  sidecar.rename =
      name_beside(fs::path(*sidecar.source_path).filename().native(), owner_name.native(), *owner.rename);
}

std::vector<std::optional<size_t>> owners_of_companions(const std::vector<fs::path>& files) {
  std::vector<std::optional<size_t>> found;
  const auto is_sidecar = [](const fs::path& file) { return sidecar_of(file.filename().native()); };
  // No file here is a companion by its name, so grouping is spared; the result still has one empty
  // entry per file.
  if (std::ranges::none_of(files, is_sidecar)) return found.resize(files.size()), found;
  FileGroups groups(files);
  std::unordered_map<std::string, size_t> places;
  for (size_t i = 0; i < files.size(); ++i) places.emplace(files[i], i);
  found.reserve(files.size());
  for (const fs::path& file : files) {
    const auto owner = groups.owner_of(file);
    const auto place = owner ? places.find(*owner) : places.end();
    // An owner outside the list counts as none, since there is no index for it.
    found.push_back(place == places.end() ? std::nullopt : std::optional(place->second));
  }
  return found;
}

void send_companions_along(std::vector<SortingPlan>& plan, std::vector<LeftInPlaceItem>& left_in_place,
                           bool trusts_plan) {
  std::vector<fs::path> files;
  // Rows come first, then items: with 3 rows, index 4 is left_in_place[1]. A missing path still
  // takes up an entry, so that the indexes stay right.
  for (const SortingPlan& row : plan) files.emplace_back(row.source_path.value_or(""));
  for (const LeftInPlaceItem& item : left_in_place) files.emplace_back(item.source_path.value_or(""));
  const auto owners = owners_of_companions(files);
  const size_t placed = plan.size();
  std::vector<SortingPlan> joining;
  std::vector<LeftInPlaceItem> staying;
  std::set<fs::path> changed;
  for (size_t i = 0; i < files.size(); ++i) {
    if (!owners[i]) continue;
    const bool has_leaving_owner = *owners[i] < placed;
    const bool may_be_apart = trusts_plan && !is_part(files[i].filename().native());
    const bool goes_there =
        has_leaving_owner && i < placed && plan[i].target_folder == plan[*owners[i]].target_folder;
    // A trusted plan keeps its own choice for a row, except for parts. Where both go to the same
    // folder, the row still goes on to follow(), which gives it the matching name.
    if (may_be_apart && i < placed && !goes_there) continue;
    // If both stay, none of these branches applies.
    if (i < placed && has_leaving_owner) {
      follow(plan[i], plan[*owners[i]]);
    } else if (has_leaving_owner) {
      const LeftInPlaceItem& item = left_in_place[i - placed];
      follow(joining.emplace_back(SortingPlan{item.file, "", {}, {}, {}, item.source_path}),
             plan[*owners[i]]);
      changed.insert(files[i]);
    } else if (i < placed) {
      staying.push_back({plan[i].file, belongs_to(files[*owners[i]]), plan[i].source_path});
      changed.insert(files[i]);
    }
  }
  const auto has_changed = [&](const auto& row) { return changed.contains(row.source_path.value_or("")); };
  // Must come before the moves below: the new entries have the same paths and would be erased too.
  std::erase_if(plan, has_changed);
  std::erase_if(left_in_place, has_changed);
  std::ranges::move(joining, std::back_inserter(plan));
  std::ranges::move(staying, std::back_inserter(left_in_place));
}

void keep_companions_with_their_files(std::vector<SortingPlan>& plan,
                                      std::vector<LeftInPlaceItem>& left_in_place) {
  RunningDownloads downloads;
  std::erase_if(plan, [&](const SortingPlan& row) {
    const fs::path file = row.source_path.value_or("");
    const bool is_of_page = is_saved_page(file) || lies_in_page_folder(file);
    if (!is_of_page && !downloads.is_placeholder(file)) return false;
    left_in_place.push_back(
        {row.file, Sentence(is_of_page ? kPartOfPage : kStillDownloading), row.source_path});
    return true;
  });
  // No model made this plan, so a folder of the companion's own in it doesn't count.
  send_companions_along(plan, left_in_place, false);
}

}  // namespace quorva
