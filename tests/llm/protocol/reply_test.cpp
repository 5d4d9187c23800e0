#include "llm/protocol/reply.h"

#include <gtest/gtest.h>

namespace quorva {
namespace {

TEST(ReplyTest, TheObjectIsFoundInWhateverIsAroundIt) {
  const struct {
    const char* reply;
    const char* object;
  } rows[] = {
      {R"(Sure! {"a":{"b":"}"}} Anything else? {})", R"({"a":{"b":"}"}})"},
      {"```json\n{\"a\":[1]}\n```", R"({"a":[1]})"},
      {R"({"a":"\"}\\"} })", R"({"a":"\"}\\"})"},
      {R"( {"a":[{"b":1}, )", R"({"a":[{"b":1},)"},
      {R"({"a":"cut off\)", R"({"a":"cut off\)"},
      {" I cannot do that. ", "I cannot do that."},
      {"", ""},
  };
  for (const auto& row : rows) EXPECT_EQ(extract_json_object(row.reply), row.object);
}

TEST(ReplyTest, AFenceIsTakenOff) {
  for (const char* reply : {"```json\n{}\n```", " ```{}``` ", "{} ```", "{}"}) {
    EXPECT_EQ(strip_code_fence(reply), "{}") << reply;
  }
  EXPECT_EQ(strip_code_fence("```JSON\n{}\n```"), "JSON\n{}");
  EXPECT_EQ(strip_code_fence("```"), "");
}

}  // namespace
}  // namespace quorva
