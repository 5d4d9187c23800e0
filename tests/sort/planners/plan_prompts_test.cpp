#include "sort/planners/plan_prompts.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tests/sort/input_file.h"

namespace quorva {
namespace {

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

TEST(PlanPromptsTest, OnlyOtherLanguagesThanEnglishNeedARule) {
  const std::string plain = sort_system_prompt("English");
  EXPECT_THAT(plain, EndsWith("Respond with valid JSON only."));
  for (const char* language : {"", " english ", "ENGLISH"}) EXPECT_EQ(sort_system_prompt(language), plain);
  EXPECT_THAT(sort_system_prompt(" Deutsch "),
              AllOf(StartsWith(plain + " IMPORTANT: "), HasSubstr("MUST be written in Deutsch. Translate"),
                    HasSubstr("Work, Personal) into Deutsch; do not")));
}

// A sort of three files; the batch is the first two.
class BatchPromptTest : public testing::Test {
 protected:
  std::string prompt() {
    batch.files = std::span(sort.files).first(2);
    return sort_batch_prompt(sort, batch);
  }

  SortToPlan sort{.files = {input_file("a.txt"), input_file("b.txt"), input_file("Old/c.txt")},
                  .contexts = {},
                  .prompt = "By client",
                  .language = "English",
                  .folders = {}};
  PromptBatch batch{.files = {}, .number = 2, .total = 5};
};

TEST_F(BatchPromptTest, TheModelMakesFoldersWhenNoneAreGiven) {
  EXPECT_THAT(prompt(), AllOf(HasSubstr("Files:\n{\"fileId\":\"a.txt\",\"name\":\"a.txt\",\"path\":\"/in/"
                                        "a.txt\"}\n{\"fileId\":\"b.txt\""),
                              HasSubstr("}\nSorting Prompt: By client\n\nEVIDENCE: "),
                              HasSubstr("\n\n\nCONTEXT: Batch 2 of 5. Sorting 2 "
                                        "files out of 3 total.\n\n\nORGANIZING AXIS"),
                              HasSubstr("instruction, sortingPlan must cover every file"),
                              Not(HasSubstr("Allowed folders")), EndsWith(R"("reason":"why it stays"}]})")));
  EXPECT_THAT(prompt(),
              AllOf(Not(HasSubstr("ALREADY FILED")), Not(HasSubstr("EXISTING")), Not(HasSubstr("new_name"))));
}

TEST_F(BatchPromptTest, WhatHelpsIsTold) {
  sort.files[1] = input_file("Old/b.txt");
  sort.rename = true;
  sort.contexts["/elsewhere"] = {};
  const std::set<std::string, std::less<>> existing{"b", "A", "a"};
  batch.existing_folders = &existing;
  EXPECT_THAT(prompt(),
              AllOf(HasSubstr("whole sort:\n  A\n  a\n  b\n\nRules"),
                    HasSubstr("Also suggest a more appropriate"), HasSubstr("Indexed files include"),
                    HasSubstr("or in \"leftInPlace\" only when it is already filed"),
                    HasSubstr("\n\nALREADY FILED: "), HasSubstr(R"("rename":"new_name")")));
}

TEST_F(BatchPromptTest, GivenFoldersComeWithTheirRules) {
  FolderConstraint folders{.folders = {"Bills/YEAR", "Taxes/{yyyy}", "Other"}, .fallback = "Other"};
  folders.notes = {{"Other", " all else "}, {"Bills/YEAR", " "}, {"Gone", "no"}};
  batch.folders = &folders;
  EXPECT_THAT(prompt(), AllOf(HasSubstr(R"(Allowed folders: ["Bills/YEAR","Taxes/{yyyy}","Other"])"),
                              HasSubstr("place it in: \"Other\"\n\nThe user described"),
                              HasSubstr("filenames:\n- \"Other\": all else\n\nOne of the path segments above "
                                        "is the literal word \"YEAR\""),
                              HasSubstr("You MAY use subfolders"), Not(HasSubstr("curly braces")),
                              Not(HasSubstr("ORGANIZING AXIS"))));
  folders = {.folders = {"Clients/{Client}"},
             .fallback = std::string(kNoMatchingFolder),
             .notes = {},
             .strict = true};
  EXPECT_THAT(prompt(), AllOf(HasSubstr(R"(["Clients/{Client}","No matching folder"])"),
                              HasSubstr("Path segments in curly braces"), HasSubstr("Do not nest"),
                              Not(HasSubstr("The user described")), Not(HasSubstr("literal word"))));
}

TEST(PlanPromptsTest, AFollowUpShowsThePlanAndTheFiles) {
  const ExistingPlan plan{{"A"}, {{"a.txt", "A", {}, {}, {}, {}}}};
  const std::vector<InputFile> files{input_file("a.txt"), input_file("b.txt")};
  EXPECT_THAT(
      plan_iteration_prompt(plan, files, "Use {B}", {}),
      AllOf(StartsWith("Here is an existing sorting plan:\n{\n  \"newFolders\": [\n    \"A\"\n  ],\n  "
                       "\"sortingPlan\""),
            HasSubstr("}\n\nFiles: [{\"fileId\":\"a.txt\",\"name\":\"a.txt\",\"path\":\"/in/a.txt\"}, "
                      "{\"fileId\":\"b.txt\""),
            HasSubstr("}]\n\nThe user wants to modify this plan with the following instruction:\nUse "
                      "{B}\n\nPlease produce"),
            EndsWith(R"({"newFolders":[...],"sortingPlan":[...]})")));
}

}  // namespace
}  // namespace quorva
