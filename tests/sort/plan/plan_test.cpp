/*
 * Checks the JSON form of SortingPlan and SortingResult by reading a text and writing it again.
 * Several spellings of a key are accepted on reading, but one fixed spelling and order comes out.
 * Contradictory or incomplete rows must throw json::ReadError.
 */
#include "sort/plan/plan.h"

#include <gtest/gtest.h>

namespace quorva {
namespace {

std::string read_and_write_row(std::string_view row) {
  return json::to_json_string(json::from_json<SortingPlan>(row));
}

TEST(PlanTest, ARowIsReadByAllItsNamesAndWrittenByOne) {
  EXPECT_EQ(read_and_write_row(R"({"newName":"b.txt","file":"a.txt","target_folder":"Letters"})"),
            R"({"file":"a.txt","targetFolder":"Letters","rename":"b.txt","reason":null})");
  // An explicit false for fallback_routed is written back, whereas an absent one is left out. The
  // source path does not appear in the output.
  EXPECT_EQ(
      read_and_write_row(R"({"file":"a","targetFolder":"b","fallback_routed":false,"source_path":"/a"})"),
      R"({"file":"a","targetFolder":"b","rename":null,"reason":null,"fallback_routed":false})");
  // An array is read by position: file first, then folder.
  EXPECT_EQ(read_and_write_row(R"(["a","b"])"),
            R"({"file":"a","targetFolder":"b","rename":null,"reason":null})");
}

TEST(PlanTest, ARowThatSaysTwoThingsAtOnceIsRefused) {
  // Two spellings of one key are refused even when their values agree, as with "b" and "b" here.
  for (const char* row :
       {R"({"file":"a","targetFolder":"b","rename":"c","renamed_file":"d"})",
        R"({"file":"a","targetFolder":"b","target_folder":"b"})", R"({"file":"a","targetFolder":null})",
        R"({"file":"a"})", R"(["a"])", R"({"file":"a","targetFolder":"b","fallback_routed":"true"})"}) {
    EXPECT_THROW(json::from_json<SortingPlan>(std::string_view(row)), json::ReadError) << row;
  }
}

TEST(PlanTest, AWholePlanLeavesOutOnlyAnEmptyListOfFilesThatStay) {
  const auto read_and_write = [](std::string_view plan) {
    return json::to_json_string(json::from_json<SortingResult>(plan));
  };
  EXPECT_EQ(read_and_write("{}"), R"({"newFolders":[],"sortingPlan":[],"error":null,"message":null})");
  EXPECT_EQ(
      read_and_write(
          R"({"left_in_place":[{"file":"a","source_path":"/x/a"}],"new_folders":["N"],"sorting_plan":[]})"),
      R"({"newFolders":["N"],"sortingPlan":[],"leftInPlace":[{"file":"a","sourcePath":"/x/a"}],)"
      R"("error":null,"message":null})");
  // A lone object in place of the list is an error here, although read_plan_reply accepts that
  // form from a model.
  EXPECT_THROW(read_and_write(R"({"sortingPlan":{"file":"a","targetFolder":"b"}})"), json::ReadError);
}

}  // namespace
}  // namespace quorva
