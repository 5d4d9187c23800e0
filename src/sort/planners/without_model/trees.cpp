/*
 * Draws trees of folders to choose from when the wish asks for no grouping: by type, by type and
 * year, and by year. draw_trees makes the lists from the kinds of files that occur, and
 * design_trees keeps those into which the files fit. Folder names and the need for years come from
 * the same functions that KindFolders uses, so both follow the same rules.
 */
#include "sort/planners/without_model/trees.h"

#include <algorithm>
#include <string>
#include <utility>

#include "sort/plan/reasons.h"
#include "sort/planners/taxonomy_design.h"
#include "sort/planners/without_model/kind_folders.h"
#include "sort/prepare/plain_wish.h"

namespace quorva::without_model {
namespace {

using Folders = std::vector<std::string>;

constexpr const char* kYear = "YEAR";  // Filled in for each file when it gets its place.

struct Trees {
  Folders by_type, by_type_and_year, by_year{kYear};
};

Trees draw_trees(std::span<const FileToPlace> files, const SortedFolder& sorted, const FolderWords& words) {
  Trees trees;
  Folders years_everywhere;
  bool are_years_needed = false;
  for (size_t i = 0; i < kFileKinds; ++i) {
    const FileKind kind = FileKind(i);
    // Kinds without files get no folder, and neither does kOther: its files are left to the
    // catch-all folder.
    if (kind == FileKind::kOther || !std::ranges::count(files, kind, &FileToPlace::kind)) continue;
    const std::string name(name_of_kind(kind, words, sorted));
    const std::string with_year = name + "/" + kYear;
    const bool needs_year = needs_years(kind, files);
    trees.by_type.push_back(name);
    trees.by_type_and_year.push_back(needs_year ? with_year : name);
    years_everywhere.push_back(with_year);
    are_years_needed |= needs_year;
  }
  // If no kind needs years, this tree would be the same as the one by type. So every kind gets
  // them instead: "Documents/YEAR" and "Images/YEAR" rather than "Documents" and "Images".
  if (!are_years_needed) trees.by_type_and_year = std::move(years_everywhere);
  // This comes after the move above, so that a list that was swapped in gets its catch-all folder
  // as well.
  for (Folders* tree : {&trees.by_type, &trees.by_type_and_year, &trees.by_year})
    tree->emplace_back(kCatchAllFolder);
  return trees;
}

}  // namespace

std::vector<TaxonomyOption> design_trees(const SortToPlan& sort, size_t most) {
  const std::vector<FileToPlace> files(sort.files.begin(), sort.files.end());
  const SortedFolder sorted(sort, files);
  const auto wish = read_wish(sort.prompt, sorted.name, sorted.kind, sorted.settled);
  // Once the wish names a grouping, or can't be read, there is nothing to offer.
  if (!wish || wish->grouping != Grouping()) return {};

  const FolderWords& words = folder_words(sort.language);
  Trees trees = draw_trees(files, sorted, words);
  const TaxonomyDesign design(sort);
  std::vector<TaxonomyOption> options;
  for (auto& [label, folders] : {std::pair{kByType, std::move(trees.by_type)},
                                 std::pair{kByTypeAndYear, std::move(trees.by_type_and_year)},
                                 std::pair{kByYear, std::move(trees.by_year)}}) {
    // Checked before a tree is added, so most = 0 gives none and most = 1 gives the first that
    // fits, beginning with the one by type.
    if (options.size() == most) break;
    try {
      options.push_back(fitting_tree(label, folders, design.files_to_hold, design.years));
      // The id is the place among the options that were kept: if the first tree is rejected, the
      // second gets 0.
      options.back().id = options.size() - 1;
    } catch (const TaxonomyRejection&) {  // It has no room for the files; the next one may.
    }
  }
  return options;
}

}  // namespace quorva::without_model
