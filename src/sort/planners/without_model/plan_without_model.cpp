/*
 * Plans a sort from names, kinds and dates alone. files_to_place reads the files and corrects
 * doubtful years, choose_folders turns the wish into one function that places a file, and
 * plan_without_model calls it for each file and writes down a move or a stay. The dates must be
 * corrected before the folders are chosen, because the choice can depend on how many files a year
 * has. The other public functions only read the wish, through wish_of, and plan nothing.
 */
#include "sort/planners/without_model/plan_without_model.h"

#include <fmt/format.h>

#include <algorithm>
#include <functional>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/local_date.h"
#include "base/patterns.h"
#include "files/paths/file_names.h"
#include "files/paths/sidecars.h"
#include "llm/protocol/no_model.h"
#include "sort/plan/input_files.h"
#include "sort/plan/reasons.h"
#include "sort/planners/file_dates.h"
#include "sort/planners/without_model/date_folders.h"
#include "sort/planners/without_model/given_folders.h"
#include "sort/planners/without_model/kind_folders.h"
#include "sort/prepare/plain_wish.h"

namespace quorva::without_model {
namespace {

// Puts the day in front of a name that is only counted: "IMG_0815.jpg" becomes "2019-06-21
// IMG_0815.jpg". It needs the day the photo was taken; the day a file was made is not enough.
// Nothing means that the name is kept.
std::optional<std::string> better_name(const FileToPlace& file) {
  if (file.taken.empty() || !is_counted_name(file.name)) return std::nullopt;
  std::string day = file.taken;
  std::erase(day, '-');
  if (file.name.find(day) != std::string_view::npos) return std::nullopt;  // "IMG_20190621_0815.jpg"
  return fmt::format("{} {}", file.taken, file.name);
}

// Matches a name with exactly one run of digits and splits it there: "file 0134" gives "file ",
// "0134" and "". "IMG_20190621_0815" has two runs and doesn't match.
constinit const FixedPattern kOneNumber(R"(^(\D*)(\d+)(\D*)$)");

// "file 2019.pdf" beside "file 0134.pdf" is one of many, and tells no year.
std::vector<FileToPlace> files_to_place(const SortToPlan& sort) {
  std::vector<FileToPlace> files(sort.files.begin(), sort.files.end());
  const std::string today = local_date_today();
  std::set<std::string> counted;
  const auto numbered = [](const FileToPlace& file) { return kOneNumber->find(name_stem(file.name)); };
  // The name with its number taken out: "file 2019" and "file 0134" both give "file #".
  const auto series = [](const PatternMatch& name) {
    return fmt::format("{}#{}", name.groups[1], name.groups[3]);
  };
  // All names are read before a date is changed, so a "file 0134" at the end still tells against a
  // "file 2019" at the start.
  for (const FileToPlace& file : files) {
    const auto name = numbered(file);
    if (!name) continue;
    const std::string_view number = name->groups[2];
    // The numbers are compared as text. "12" is too short for a year and "0134" sorts before
    // "1900", so either one marks its whole series as counted.
    if (number.size() < 4 || number > today || number < "1900") counted.insert(series(*name));
  }
  for (size_t i = 0; i < files.size(); ++i) {
    const bool is_year_alone = files[i].date.size() == 4;
    const auto name = is_year_alone ? numbered(files[i]) : std::nullopt;
    // files was built from sort.files in the same order, so one index serves both. A date with a
    // month or a day is left alone, since only a bare year can be such a mix-up.
    if (name && counted.contains(series(*name))) files[i].date = date_made(sort.files[i]);
  }
  return files;
}

// Drawings and screenshots are no photos, and what belongs to a file goes with it.
bool is_meant(const FileToPlace& file, const std::set<FileKind>& only) {
  // When no kinds are named, every file is meant, sidecars and drawings too.
  return only.empty() || (only.contains(file.kind) && !sidecar_of(file.name) &&
                          (file.kind != FileKind::kImages || order_in_shot(file.name)));
}

// Folders that the person has listed go before any grouping. Otherwise a wish for types goes
// before one for dates, which then only divides the folders of the kinds.
std::function<Place(const FileToPlace&)> choose_folders(const SortToPlan& sort,
                                                        const std::vector<FileToPlace>& files) {
  const SortedFolder sorted(sort, files);
  const std::optional<PlainWish> wish = read_wish(sort.prompt, sorted.name, sorted.kind, sorted.settled);
  if (!wish) throw Error(kNoModelAnswers);
  const auto& [by_type, dates, only] = wish->grouping;
  const auto by = [&only](auto folders) {
    // The function outlives this call while the wish doesn't, so it owns the folders and a copy of
    // the kinds.
    return [folders = std::move(folders), only](const FileToPlace& file) {
      return is_meant(file, only) ? folders.place_of(file) : Place{"", Sentence(kNotMeant)};
    };
  };
  if (sort.folders) return by(GivenFolders(*sort.folders));
  const FolderWords& words = folder_words(sort.language);
  if (by_type) return by(KindFolders(files, sorted, dates, words));
  return by(YearFolders(files, sorted, dates, words));
}

// Neither a camera nor their names tell when most of the files are from.
bool are_dates_unsure(const SortToPlan& sort) {
  std::vector<std::string_view> times;
  for (const InputFile& file : sort.files)
    if (file_date(file) == date_made(file)) times.push_back(file.modified_at());
  return are_of_few_days(times, sort.files.size());
}

// Takes the words apart from the sort, so that needs_facts_alone can read the prompt and the
// person's own words under the same settled options. The dates stay uncorrected here, because
// SortedFolder looks at names and folders only.
std::optional<PlainWish> wish_of(const SortToPlan& sort, const std::string& words) {
  const std::vector<FileToPlace> files(sort.files.begin(), sort.files.end());
  const SortedFolder sorted(sort, files);
  return read_wish(words, sorted.name, sorted.kind, sorted.settled);
}

}  // namespace

bool needs_no_model(const SortToPlan& sort) {
  return wish_of(sort, sort.prompt).has_value();
}

bool needs_facts_alone(const SortToPlan& sort) {
  if (sort.folders || sort.rename) return false;
  const auto wish = wish_of(sort, sort.prompt);
  if (!wish || !wish->needs_facts_alone()) return false;
  // A wish for types alone passes even when the dates are unsure, as they play no part in it.
  if (wish->grouping.dates != Dates::kNone && are_dates_unsure(sort)) return false;
  const auto own = wish_of(sort, sort.own_words);
  // Own words, if there are any, must lead to the same grouping as the whole prompt. If they ask
  // for years while the prompt comes out as types, the answer is no.
  return sort.own_words.empty() || (own && own->needs_facts_alone() && own->grouping == wish->grouping);
}

bool asks_for_nothing(const SortToPlan& sort) {
  const auto wish = wish_of(sort, sort.prompt);
  // A wish that can't be read gives false: something was asked for, though it isn't understood
  // here.
  return wish && wish->grouping == Grouping();
}

PreviewRunState plan_without_model(const SortToPlan& sort) {
  const std::vector<FileToPlace> files = files_to_place(sort);
  const auto place_of = choose_folders(sort, files);
  PreviewRunState plan{.files_done = files.size()};
  for (size_t i = 0; i < files.size(); ++i) {
    Place place = place_of(files[i]);
    // The FileToPlace holds only views into the sort, so the plan gets strings of its own.
    std::string file = relative_ref_key(sort.files[i]), path(files[i].path);
    // A file that stays keeps its name, too, even when the sort may rename.
    if (place.folder.empty()) {
      plan.left_in_place.push_back({std::move(file), std::move(place.reason), std::move(path)});
    } else {
      plan.rows.push_back({.file = std::move(file),
                           .target_folder = std::move(place.folder),
                           .rename = sort.rename ? better_name(files[i]) : std::nullopt,
                           .reason = std::move(place.reason),
                           .fallback_routed = std::nullopt,
                           .source_path = std::move(path)});
    }
  }
  return plan;
}

}  // namespace quorva::without_model
