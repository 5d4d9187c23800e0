#include "sort/planners/companions.h"

#include <fmt/format.h>

#include <algorithm>
#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "base/text.h"
#include "documents/facts/mime_types.h"
#include "files/paths/file_names.h"
#include "files/read/running_downloads.h"
#include "os/file_facts.h"
#include "sort/plan/reasons.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

struct Sidecar {
  std::string_view extensions;
  std::string_view owner;  // How the MIME type of its file begins, where several files share a stem.
};
constexpr Sidecar kSidecars[] = {
    {"ass idx nfo smi srt ssa sub thm vtt", "video/"},
    {"aae dop jgw ovr pgw pp3 tfw wld xmp", "image/"},
    {"cue lrc", "audio/"},
    {"dbf cpg prj qix qpj sbn sbx shx", ""},  // Of a map's layer, and where a map lies.
    {"asc md5 md5sum minisig sfv sha1 sha256 sha256sum sha512 sha512sum sig sign", ""},
};
constexpr int kMostEndings = 3;  // "Film.en.forced.srt"

// What browsers put behind a saved page's stem to name the folder with its pictures.
constexpr std::string_view kPageFolderEndings[] = {"_files", "-Dateien", "_archivos", "_fichiers"};

const Sidecar* sidecar_of(const fs::path& file) {
  const std::string extension = to_lower(name_extension(file.filename().native()));
  const auto found = std::ranges::find_if(kSidecars, [&](const Sidecar& kind) {
    return std::ranges::count(split(kind.extensions, ' '), extension) > 0;
  });
  return found == std::end(kSidecars) ? nullptr : found;
}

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

// One file of the sort: a row of the plan, or one without a target when the file stays.
struct Entry : SortingPlan {
  Sentence why_it_stays;
};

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
    for (int ending = 0; ending < kMostEndings && sidecar.has_extension(); ++ending) {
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

}  // namespace

void follow(SortingPlan& sidecar, const SortingPlan& owner) {
  const fs::path owner_name = fs::path(*owner.source_path).filename();
  sidecar.target_folder = owner.target_folder;
  sidecar.fallback_routed = owner.fallback_routed;
  sidecar.reason = Sentence(kBelongsTo, {{"file", owner_name.native()}});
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

void keep_companions_with_their_files(std::vector<SortingPlan>& plan,
                                      std::vector<LeftInPlaceItem>& left_in_place) {
  std::vector<Entry> entries;
  for (SortingPlan& row : std::exchange(plan, {})) entries.push_back({std::move(row), {}});
  RunningDownloads downloads;
  for (Entry& entry : entries) {
    const fs::path file = entry.source_path.value_or("");
    const bool is_of_page = is_saved_page(file) || lies_in_page_folder(file);
    if (!is_of_page && !downloads.is_placeholder(file)) continue;
    entry.target_folder.clear();
    entry.rename.reset();
    entry.why_it_stays = Sentence(is_of_page ? kPartOfPage : kStillDownloading);
  }
  for (LeftInPlaceItem& item : std::exchange(left_in_place, {})) {
    SortingPlan row{std::move(item.file), "", {}, {}, {}, std::move(item.source_path)};
    entries.push_back({std::move(row), item.reason.value_or(Sentence())});
  }

  std::vector<fs::path> files;
  for (const Entry& entry : entries) files.emplace_back(entry.source_path.value_or(""));
  const auto owners = owners_of_companions(files);
  for (size_t i = 0; i < entries.size(); ++i) {
    if (!owners[i]) continue;
    follow(entries[i], entries[*owners[i]]);
    entries[i].why_it_stays = *entries[i].reason;
  }

  for (Entry& entry : entries) {
    if (entry.target_folder.empty()) {
      left_in_place.push_back({std::move(entry.file), {}, std::move(entry.source_path)});
      if (!entry.why_it_stays.empty()) left_in_place.back().reason = std::move(entry.why_it_stays);
    } else {
      plan.push_back(std::move(entry));
    }
  }
}

}  // namespace quorva
