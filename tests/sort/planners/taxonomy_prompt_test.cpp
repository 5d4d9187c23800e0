/*
 * Checks the text that asks a model to design a folder tree, and the measures of the files that go
 * with it. The prompt cases fill a SortToPlan, build the text and look for passages; some of these
 * run across the seams between sections, which fixes their order as well as their words. File
 * weight, years and existing folders are measured by themselves on small lists.
 */
#include "sort/planners/taxonomy_prompt.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "sort/plan/input_files.h"
#include "tests/sort/input_file.h"

namespace quorva {
namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;

// Documents come first and photos after them in one run of numbers: sort_of(1, 2) gives 0.pdf,
// 1.JPG and 2.JPG.
SortToPlan sort_of(size_t documents, size_t photos = 0) {
  SortToPlan sort{.files = {}, .contexts = {}, .prompt = "By client", .language = "English", .folders = {}};
  for (size_t n = 0; n < documents + photos; ++n)
    sort.files.push_back(input_file(std::to_string(n) + (n < documents ? ".pdf" : ".JPG")));
  return sort;
}

TEST(TaxonomyPromptTest, TheTreeIsAsLargeAsTheFilesNeed) {
  const auto folders = [](const char* name, int count) {
    std::vector<std::string> names;
    for (int n = 0; n < count; ++n) names.push_back(name + std::to_string(n));
    return names;
  };
  // The range jumps between 60 and 61 files and then grows with their number. Three existing
  // folders leave 2-12 as it is; twenty raise the upper end to 22, so that the tree can hold them.
  const struct {
    size_t documents;
    std::vector<std::string> existing;
    const char* range;
  } rows[] = {
      {60, {}, "design 2-12 folders"},
      {61, {}, "design 8-14 folders"},
      {1000, {}, "design 11-17 folders"},
      {10000, {}, "design 101-152 folders"},
      {60, folders("a", 3), "design 2-12 folders"},
      {60, folders("a", 20), "design 2-22 folders"},
  };
  for (const auto& [documents, existing, range] : rows)
    EXPECT_THAT(taxonomy_design_prompt(sort_of(documents), existing), HasSubstr(range)) << documents;
}

TEST(TaxonomyPromptTest, AllThatIsKnownIsTold) {
  SortToPlan sort = sort_of(1);
  sort.language = "Deutsch";
  // The digest counts contexts, even under a key that is no file of this sort.
  sort.contexts["a"].entities = {{"Kestrel", "organization"}};
  EXPECT_THAT(
      taxonomy_design_prompt(sort, std::vector<std::string>{"Clients", "Clients/Acme"}),
      AllOf(HasSubstr("Files: 0.pdf (folder: in)\nUser's request: By client\n\nContent digest"),
            HasSubstr("Kestrel (1 files)\n\nThese folders ALREADY EXIST"),
            HasSubstr("filing:\n  Clients\n  Clients/Acme\n\nExtend"),
            HasSubstr("\n- The 1 existing folders"), HasSubstr("one literal \"YEAR\" segment"),
            HasSubstr("not {year}"),
            HasSubstr("\n- Include exactly one catch-all folder named \"Uncategorized\""),
            HasSubstr("Write folder names in Deutsch.\n\nRespond ONLY with valid JSON: {\"folders\"")));
  sort.prompt = " \n";
  EXPECT_THAT(taxonomy_design_prompt(sort, {}), HasSubstr("User's request: organize these files\n\nContent"));
  // Photos are 10 of 19 files here and 10 of 20 in the next line: the rule about events needs them
  // to be more than half.
  EXPECT_THAT(taxonomy_design_prompt(sort_of(9, 10), {}), HasSubstr("- Photos and videos from one event"));
  EXPECT_THAT(taxonomy_design_prompt(sort_of(10, 10), {}), Not(HasSubstr("Photos and videos")));
}

TEST(TaxonomyPromptTest, RequiredRootsReplaceTheCatchAllAndTheFreedomOfOptions) {
  SortToPlan sort = sort_of(1);
  EXPECT_THAT(
      taxonomy_design_prompt(sort, {}, 3),
      AllOf(HasSubstr("Design 3 DIFFERENT"),
            HasSubstr("Do not return 3 variations of the same tree. Each must"), EndsWith("...]}, ...]}")));
  // A list of top-level folders in the request fixes the roots, so both the demand for quite
  // different trees and the usual catch-all give way to it.
  sort.prompt = "Use these top-level folders:\n- Work\n- Home";
  EXPECT_THAT(
      taxonomy_design_prompt(sort, {}, 2),
      AllOf(HasSubstr("The request fixes the top folders: [\"Work\",\"Home\"]."),
            HasSubstr("choose. Preserve the required roots"), HasSubstr("\n- Do not add a catch-all root."),
            Not(HasSubstr("Do not return 2")), Not(HasSubstr("exactly one catch-all"))));
  sort.prompt += "\n- To review";
  EXPECT_THAT(taxonomy_design_prompt(sort, {}),
              HasSubstr("\n- Use \"To review\" as the only review destination."));
}

TEST(TaxonomyPromptTest, PhotosWeighLittleAndYearsCountOnce) {
  const std::vector<InputFile> files{input_file("IMG.JPG", {{"modifiedAt", "1700000000"}}),
                                     input_file("clip.mov", {{"modifiedAt", "1700000001"}}),
                                     input_file("notes", {{"modifiedAt", "1600000000"}}),
                                     input_file("report.pdf", {{"modifiedAt", "0"}})};
  // Two documents and two media files weigh 3 together, so the media add just 1. Of the years,
  // 2023 occurs twice and counts once, 2020 is the second, and time 0 adds none; an empty list
  // still gives 1.
  const CorpusMeasure corpus = measure_corpus(files);
  EXPECT_EQ(corpus.file_count, 4u);
  EXPECT_EQ(corpus.media_count, 2u);
  EXPECT_EQ(corpus.weighted_count, 3u);
  EXPECT_EQ(file_date_span(files), 2u);
  EXPECT_EQ(file_date_span({}), 1u);
}

TEST(TaxonomyPromptTest, ShallowFoldersAreShownFirst) {
  const std::vector<InputFile> files{input_file("top.txt"), input_file("b/x.txt"), input_file("a/deep/y.txt"),
                                     input_file("A/z.txt"), json::Value(7)};
  // Depth goes before name, and capitals before small letters. The folder a is listed because
  // a/deep lies in it, and the number 7, which is no file record, is passed over.
  EXPECT_THAT(existing_subfolders(files), ElementsAre("A", "a", "b", "a/deep"));
  EXPECT_THAT(existing_subfolders(std::span(files).subspan(1, 1)), ElementsAre());
  const std::vector<std::string> others{"c", "a/deep"};
  EXPECT_THAT(existing_subfolders(files, others), ElementsAre("A", "a", "b", "c", "a/deep"));
}

}  // namespace
}  // namespace quorva
