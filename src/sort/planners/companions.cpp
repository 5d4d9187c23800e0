#include "sort/planners/companions.h"

#include <fmt/format.h>

#include <algorithm>
#include <filesystem>
#include <iterator>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <utility>

#include "base/text.h"
#include "documents/facts/mime_types.h"
#include "files/paths/file_names.h"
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
    const auto folder = file_facts(fs::path(file).replace_extension() += ending);
    return folder && folder->kind == FileKind::kFolder;
  });
}

bool lies_in_page_folder(const fs::path& file) {
  const std::string folder = file.parent_path();
  return std::ranges::any_of(kPageFolderEndings, [&](std::string_view ending) {
    if (!folder.ends_with(ending)) return false;
    const std::string stem = folder.substr(0, folder.size() - ending.size());
    return file_facts(stem + ".html") || file_facts(stem + ".htm");
  });
}

class Owners {
 public:
  explicit Owners(const std::vector<fs::path>& files) : files_(files) {
    for (size_t i = 0; i < files.size(); ++i) {
      if (files[i].empty() || sidecar_of(files[i])) continue;
      by_name_.emplace(files[i], i);
      by_name_.emplace(fs::path(files[i]).replace_extension(), i);
    }
  }

  // The file beside it whose name or stem is the longest beginning of its own.
  std::optional<size_t> of(fs::path sidecar, std::string_view mime) const {
    for (int ending = 0; ending < kMostSidecarEndings && sidecar.has_extension(); ++ending) {
      const auto [begin, end] = by_name_.equal_range(sidecar.replace_extension());
      const auto fitting = std::find_if(begin, end, [&](const auto& named) {
        return mime_type_for_extension(files_[named.second].native()).value_or("").starts_with(mime);
      });
      if (fitting != end) return fitting->second;
      if (begin != end) return begin->second;
    }
    return std::nullopt;
  }

 private:
  const std::vector<fs::path>& files_;
  std::multimap<std::string, size_t> by_name_;
};

Sentence belongs_to(const fs::path& owner) {
  return {kBelongsTo, {{"file", owner.filename().native()}}};
}

}  // namespace

void follow(SortingPlan& sidecar, const SortingPlan& owner) {
  const fs::path owner_name = fs::path(*owner.source_path).filename();
  sidecar.target_folder = owner.target_folder;
  sidecar.fallback_routed = owner.fallback_routed;
  sidecar.reason = belongs_to(owner_name);
  sidecar.rename.reset();
  if (!owner.rename) return;
  const std::string name = fs::path(*sidecar.source_path).filename();
  sidecar.rename =
      fmt::format("{}{}", name_stem(*owner.rename), name.substr(owner_name.stem().native().size()));
}

std::vector<std::optional<size_t>> owners_of_companions(const std::vector<fs::path>& files) {
  const Owners owners(files);
  std::vector<std::optional<size_t>> found;
  found.reserve(files.size());
  for (const fs::path& file : files) {
    const Sidecar* sidecar = sidecar_of(file);
    found.push_back(sidecar ? owners.of(file, sidecar->owner) : std::nullopt);
  }
  return found;
}

void send_companions_along(std::vector<SortingPlan>& plan, std::vector<LeftInPlaceItem>& left_in_place,
                           bool trusts_plan) {
  std::vector<fs::path> files;
  for (const SortingPlan& row : plan) files.emplace_back(row.source_path.value_or(""));
  for (const LeftInPlaceItem& item : left_in_place) files.emplace_back(item.source_path.value_or(""));
  const auto owners = owners_of_companions(files);
  const size_t placed = plan.size();
  std::vector<SortingPlan> joining;
  std::vector<LeftInPlaceItem> staying;
  std::set<fs::path> changed;
  for (size_t i = 0; i < files.size(); ++i) {
    if (!owners[i] || (trusts_plan && i < placed && !sidecar_of(files[i])->is_part)) continue;
    const bool has_leaving_owner = *owners[i] < placed;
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
  send_companions_along(plan, left_in_place, false);
}

}  // namespace quorva
