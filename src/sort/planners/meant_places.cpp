#include "sort/planners/meant_places.h"

#include <algorithm>
#include <climits>
#include <filesystem>
#include <set>
#include <utility>

#include "base/composed.h"
#include "base/patterns.h"
#include "base/text.h"
#include "documents/facts/mime_types.h"
#include "files/paths/file_names.h"
#include "llm/protocol/reply.h"
#include "sort/plan/folder_paths.h"
#include "sort/plan/folder_templates.h"
#include "sort/plan/reasons.h"
#include "sort/plan/requirements.h"
#include "sort/planners/file_dates.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;

constexpr std::string_view kExampleFolders[] = {"folder1", "folder2"};

// "new_name" is our own example. The others say that there is none, or that the file shall keep its own.
constinit const FixedPattern kNoName(
    R"(^((keep|same|leave|new|as) )?(the )?((original|current|existing|old) )?(file ?)?name$|)"
    R"(^(as is|unknown|unchanged)$|^不[变變]$|^(기존|원래) 이름)");

// The folder that was sorted, as far as the files tell.
fs::path sorted_folder_of(std::span<const InputFile> files) {
  for (const InputFile& file : files) {
    const std::string folder = fs::path(file.path()).parent_path();
    const std::string below = std::string(file.relative_dir()).insert(0, "/");
    if (folder.empty()) continue;
    if (file.relative_dir().empty()) return folder;
    if (folder.ends_with(below)) return folder.substr(0, folder.size() - below.size());
  }
  return {};
}

// It leads up, or a whole sentence stands there.
bool can_be_no_folder(std::string_view folder) {
  const std::string text = replace_each(folder, '\\', '/');
  return std::ranges::any_of(split(text, '/'), [](std::string_view name) {
    return trim(name) == ".." || trim(name).size() > NAME_MAX;
  });
}

std::string join(std::string_view parent, std::string_view name) {
  return parent.empty() ? std::string(name) : std::string(parent).append("/").append(name);
}

bool is_same_name(std::string_view one, std::string_view other) {
  return one == other || to_lower(one) == to_lower(other);
}

std::string_view without_dots_in_front(std::string_view name) {
  const size_t begin = name.find_first_not_of(". ");
  return begin == std::string_view::npos ? std::string_view() : name.substr(begin);
}

// With "/" alone between names, and on one line.
std::string plainly(std::string_view written) {
  std::string text = replace_each(trim(written), '\\', '/');
  std::ranges::replace_if(
      text, [](unsigned char c) { return c > 0 && c < ' '; }, ' ');
  return text;
}

std::string_view without_last_slashes(std::string_view path) {
  while (path.ends_with('/')) path.remove_suffix(1);
  return path;
}

// The home folder has no name in a path below the sorted one.
std::string without_home(std::string folder) {
  return folder == "~" || folder.starts_with("~/") ? folder.substr(1) : folder;
}

// "Photos/YEAR" is "Photos/2019" for a photo of that year. Without a date the blank stays.
std::string filled_in(std::string_view name, const InputFile& file) {
  if (!is_template_segment(name)) return std::string(name);
  return with_date(name, file_date(file)).value_or(std::string(name));
}

// Perhaps with its folder in front, as models are told it; or with "é" in one piece, where a Mac has two.
bool is_own_name(std::string_view written, std::string_view current) {
  const std::string name = composed(written), own = composed(current);
  return name == own || name.ends_with("/" + own);
}

bool is_known_kind(std::string_view name) {
  return !name_extension(name).empty() && mime_type_for_extension(name).has_value();
}

}  // namespace

MeantPlaces::MeantPlaces(const SortToPlan& sort, std::span<const InputFile> files,
                         std::span<const std::string> tree)
    : root_(sorted_folder_of(sort.files)), there_(sort.existing_folders) {
  for (const InputFile& file : files) files_.emplace(file.path(), &file);
  for (const std::string& folder : tree) known_.add(folder);
  for (const std::string& folder : sort.existing_folders) known_.add(folder);
  for (const std::string& folder : sort_requirements(sort.prompt).roots) known_.add(folder);
  if (!sort.folders) return;
  list_ = &*sort.folders;
  allowed_ = AllowedFolders(*list_);
  known_.add(list_->fallback);
  for (const std::string& folder : list_->folders) {
    known_.add(folder);
    listed_.add(folder);
    listed_.add_in_brief(folder);
  }
}

