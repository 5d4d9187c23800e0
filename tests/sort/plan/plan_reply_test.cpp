#include "sort/plan/plan_reply.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace quorva {
namespace {

using testing::StartsWith;

TEST(PlanReplyTest, RowsAreReadHoweverTheirKeysAreSpelled) {
  const struct {
    const char* element;
    SortingPlan row;
  } rows[] = {
      {R"({"file":"a","targetFolder":"A","rename":"b","reason":"why","sourcePath":"/in/a"})",
       {"a", "A", "b", "why", {}, "/in/a"}},
      {R"({"file":"a","target_folder":"A","newName":"b","source_path":"/in/a"})",
       {"a", "A", "b", {}, {}, "/in/a"}},
      {R"({"file":"a","targetFolder":7,"target_folder":"A","renamed_file":null,"newName":"b"})",
       {"a", "", {}, {}, {}, {}}},
      {R"({"file":["a"],"rename":"","reason":1})", {"", "", "", {}, {}, {}}},
      {R"("a")", {}},
  };
  for (const auto& [element, row] : rows) EXPECT_EQ(read_plan_row(json::parse(element)), row) << element;
}

TEST(PlanReplyTest, ListsMayBeMissingOrOfAnotherKind) {
  const PlanReply reply(R"(Here it is: {"sorting_plan":[1,2],"leftInPlace":{}} Bye)");
  EXPECT_EQ(reply.rows().size(), 2u);
  EXPECT_EQ(reply.left_in_place().size(), 0u);
  EXPECT_TRUE(PlanReply(R"({"sortingPlan":[]})").has_rows());
  for (const char* text : {"7", "{}", R"({"sortingPlan":null,"sorting_plan":[1]})"}) {
    EXPECT_FALSE(PlanReply(text).has_rows()) << text;
    EXPECT_TRUE(PlanReply(text).rows().empty()) << text;
  }
}

TEST(PlanReplyTest, AnUnusableReplyTellsWhyAndQuotesNothing) {
  const struct {
    const char* reply;
    const char* why;
  } rows[] = {{"", "empty response"},
              {" \n", "empty response"},
              {"I can't", "parse: "},
              {R"({"sortingPlan":[{"file":"secret.txt")", "parse: "}};
  for (const auto& [reply, why] : rows) {
    try {
      PlanReply read(reply);
      ADD_FAILURE() << reply;
    } catch (const UnusableReply& error) {
      EXPECT_THAT(error.what(), StartsWith(why));
      EXPECT_THAT(error.what(), testing::Not(testing::HasSubstr("secret")));
    }
  }
}

}  // namespace
}  // namespace quorva
