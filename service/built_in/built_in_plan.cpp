/*
 * Sorts files without a model. Each entry becomes a FileToPlace, one of three ways finds its
 * Place, and the result is written down as a SortingResult. An empty folder in a Place means that
 * the file stays, so each file ends up either in left_in_place or in sorting_plan. The files hold
 * views into the question, while the plan gets strings of its own.
 */
#include "service/built_in/built_in_plan.h"

#include <fmt/format.h>

#include <algorithm>
#include <optional>
#include <set>
#include <string_view>
#include <utility>

#include "base/patterns.h"
#include "base/text.h"
#include "files/paths/file_names.h"
#include "service/built_in/file_kinds.h"
#include "service/built_in/given_folders.h"
#include "service/built_in/kind_folders.h"
#include "sort/plan/plan_reply.h"

namespace quorva::service {
namespace {

// "IMG_1234", "DSC01234 (1)", "Scan 7": names that say nothing.
constinit const FixedPattern kCameraName(
    R"((?i)^(?:_?dsc[fn]?|_?mg|img|image|cimg|dji|gopr|hpim|mov|mvi|p|photo|pict?|pxl|sam|scan|scn|vid)(?:[ _-]?\d+)+(?: ?\(\d+\))?$)");

// Puts the day in front: "IMG_1234.jpg" taken on 2019-06-21 becomes "2019-06-21 IMG_1234.jpg".
// Only the camera's date counts, not file.date, which may stem from a copy. No value means that
// the name stays.
std::optional<std::string> better_name(const FileToPlace& file) {
  if (file.taken.empty() || !kCameraName->matches(name_stem(file.name))) return std::nullopt;
  std::string day(file.taken);
  std::erase(day, '-');
  if (file.name.find(day) != std::string_view::npos) return std::nullopt;  // "IMG_20190621_0815.jpg"
  return fmt::format("{} {}", file.taken, file.name);
}

// "2019/2019-06"
Place place_by_date(const FileToPlace& file, const PlanWords& words) {
  const std::string folder =
      file.date.empty() ? std::string(words.undated) : fmt::format("{}/{}", file.year(), file.month());
  // The whole path must match: a file in "2019/2019-06" stays, one directly in "2019" still moves.
  if (file.dir == folder) return {"", kAlreadyFiled};
  return {folder, type_reason(words, file.name, file.year())};
}

}  // namespace

SortingResult plan_by_kind_and_date(const PlaceQuestion& question) {
  const std::vector<FileToPlace> files(question.files.begin(), question.files.end());
  const GivenFolders given(question);
  const KindFolders kinds(question, files);
  // Folders that the person gave outrank the preset, and sorting by kind is what remains.
  const auto place_of = [&](const FileToPlace& file) {
    if (!question.given_folders.empty()) return given.place_of(file);
    if (question.preset == Preset::kByDate) return place_by_date(file, plan_words(question.language));
    return kinds.place_of(file);
  };

  SortingResult plan;
  // A set, so that a folder with many files is listed once, in sorted order.
  std::set<std::string> folders;
  for (const FileToPlace& file : files) {
    const std::string id(file.id), path(file.path);
    Place place = place_of(file);
    if (place.folder.empty()) {
      plan.left_in_place.push_back({id, std::move(place.reason), path});
      continue;
    }
    folders.insert(place.folder);
    plan.sorting_plan.push_back({.file = id,
                                 .target_folder = std::move(place.folder),
                                 .rename = question.wants_names ? better_name(file) : std::nullopt,
                                 .reason = std::move(place.reason),
                                 .fallback_routed = std::nullopt,
                                 .source_path = path});
  }
  plan.new_folders.assign(folders.begin(), folders.end());
  return plan;
}

// Replaces the opening brace of the object, so {"folders":[]} gets "provider" as its first key.
// The comma is already written, so the answer needs at least one key.
std::string built_in_answer(const json::Value::Object& answer) {
  return fmt::format(R"({{"provider":"{}",)", kBuiltInProvider) + json::to_json_string(answer).substr(1);
}

}  // namespace quorva::service
