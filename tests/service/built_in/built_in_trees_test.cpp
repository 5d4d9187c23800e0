/*
 * Checks the folder trees that are offered before a sort when no language model is used. A Folder
 * makes up files, writes the design prompt, has read_tree_question read it and design_trees answer
 * it. The answer then goes through the program's own parser, so the tests see the trees a person
 * could choose from. YEAR stands in them for the year of a file.
 */
#include "service/built_in/built_in_trees.h"

#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "sort/plan/input_files.h"
#include "sort/plan/taxonomy.h"
#include "sort/planners/taxonomy_design.h"

namespace quorva::service {
namespace {

using testing::ElementsAre;

// A folder whose owner is offered trees, asked about as the program asks any model.
struct Folder {
  const char* path = "/home/t/Downloads";
  SortToPlan sort{.files = {}, .contexts = {}, .prompt = "By topic", .language = "English", .folders = {}};

  // So many files, one of each year and then again.
  void add(const char* dir, const char* extension, int count, std::vector<int> years) {
    for (int n = 0; n < count; ++n) {
      // Gives names such as "3 (1), of .pdf", so reading the prompt has to cope with blanks,
      // brackets and commas.
      const std::string name = fmt::format("{} (1), of {}{}", n, dir, extension);
      // Takes the years in turn, so 30 files over two years are 15 of each. The list must not be
      // empty.
      const std::string date = fmt::format("{}-06-01", years[n % years.size()]);
      sort.files.emplace_back(json::Value::Object{{"name", name},
                                                  {"path", fmt::format("{}{}/{}", path, dir, name)},
                                                  {"modifiedAt", seconds_of_date(date)}});
    }
  }

  // "By type: Documents, Images, Uncategorized", of those that the program lets the person choose from.
  std::vector<std::string> trees(uint32_t count = 3) const {
    // Used twice: its folders go into the prompt, and its number of files and years decide how the
    // answer is parsed.
    const TaxonomyDesign design(sort, count);
    LLMRequest request{.user_prompt = taxonomy_design_prompt(sort, design.existing_folders, count)};
    // Variants are set only when several trees are wanted. For one, the answer is a single list of
    // folders and has another parser.
    if (count > 1) request.task_metadata.emplace().variants = count;
    const std::string answer = design_trees(read_tree_question(request));
    std::vector<std::string> lines;
    if (count == 1) {
      return parse_taxonomy_folders(answer, design.files_to_hold, design.years);
    }
    for (const TaxonomyOption& tree : parse_taxonomy_options(answer, design.files_to_hold, design.years))
      lines.push_back(fmt::format("{}: {}", tree.label, fmt::join(tree.folders, ", ")));
    return lines;
  }
};

TEST(BuiltInTreesTest, APersonCanChooseAmongThree) {
  Folder folder;
  folder.add("", ".pdf", 30, {2019, 2020});
  folder.add("", ".jpg", 10, {2019, 2020});
  EXPECT_THAT(folder.trees(), ElementsAre("By type: Documents, Images, Uncategorized",
                                          "By type and year: Documents/YEAR, Images/YEAR, Uncategorized",
                                          "By year: YEAR, Uncategorized"));
  folder.sort.language = "German";
  // With two wanted, the tree by year is dropped. Kinds and labels are translated, YEAR and
  // "Uncategorized" are not.
  EXPECT_THAT(folder.trees(2), ElementsAre("Nach Art: Dokumente, Bilder, Uncategorized",
                                           "Nach Art und Jahr: Dokumente/YEAR, Bilder/YEAR, Uncategorized"));
}

TEST(BuiltInTreesTest, WhoChoseAPresetIsNotAskedAgain) {
  Folder folder;
  folder.add("", ".pdf", 30, {2019, 2020});
  folder.sort.prompt = "Sort by date";
  // Asked without trees(), to see the answer itself: after parsing, an empty list could also mean
  // that trees were thrown out.
  LLMRequest request{.user_prompt = taxonomy_design_prompt(folder.sort, {}, 3)};
  request.task_metadata.emplace().variants = 3;
  EXPECT_THAT(design_trees(read_tree_question(request)), testing::HasSubstr(R"("options":[])"));
}

TEST(BuiltInTreesTest, TreesHaveRoomForAllFiles) {
  Folder folder;
  // 125 PDFs a year. By type alone one folder would get all 500, so that tree is missing. Five
  // archives need no years.
  folder.add("", ".pdf", 500, {2018, 2019, 2020, 2021});
  folder.add("", ".zip", 5, {2018, 2019});
  EXPECT_THAT(folder.trees(), ElementsAre("By type and year: Documents/YEAR, Archives, Uncategorized",
                                          "By year: YEAR, Uncategorized"));
  // A single tree is the same as the first of several.
  EXPECT_THAT(folder.trees(1), ElementsAre("Documents/YEAR", "Archives", "Uncategorized"));
}

TEST(BuiltInTreesTest, FoldersOfThePersonKeepTheirNames) {
  // "Documents" would be called like the sorted folder itself, so PDFs go to "Papers". The
  // person's "Pictures" is used in place of "Images".
  Folder folder{.path = "/home/t/Documents"};
  folder.add("", ".pdf", 5, {2020});
  folder.add("/Pictures", ".jpg", 5, {2020});
  EXPECT_EQ(folder.trees()[0], "By type: Papers, Pictures, Uncategorized");
}

}  // namespace
}  // namespace quorva::service
