/*
 * Each kind of file gets one top folder, which may be divided by year or month. The constructor
 * settles the name and the division of each kind's folder before a file is placed, and it prefers
 * folders that are there already. Then place_of tries in turn whether the file may stay, whether a
 * folder for its very type exists, and last the folder of its kind.
 */
#include "sort/planners/without_model/kind_folders.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>
#include <string_view>
#include <vector>

#include "base/text.h"
#include "files/paths/file_names.h"
#include "sort/plan/folder_paths.h"
#include "sort/plan/folder_templates.h"
#include "sort/plan/reasons.h"
#include "sort/planners/without_model/date_folders.h"

namespace quorva::without_model {
namespace {

bool is_year(std::string_view name) {
  return name.size() == 4 && name.find_first_not_of("0123456789") == std::string_view::npos;
}

// Looks at the first two names only: "Images/2019/Rome" counts for "Images", but "Old/Images/2019"
// doesn't.
bool is_for_year(std::string_view folder, std::string_view kind_folder) {
  const std::vector<std::string_view> names = folder_segments(folder);
  return names.size() > 1 && names[0] == kind_folder && is_year(names[1]);
}

// Such files are mostly parts of something: whoever has put them into a folder knew more.
bool belongs_to_its_folder(FileKind kind) {
  using enum FileKind;
  return kind == kOther || kind == kCode || kind == kData || kind == kFonts || kind == kModels;
}

// One name on the path that means the file's kind is enough to let it stay, so "Trips/Images" is
// left alone.
bool is_at_home(const FileToPlace& file, std::string_view kind_folder, bool has_years) {
  if (file.dir.empty()) return false;
  if (belongs_to_its_folder(file.kind)) return true;
  // A file that lies directly in "Images" still has to move down into "Images/2019" once that
  // folder has years.
  if (has_years && same_name_ignoring_slashes(file.dir, kind_folder)) return false;
  return std::ranges::any_of(folder_segments(file.dir),
                             [&](std::string_view name) { return file.fits(kind_meant_by(name)); });
}

}  // namespace

// The result is a view into the sorted folder's names or into the words, so both must outlive it.
// Of several folders that mean the kind, the first by name is taken.
std::string_view name_of_kind(FileKind kind, const FolderWords& words, const SortedFolder& sorted) {
  // A planned folder that is called like the sorted one would be taken for that itself.
  const auto is_free = [&](std::string_view name) { return !same_name_ignoring_slashes(name, sorted.name); };
  for (const std::string_view path : sorted.folders) {
    const std::string_view top = folder_segments(path).front();
    // A folder for a single type, such as "PDFs", can't stand for the whole kind. The constructor
    // of KindFolders collects those apart.
    if (kind_meant_by(top) == kind && type_meant_by(top).empty() && is_free(top)) return top;
  }
  return is_free(words[kind].usual) ? words[kind].usual : words[kind].other;
}

// Files without a date add to the count but not to the years. 41 images from 2018 and 2019 need
// years; 500 images from 2019 alone don't.
bool needs_years(FileKind kind, std::span<const FileToPlace> files) {
  uint64_t count = 0;
  std::set<std::string> years;
  for (const FileToPlace& file : files) {
    if (file.kind != kind) continue;
    ++count;
    if (!file.date.empty()) years.insert(file.year());
  }
  return count > kManyFiles && years.size() > 1;
}

KindFolders::KindFolders(std::span<const FileToPlace> files, const SortedFolder& sorted, Dates dates,
                         const FolderWords& words)
    : words_(words), with_months_(dates == Dates::kMonths) {
  for (const std::string_view path : sorted.folders) {
    const std::string_view top = folder_segments(path).front();
    const std::string_view type = type_meant_by(top);
    // When two folders mean the same type, emplace keeps the first by name.
    if (!type.empty() && !same_name_ignoring_slashes(top, sorted.name)) type_folders_.emplace(type, top);
  }
  for (size_t i = 0; i < kFileKinds; ++i) {
    const FileKind kind = FileKind(i);
    const std::string name(name_of_kind(kind, words, sorted));
    // What is there is gone on with: else a second sort would move what the first has filed.
    const bool has_years =
        std::ranges::any_of(sorted.folders, [&](std::string_view path) { return is_for_year(path, name); });
    const bool is_new = !sorted.folders.contains(name);
    // Under kWhereMany only a folder that isn't there yet can become divided: an "Images" that was
    // filled without years stays flat.
    folders_[i] = {name, has_years || dates == Dates::kYears || dates == Dates::kMonths ||
                             (dates == Dates::kWhereMany && is_new && needs_years(kind, files))};
  }
}

Place KindFolders::place_of(const FileToPlace& file) const {
  // The constructor has filled the array in the order of FileKind, so the kind is the index.
  const auto& [folder, has_years] = folders_[static_cast<size_t>(file.kind)];
  if (is_at_home(file, folder, has_years)) return {"", Sentence(kAlreadyFiled)};
  // The extension is lowered to match the keys: "Scan.PDF" finds "pdf". A folder for the type goes
  // before the one for the kind and is never divided by year.
  const auto own = type_folders_.find(to_lower(name_extension(file.name)));
  if (own != type_folders_.end()) return {own->second, why_by_type(file.name)};
  if (!has_years) return {folder, why_by_type(file.name)};
  // Never the folder above the years: once that is in a plan, later years would end in it, too.
  return {fmt::format("{}/{}", folder, date_folder(file, with_months_, words_)),
          why_by_type(file.name, file.year())};
}

}  // namespace quorva::without_model
