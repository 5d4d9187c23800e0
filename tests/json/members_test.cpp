/*
 * Checks that `Members` splits a JSON object into its members and reads each as the type asked
 * for, with errors compared as text through `error_of`.
 */
#include "json/members.h"

#include <gtest/gtest.h>

#include "json/record.h"

namespace quorva::json {
namespace {

std::string error_of(const auto& body) {
  try {
    body();
  } catch (const ReadError& error) {
    return error.what();
  }
  return "no error";
}

TEST(Members, GivesEachMemberAsATypeOfItsOwn) {
  const std::string text =
      R"( { "folder" : "/home/\u00e9", "limits": [1, 2] , "depth":null, "fol\u0064er2":"x", "limits":[3] } )";
  const Members members(text);
  EXPECT_EQ(members.read<std::string>("folder"), "/home/é");
  EXPECT_EQ(members.read<std::vector<int>>("limits"), std::vector<int>{3});  // The later one counts.
  EXPECT_EQ(members.read<std::string>("folder2"), "x");
  EXPECT_TRUE(members.has("depth"));
  EXPECT_FALSE(members.has_value("depth"));
  EXPECT_FALSE(members.has("Folder"));
  EXPECT_EQ(members.text_of("limits"), "[3]");
}

TEST(Members, ReadsByTheRulesOfValues) {
  const Members members(R"({"count":-1,"pair":[1,2,3],"map":{"a":"x"},"rows":[[1,2],[3,"x"]]})");
  // Faults in a member's value are told without a place, unlike the syntax errors of the
  // constructor.
  EXPECT_EQ(error_of([&] { members.read<uint64_t>("count"); }), "invalid value: integer `-1`, expected u64");
  EXPECT_EQ(error_of([&] { members.read<std::pair<int, int>>("pair"); }),
            "invalid length 3, expected fewer elements in array");
  EXPECT_EQ(error_of([&] { members.read<int>("none"); }), "missing field `none`");
}

TEST(Members, HasNoneInAnythingButAnObject) {
  for (const char* text : {"[1]", "null", "\"folder\"", "{}"}) EXPECT_FALSE(Members(text).has("folder"));
  // The constructor reads to the end of the text: the input stops after 6 characters here, and the
  // surplus brace below is the 8th.
  EXPECT_EQ(error_of([] { Members(R"({"a":1)"); }), "EOF while parsing an object at line 1 column 6");
  EXPECT_EQ(error_of([] { Members(R"({"a":1}})"); }), "trailing characters at line 1 column 8");
}

}  // namespace
}  // namespace quorva::json
