/*
 * Builds lists of files in memory, with made-up names, paths and dates, and checks which folder
 * trees are proposed for them and in what order. Folder gathers the files through add into one
 * SortToPlan; trees then fills in their relative directories, runs design_trees and turns each
 * tree into a line of text to compare. A test adds its files first, and may change prompt or
 * language between two calls of trees.
 */
#include "sort/planners/without_model/trees.h"

#include <fmt/format.h>
#include <fmt/ranges.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "sort/plan/input_files.h"

namespace quorva::without_model {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// A folder whose owner is offered trees.
struct Folder {
  const char* path = "/home/t/Downloads";
  SortToPlan sort{.files = {}, .contexts = {}, .prompt = "", .language = "English", .folders = {}};

  // So many files, one of each year and then again.
  void add(const char* dir, const char* extension, int count, std::vector<int> years) {
    for (int n = 0; n < count; ++n) {
      const std::string name = fmt::format("{} (1), of {}{}", n, dir, extension);
      // The years are dealt out in turn, so 30 files over {2019, 2020} give 15 of each. The list
      // needs at least one year, as its size is the divisor.
      const std::string date = fmt::format("{}-06-01", years[n % years.size()]);
      sort.files.emplace_back(json::Value::Object{{"name", name},
                                                  {"path", fmt::format("{}{}/{}", path, dir, name)},
                                                  {"modifiedAt", seconds_of_date(date)}});
    }
  }

  // "By type: Documents, Images, Uncategorized"
  std::vector<std::string> trees(size_t most = 3) {
    add_relative_dirs(sort.files);
    std::vector<std::string> lines;
    for (const TaxonomyOption& tree : design_trees(sort, most))
      lines.push_back(fmt::format("{}: {}", tree.label.text, fmt::join(tree.folders, ", ")));
    return lines;
  }
};

TEST(TreesWithoutModelTest, APersonCanChooseAmongThree) {
  Folder folder;
  folder.add("", ".pdf", 30, {2019, 2020});
  folder.add("", ".jpg", 10, {2019, 2020});
  EXPECT_THAT(folder.trees(), ElementsAre("By type: Documents, Images, Uncategorized",
                                          "By type and year: Documents/YEAR, Images/YEAR, Uncategorized",
                                          "By year: YEAR, Uncategorized"));
  // Only the type folders change with the language; labels and Uncategorized stay in English. The
  // limit of 2 cuts off the last tree, By year.
  folder.sort.language = "German";
  EXPECT_THAT(folder.trees(2), ElementsAre("By type: Dokumente, Bilder, Uncategorized",
                                           "By type and year: Dokumente/YEAR, Bilder/YEAR, Uncategorized"));
}

TEST(TreesWithoutModelTest, WhoHasSaidHowToSortIsNotAskedAgain) {
  Folder folder;
  folder.add("", ".pdf", 30, {2019, 2020});
  for (const char* prompt : {"Sort by date", "By topic"}) {
    folder.sort.prompt = prompt;
    EXPECT_THAT(folder.trees(), IsEmpty()) << prompt;
  }
}

TEST(TreesWithoutModelTest, TreesHaveRoomForAllFiles) {
  Folder folder;
  // Each of the four years gets 125 PDFs. The tree by type alone drops out, as it would put all
  // 500 into Documents, while the 5 archives stay together without years.
  folder.add("", ".pdf", 500, {2018, 2019, 2020, 2021});
  folder.add("", ".zip", 5, {2018, 2019});
  EXPECT_THAT(folder.trees(), ElementsAre("By type and year: Documents/YEAR, Archives, Uncategorized",
                                          "By year: YEAR, Uncategorized"));
}

TEST(TreesWithoutModelTest, FoldersOfThePersonKeepTheirNames) {
  Folder folder{.path = "/home/t/Documents"};
  folder.add("", ".pdf", 5, {2020});
  folder.add("/Pictures", ".jpg", 5, {2020});
  // Papers takes the place of Documents inside a folder of that very name, and the Pictures folder
  // already there is used instead of Images.
  EXPECT_EQ(folder.trees()[0], "By type: Papers, Pictures, Uncategorized");
}

}  // namespace
}  // namespace quorva::without_model
