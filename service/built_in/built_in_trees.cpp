/*
 * Draws up to three folder trees from the kinds and dates of the files: by kind, by kind and year,
 * and by year. draw_trees makes all three, and design_trees then either returns one as "folders"
 * or offers several as "options". Options first pass through keep_good_ones, which puts them to
 * the same parser that reads a taxonomy and drops those it rejects.
 */
#include "service/built_in/built_in_trees.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "service/built_in/built_in_plan.h"
#include "service/built_in/file_kinds.h"
#include "service/built_in/kind_folders.h"
#include "sort/plan/folder_templates.h"
#include "sort/plan/taxonomy.h"
#include "sort/planners/taxonomy_design.h"

namespace quorva::service {
namespace {

using json::Value;

constexpr const char* kYear = "YEAR";  // Filled in for each file when it gets its place.

// Each file tells the name of the folder in which it lies. The sorted one is not among those below it.
std::string_view sorted_folder_of(std::span<const FileToPlace> files,
                                  std::span<const std::string_view> below) {
  // With "Photos/Trips" among the known folders, a file in "Trips" is passed over, and the first
  // one in, say, "Downloads" gives the answer. If all are passed over, the name is empty.
  const auto loose = std::ranges::find_if(files, [&](const FileToPlace& file) {
    return std::ranges::none_of(
        below, [&](std::string_view folder) { return folder_segments(folder).back() == file.sorted_folder; });
  });
  return loose == files.end() ? "" : loose->sorted_folder;
}

struct Trees {
  // by_year starts with the year folder as its only entry; the other two are filled kind by kind.
  Value::Array by_type, by_type_and_year, by_year{kYear};
  bool are_years_needed = false;
};

Trees draw_trees(const TreeQuestion& question, std::span<const FileToPlace> files, const PlanWords& words) {
  const std::vector<std::string_view> known(question.existing_folders.begin(),
                                            question.existing_folders.end());
  const std::string_view sorted_folder = sorted_folder_of(files, known);
  Trees trees;
  Value::Array years_everywhere;
  for (size_t i = 0; i < kFileKinds; ++i) {
    const FileKind kind = FileKind(i);
    // Kinds without files get no folder, and files of kOther are left to the catch-all folder.
    if (kind == FileKind::kOther || !std::ranges::count(files, kind, &FileToPlace::kind)) continue;
    const std::string name(name_of_kind(kind, words, sorted_folder, known));
    const std::string with_year = name + "/" + kYear;
    // The given files count as the whole sort here, so nothing is projected: a kind needs years
    // when it has more than 40 files from more than one year. 60 images from 2018 and 2019 do, 12
    // documents don't.
    const bool needs_year = needs_years(kind, files, files.size());
    trees.by_type.push_back(name);
    trees.by_type_and_year.push_back(needs_year ? with_year : name);
    years_everywhere.push_back(with_year);
    trees.are_years_needed |= needs_year;
  }
  // Otherwise this tree would equal by_type, and the person would see the same choice twice.
  if (!trees.are_years_needed) trees.by_type_and_year = std::move(years_everywhere);
  for (Value::Array* tree : {&trees.by_type, &trees.by_type_and_year, &trees.by_year})
    tree->emplace_back(kCatchAllFolder);
  return trees;
}

// Those that the program will not refuse, because they have room for the files.
Value::Array keep_good_ones(const Value::Array& options, const TreeQuestion& question,
                            std::span<const FileToPlace> files) {
  SortToPlan sort;
  for (const FileToPlace& file : files) {
    sort.files.emplace_back(Value::Object{{"name", file.name}, {"modifiedAt", seconds_of_date(file.date)}});
  }
  const TaxonomyDesign design(sort);
  Value::Array good;
  for (const Value& option : options) {
    // The parser reports a bad tree by throwing, so a rejection just skips that option. The result
    // keeps the order and may be empty.
    try {
      parse_taxonomy_folders(json::to_json_string(option), design.files_to_hold, design.years);
      if (good.size() < question.trees) good.push_back(option);
    } catch (const TaxonomyRejection&) {
    }
  }
  return good;
}

}  // namespace

std::string design_trees(const TreeQuestion& question) {
  const std::vector<FileToPlace> files(question.files.begin(), question.files.end());
  const PlanWords& words = plan_words(question.language);
  Trees trees = draw_trees(question, files, words);
  // A single tree has years as soon as one kind needs them.
  if (question.trees <= 1) {
    return built_in_answer({{"folders", trees.are_years_needed ? trees.by_type_and_year : trees.by_type}});
  }
  // The person has said how; the planner does just that.
  if (question.preset != Preset::kNone) return built_in_answer({{"options", Value::Array()}});
  // Moves the folders out, so each tree can be used for one option only.
  const auto option = [](std::string_view label, Value::Array& folders) {
    return Value(Value::Object{{"label", label}, {"folders", std::move(folders)}});
  };
  return built_in_answer({{"options", keep_good_ones({option(words.by_type, trees.by_type),
                                                      option(words.by_type_and_year, trees.by_type_and_year),
                                                      option(words.by_year, trees.by_year)},
                                                     question, files)}});
}

}  // namespace quorva::service
