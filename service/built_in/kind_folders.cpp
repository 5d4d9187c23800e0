#include "service/built_in/kind_folders.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>
#include <string_view>
#include <vector>

#include "base/text.h"
#include "files/paths/file_names.h"
#include "sort/plan/folder_paths.h"
#include "sort/plan/folder_templates.h"

namespace quorva::service {
namespace {

constexpr uint64_t kFullFolder = 40;  // With more files of a kind, each year gets a folder.
constexpr uint64_t kCrowdedFolder = 200;

bool is_year(std::string_view name) {
  return name.size() == 4 && name.find_first_not_of("0123456789") == std::string_view::npos;
}

bool is_for_year(std::string_view folder, std::string_view kind_folder) {
  const std::vector<std::string_view> names = folder_segments(folder);
  return names.size() > 1 && names[0] == kind_folder && is_year(names[1]);
}

// Such files are mostly parts of something: whoever has put them into a folder knew more.
bool belongs_to_its_folder(FileKind kind) {
  using enum FileKind;
  return kind == kOther || kind == kCode || kind == kData || kind == kFonts || kind == kModels;
}

bool is_at_home(const FileToPlace& file, std::string_view kind_folder, bool has_years) {
  if (file.dir.empty()) return false;
  if (belongs_to_its_folder(file.kind)) return true;
  if (has_years && same_name_ignoring_slashes(file.dir, kind_folder)) return false;
  return std::ranges::any_of(folder_segments(file.dir),
                             [&](std::string_view name) { return file.fits(kind_meant_by(name)); });
}

}  // namespace

std::string_view name_of_kind(FileKind kind, const PlanWords& words, std::string_view sorted_folder,
                              std::span<const std::string_view> known_folders) {
  // A planned folder that is called like the sorted one would be taken for that itself.
  const auto is_free = [&](std::string_view name) {
    return !same_name_ignoring_slashes(name, sorted_folder);
  };
  for (const std::string_view path : known_folders) {
    const std::string_view top = folder_segments(path).front();
    if (kind_meant_by(top) == kind && type_meant_by(top).empty() && is_free(top)) return top;
  }
  return is_free(words[kind].usual) ? words[kind].usual : words[kind].other;
}

bool needs_years(FileKind kind, std::span<const FileToPlace> files, uint64_t all_files) {
  uint64_t count = 0;
  std::set<std::string_view> years;
  for (const FileToPlace& file : files) {
    if (file.kind != kind) continue;
    ++count;
    if (!file.date.empty()) years.insert(file.year());
  }
  if (count == 0) return false;
  const uint64_t expected = count * std::max<uint64_t>(all_files, files.size()) / files.size();
  // Names often begin with a date, so the first part of a long sort may show one year of many.
  const bool is_part = all_files > files.size();
  return years.size() > 1 ? expected > kFullFolder : is_part && expected > kCrowdedFolder;
}

KindFolders::KindFolders(const PlaceQuestion& question, std::span<const FileToPlace> files)
    : words_(plan_words(question.language)) {
  // What the sort has begun, it goes on with; else what the person has.
  const std::vector<std::string>& used = question.existing_folders;
  std::vector<std::string_view> known(used.begin(), used.end());
  for (const FileToPlace& file : files) known.push_back(file.dir);

  const std::string_view sorted_folder = files.empty() ? "" : files.front().sorted_folder;
  for (const std::string_view path : known) {
    const std::string_view top = folder_segments(path).front();
    const std::string_view type = type_meant_by(top);
    if (!type.empty() && !same_name_ignoring_slashes(top, sorted_folder)) type_folders_.emplace(type, top);
  }
  for (size_t i = 0; i < kFileKinds; ++i) {
    const FileKind kind = FileKind(i);
    const std::string name(name_of_kind(kind, words_, sorted_folder, known));
    if (question.preset == Preset::kByType) {
      folders_[i] = {name, false};
      continue;
    }
    const bool has_years =
        std::ranges::any_of(known, [&](std::string_view path) { return is_for_year(path, name); });
    const bool is_used = std::ranges::find(used, name) != used.end();
    folders_[i] = {name, has_years || (!is_used && needs_years(kind, files, question.all_files))};
  }
}

Place KindFolders::place_of(const FileToPlace& file) const {
  const auto& [folder, has_years] = folders_[static_cast<size_t>(file.kind)];
  if (is_at_home(file, folder, has_years)) return {"", kAlreadyFiled};
  const auto own = type_folders_.find(to_lower(name_extension(file.name)));
  if (own != type_folders_.end()) return {own->second, type_reason(words_, file.name)};
  if (!has_years) return {folder, type_reason(words_, file.name)};
  // Never the folder above the years: once that is in a plan, later years would end in it, too.
  const std::string_view below = file.date.empty() ? words_.undated : file.year();
  return {fmt::format("{}/{}", folder, below), type_reason(words_, file.name, file.year())};
}

}  // namespace quorva::service