// "2024/March" and "2024" are "2024/03" where the list has "{YYYY}/{MM}", unless it has two such folders.
std::string MeantPlaces::dated(std::string folder, const InputFile& file) const {
  if (allowed_.templates().empty() || allowed_.names(folder) || folder == list_->fallback) return folder;
  const std::string date = file_date(file);
  std::set<std::string> meant;
  for (const std::string& pattern : allowed_.templates()) {
    if (auto path = dated_as_in(pattern, folder, date)) meant.insert(*std::move(path));
  }
  return meant.size() == 1 ? *meant.begin() : folder;
}

// A list leaves no other folder: what comes close to one of them is that one.
std::string MeantPlaces::listed(std::string folder, const InputFile& file) const {
  if (!list_ || folder.empty()) return folder;
  folder = dated(std::move(folder), file);
  if (is_allowed_folder(folder, allowed_, list_->strict)) return folder;
  auto meant = listed_.only_one_meant(folder);
  return meant && is_allowed_folder(*meant, allowed_, list_->strict) ? *std::move(meant) : folder;
}

std::optional<std::string> MeantPlaces::folder_of(std::string_view written, const InputFile& file) const {
  if (can_be_no_folder(written)) return std::nullopt;
  const std::string plain_path = plainly(written);
  // Its name alone may be that of a kind: "Photos" for the pictures in "Photos/2024", which stay there.
  const std::string_view whole = without_last_slashes(plain_path);
  if (whole == kTopFolder || (!whole.empty() && whole == root_.native())) return std::string(kTopFolder);
  const fs::path place = sanitize_target_folder(root_, without_home(plain_path));
  std::vector<std::string> names(place.begin(), place.end());

  // A file without extension may well go into a folder of its own name.
  const std::string_view own_name = file.path().substr(file.path().rfind('/') + 1);
  if (!names.empty() && !name_extension(own_name).empty() && is_same_name(trim(names.back()), own_name))
    names.pop_back();

  std::string folder;
  for (const std::string& name : names) {
    const bool is_there = known_.has(join(folder, name));
    const std::string_view plain = is_there ? std::string_view(name) : trim(without_dots_in_front(name));
    if (plain.empty()) continue;
    std::string path = join(folder, plain);
    if (!there_.part_to_make(path).empty()) path = join(folder, filled_in(plain, file));
    folder = known_.as_known(path);
  }
  const bool is_example = std::ranges::find(kExampleFolders, folder) != std::end(kExampleFolders);
  if (is_example && !known_.has(folder)) return std::nullopt;
  return listed(std::move(folder), file);
}

void MeantPlaces::tidy(std::vector<SortingPlan>& rows, std::vector<LeftInPlaceItem>& left_in_place) {
  std::erase_if(rows, [&](SortingPlan& row) {
    const auto file = files_.find(row.source_path.value_or(""));
    if (file == files_.end()) return true;
    const std::string_view name = file->first.substr(file->first.rfind('/') + 1);
    if (row.rename) row.rename = meant_file_name(*row.rename, name, row.target_folder);
    auto folder = folder_of(row.target_folder, *file->second);
    if (!folder && can_be_no_folder(row.target_folder))
      left_in_place.push_back({row.file, kNoFolderNamed, row.source_path});
    if (!folder) return true;
    row.target_folder = std::move(*folder);
    if (row.target_folder != kTopFolder) known_.add_as_written(row.target_folder);
    return false;
  });
  // Only now: an answer that names both "Bill" and "Bills" means two folders.
  for (const SortingPlan& row : rows) {
    if (row.target_folder != kTopFolder) known_.add(row.target_folder);
  }
}

std::optional<std::string> meant_file_name(std::string_view written, std::string_view current,
                                           std::string_view target_folder) {
  if (is_own_name(written, current)) return std::nullopt;
  std::string name = plainly(written);
  const size_t slash = name.rfind('/');
  if (slash != std::string::npos && same_name_ignoring_slashes(name.substr(0, slash), target_folder))
    name.erase(0, slash + 1);
  if (says_nothing(name_stem(name)) || kNoName->matches(reply_key(name_stem(name)))) return std::nullopt;
  name = replace_each(name, '/', '-');
  if (!current.starts_with('.')) name = without_dots_in_front(name);

  const std::string_view extension = name_extension(current);
  const bool is_another_kind = !equal_but_ascii_case(name_extension(name), extension) && is_known_kind(name);
  if (!extension.empty() && is_another_kind) name = std::string(name_stem(name));
  name = build_renamed_file_name(name, current);
  if (name.empty()) return std::nullopt;
  return name;
}

}  // namespace quorva
