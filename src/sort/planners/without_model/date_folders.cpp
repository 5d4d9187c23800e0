/*
 * Files go into a folder for their year, or for their month within it. The constructor counts the
 * dated files of each year once and settles which years are divided by month. After that place_of
 * looks the answer up, so files of one year are treated alike in whatever order they come.
 */
#include "sort/planners/without_model/date_folders.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>

#include "sort/plan/folder_paths.h"
#include "sort/plan/reasons.h"

namespace quorva::without_model {
namespace {

// What is there is gone on with: else a second sort would move what the first has filed.
bool needs_months(const std::string& year, uint64_t files, const SortedFolder& sorted) {
  // The folders are sorted by name, so lower_bound of "2019/2019-" lands on the first month folder
  // of 2019, if there is one.
  const std::string month = fmt::format("{0}/{0}-", year);
  const auto first = sorted.folders.lower_bound(month);
  if (first != sorted.folders.end() && first->starts_with(month)) return true;
  // A year folder that is there without months stays undivided however many files come. A new one
  // is divided from 41 files on.
  return !sorted.folders.contains(year) && files > kManyFiles;
}

}  // namespace

std::string date_folder(const FileToPlace& file, bool with_month, const FolderWords& words) {
  if (file.date.empty()) return std::string(words.undated);
  // A date of four characters is a year alone, so such a file goes to "2019" even where months are
  // wanted.
  const bool has_month = file.date.size() > 4;
  return with_month && has_month ? fmt::format("{}/{}", file.year(), file.month()) : file.year();
}

// The words are kept by reference and must outlive this object. The files and the sorted folder
// are read here only.
YearFolders::YearFolders(std::span<const FileToPlace> files, const SortedFolder& sorted, Dates dates,
                         const FolderWords& words)
    : words_(words), sorted_name_(sorted.name) {
  std::map<std::string, uint64_t> files_of;
  for (const FileToPlace& file : files) {
    if (!file.date.empty()) ++files_of[file.year()];
  }
  for (const auto& [year, count] : files_of) {
    if (dates == Dates::kMonths || (dates == Dates::kMonthsWhereMany && needs_months(year, count, sorted)))
      years_with_months_.insert(year);
  }
}

Place YearFolders::place_of(const FileToPlace& file) const {
  std::string folder = date_folder(file, years_with_months_.contains(file.year()), words_);
  // In a folder "2019" the years are there already.
  if (folder == sorted_name_) return {"", Sentence(kAlreadyFiled)};
  // Targets are relative to the sorted folder: within "2019", the folder "2019/2019-06" becomes
  // "2019-06".
  if (folder.starts_with(sorted_name_ + "/")) folder.erase(0, sorted_name_.size() + 1);
  // A file deeper below its folder stays as well, so subfolders made by hand are not flattened.
  if (same_name_ignoring_slashes(file.dir, folder) || is_path_under(folder, file.dir))
    return {"", Sentence(kAlreadyFiled)};
  return {std::move(folder), why_by_type(file.name, file.year())};
}

}  // namespace quorva::without_model
