#include "sort/plan/plan_reply.h"

#include <fmt/format.h>
#include <fmt/ranges.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/text.h"
#include "sort/plan/folder_paths.h"
#include "tests/cases/bent_replies.h"
#include "tests/sort/input_file.h"

namespace quorva {
namespace {

using Files = std::vector<InputFile>;

std::map<std::string, std::string> folders_in(const std::string& reply, const Files& files) {
  FileRefIndex index(files);
  std::map<std::string, std::string> folders;
  for (const SortingPlan& row : read_plan_reply(reply, index).rows)
    folders[*row.source_path] = row.target_folder;
  return folders;
}

TEST(PlanReplyTest, HoweverAReplyIsBentItsRowsAreFound) {
  const Files files{input_file("rent.pdf"), input_file("Café.jpg"), input_file("2. notes.txt"),
                    input_file("README")};
  const std::map<std::string, std::string> meant{{"/in/rent.pdf", "Home/Rent"},
                                                 {"/in/Café.jpg", "Photos"},
                                                 {"/in/2. notes.txt", "Notes"},
                                                 {"/in/README", "Notes"}};
  for (const BentReply& reply : bent_replies({{"rent.pdf", "Home/Rent"},
                                              {"Café.jpg", "Photos"},
                                              {"2. notes.txt", "Notes"},
                                              {"README", "Notes"}})) {
    const auto found = folders_in(reply.text, files);
    EXPECT_EQ(found.size(), meant.size()) << reply.kind;
    if (!reply.bends_folders) EXPECT_EQ(found, meant) << reply.kind;
  }
}

// SEED=7 RUNS=1 repeats one.
TEST(PlanReplyTest, MixturesOfWaysAreReadAsTheyWereMeant) {
  const std::vector<MeantRow> plans[] = {{{"Rent 2024.pdf", "Home/Rent"},
                                          {"IMG_4471.jpg", "Photos/2019"},
                                          {"2. notes.txt", "Notes"},
                                          {"README", "Notes"},
                                          {"Ann\u2019s plan.docx", "Work"},
                                          {"setup.exe", ""},
                                          {"Old/plan.txt", "Work/Plans"}},
                                         {{"Invoice_1.pdf", "Finance"},
                                          {"Invoice_2.pdf", "Finance"},
                                          {"Invoices.xlsx", "Finance"},
                                          {"cat.png", "Pictures"},
                                          {"合同.docx", "工作"},
                                          {"report.pdf", ""},
                                          {"report final.pdf", "Work"}}};
  const auto number = [](const char* name, int otherwise) {
    return getenv(name) ? atoi(getenv(name)) : otherwise;
  };
  for (const std::vector<MeantRow>& plan : plans) {
    Files files;
    for (const MeantRow& row : plan) files.push_back(input_file(row.file));
    for (const MixedReply& reply : mixed_replies(number("SEED", 1), number("RUNS", 200), plan)) {
      SCOPED_TRACE(fmt::format("SEED={}: {}\n{}", reply.seed, fmt::join(reply.ways, ", "), reply.text));
      const auto found = folders_in(reply.text, files);
      for (const auto& [file, folder] : plan) {
        const auto row = found.find("/in/" + file);
        EXPECT_EQ(row == found.end() ? "" : trim(without_outer_slashes(trim(row->second))), folder) << file;
      }
    }
  }
}

TEST(PlanReplyTest, WhatStandsBesideTheFolderIsNone) {
  const Files files{input_file("notes.txt"), input_file("Old/rent.pdf"), input_file("cake.txt")};
  const std::map<std::string, std::string> meant{
      {"/in/notes.txt", "Notes"}, {"/in/Old/rent.pdf", "Home"}, {"/in/cake.txt", "Food"}};
  const char* replies[] = {
      R"({"notes.txt":"Notes","Old/rent.pdf":"Home","cake.txt":"Food"})",
      R"([["notes.txt","Notes","it fits"],["Old/rent.pdf","Home","it fits"],["cake.txt","Food","it fits"]])",
      R"({"moves":[{"from":"notes.txt","to":"Notes/notes.txt"},{"from":"Old/rent.pdf","to":"Home/rent.pdf"},)"
      R"({"from":"cake.txt","to":"Food/cake.txt"}]})",
      R"([{"file":"notes.txt","current_folder":"Work","folder":"Notes","alternative":"Old"},)"
      R"({"file":"Old/rent.pdf","current_folder":"Old","folder":"Home","alternative":"Work"},)"
      R"({"file":"cake.txt","current_folder":"Work","folder":"Food","alternative":"Old"}])",
      R"({"draft":{"notes.txt":"A","Old/rent.pdf":"A","cake.txt":"B"},)"
      R"("final":{"notes.txt":"Notes","Old/rent.pdf":"Home","cake.txt":"Food"}})",
      R"({"groups":[{"title":"Notes","description":"All notes","files":"notes.txt"},)"
      R"({"title":"Home","description":"The flat","files":["Old/rent.pdf"]},{"title":"Food","files":["cake.txt"]}]})",
  };
  for (const char* reply : replies) {
    FileRefIndex index(files);
    std::map<std::string, std::string> found;
    for (const SortingPlan& row : read_plan_reply(reply, index, {{"Old", "Work"}, ""}).rows)
      found[*row.source_path] = row.target_folder;
    EXPECT_EQ(found, meant) << reply;
  }
  for (const char* stays : {"bleibt", "no change needed", "(root)", "n/a", "None"}) {
    const auto found = folders_in(
        R"({"notes.txt":"Notes","Old/rent.pdf":"Home","cake.txt":")" + std::string(stays) + "\"}", files);
    EXPECT_EQ(found.at("/in/cake.txt"), "") << stays;
  }
}

TEST(PlanReplyTest, WhatCannotBeKnownIsNeverGuessed) {
  const Files files{input_file("one/plan.txt"), input_file("two/plan.txt"), input_file("a.pdf"),
                    input_file("a.doc"),        input_file("Invoices.pdf"), input_file("message.txt")};
  const char* replies[] = {
      R"({"sortingPlan":[{"file":"plan","targetFolder":"A"}]})",
      R"({"sortingPlan":[{"file":"a","targetFolder":"A"}]})",
      R"({"sortingPlan":[{"file":"../a.pdf","targetFolder":"A"}]})",
      R"({"sortingPlan":[{"file":"b.pdf","targetFolder":"A"}]})",
      R"({"sortingPlan":[{"file":"a.pdf"}]})",
      R"({"newFolders":["Invoices"],"sortingPlan":[],"message":"Done"})",
      R"({"sortingPlan":[1,null,"a.pdf"]})",
  };
  for (const char* reply : replies) EXPECT_TRUE(folders_in(reply, files).empty()) << reply;
}

TEST(PlanReplyTest, FilesThatARowMayMeanAreTold) {
  const Files files{input_file("a.pdf"), input_file("a.doc"), input_file("b.pdf")};
  FileRefIndex index(files);
  const PlanReply plan = read_plan_reply(
      R"([{"file":"a","folder":"A"},{"file":"b","folder":"A"},{"file":"b.pdf","folder":"B"}])", index);
  EXPECT_THAT(plan.unclear, testing::ElementsAre("/in/a.doc", "/in/a.pdf"));
}

TEST(PlanReplyTest, ARowTellsAllThatItSays) {
  const Files files{input_file("one/plan.txt"), input_file("two/plan.txt"), input_file("c.txt"),
                    input_file("d.txt")};
  FileRefIndex index(files);
  const PlanReply plan = read_plan_reply(
      R"({"sorting_plan":[{"file":"plan.txt","target_folder":"A","newName":"b","reason":"why","sourcePath":"/in/two/plan.txt"},)"
      R"({"file":"plan.txt","targetFolder":"B","rename":null,"reason":1},{"file":"plan.txt","targetFolder":"C"},)"
      R"({"file":"x","targetFolder":"D"}],"left_in_place":["c.txt",{"fileId":"d.txt","reason":"filed"},{"file":"y"}]})",
      index);
  EXPECT_THAT(plan.rows, testing::ElementsAre(
                             SortingPlan{"two/plan.txt", "A", "b", Sentence("why"), {}, "/in/two/plan.txt"},
                             SortingPlan{"one/plan.txt", "B", {}, {}, {}, "/in/one/plan.txt"}));
  EXPECT_THAT(plan.left_in_place,
              testing::ElementsAre(LeftInPlaceItem{"c.txt", {}, "/in/c.txt"},
                                   LeftInPlaceItem{"d.txt", Sentence("filed"), "/in/d.txt"}));
  EXPECT_EQ(plan.repeated, 1u);
  EXPECT_EQ(plan.unknown, 1u);
}

TEST(PlanReplyTest, AnUnusableReplyTellsWhyAndQuotesNothing) {
  for (const auto& [reply, why] :
       {std::pair("", "empty response"), {" \n", "empty response"}, {"secret.txt? I can't", "parse: "}}) {
    try {
      FileRefIndex files((Files()));
      read_plan_reply(reply, files);
      ADD_FAILURE() << reply;
    } catch (const UnusableReply& error) {
      EXPECT_THAT(error.what(), testing::StartsWith(why));
      EXPECT_THAT(error.what(), testing::Not(testing::HasSubstr("secret")));
    }
  }
}

}  // namespace
}  // namespace quorva
