#include "llm/protocol/reply.h"

#include <gtest/gtest.h>

namespace quorva {
namespace {

TEST(ReplyTest, WhatWasAskedForIsFoundInWhateverIsAroundIt) {
  const struct {
    const char* reply;
    const char* found;
  } rows[] = {
      {R"(Sure! {"a":{"b":"}"}} Anything else? {})", R"({"a":{"b":"}"}})"},
      {"```json\n{\"a\":[1]}\n```", R"({"a":[1]})"},
      {R"(For "{Client}" and [sic] I take {"a":1}.)", R"({"a":1})"},
      {R"({"result":[{"b":1},{"a":2}]})", R"({"a":2})"},
      {R"(A draft: {"a":1}. No, better: {"a":2})", R"({"a":2})"},
      {R"(<think>{"a":1}</think> {"a":2} <think>{"a":3})", R"({"a":2})"},
      {R"(Perhaps {"a":1}?</think>{"b":2})", "null"},
      {R"({"a":[1,2,],,"b":{"c":3,},})", R"({"a":[1,2],"b":{"c":3}})"},
      {"{\"a\":\"two\nlines\\_\"}", R"({"a":"two\nlines_"})"},
      {R"({"a":[{"b":1},{"b":)", R"({"a":[{"b":1}]})"},
      {R"({"a":[{"b":1}],"c":"cut off\)", R"({"a":[{"b":1}]})"},
      {R"({"a":[{"b":1},{"b":2})", R"({"a":[{"b":1},{"b":2}]})"},
      {R"({"a":[{"b":[1}],"c":2})", R"({"a":[{"b":[1]}],"c":2})"},
      {"I cannot do that.", "null"},
      {"", "null"},
      {R"({"a")", "null"},
  };
  for (const auto& row : rows) {
    EXPECT_EQ(json::to_json_string(find_in_reply(row.reply, {"a"})), row.found) << row.reply;
  }
}

struct Verdict {
  bool valid = true;
  std::optional<std::string> reason;
  std::optional<uint64_t> count;
  static const json::Record record;
};
const json::Record Verdict::record{"Verdict", json::field("valid", &Verdict::valid).defaulted(),
                                   json::field("reason", &Verdict::reason),
                                   json::field("count", &Verdict::count)};

TEST(ReplyTest, OneSlipDoesNotSpoilTheRest) {
  for (const char* reply :
       {R"({"valid":false,"reason":["no"],"count":3})", R"({"reason":{},"valid":"False","count":3})"}) {
    const auto verdict = read_reply<Verdict>(reply, {"valid"});
    ASSERT_TRUE(verdict) << reply;
    EXPECT_FALSE(verdict->valid) << reply;
    EXPECT_EQ(verdict->count, 3u) << reply;
  }
  EXPECT_FALSE(read_reply<Verdict>(R"({"valid":"perhaps","count":3})", {"valid"}));
  EXPECT_FALSE(read_reply<Verdict>(R"({"count":"many"})"));
}

TEST(ReplyTest, TheElementsOfAListAreFoundWithoutIt) {
  for (const char* reply : {R"({"files":[{"file":1},{"file":2}]})", R"([{"file":1},{"file":2}])",
                            "{\"file\":1}\n{\"file\":2}", R"({"cards":{"x":{"file":1},"y":{"file":2}}})"}) {
    const auto list = find_list_in_reply(reply, "files", "file");
    EXPECT_EQ(json::to_json_string(list.value_or(json::Value::Array())), R"([{"file":1},{"file":2}])")
        << reply;
  }
  EXPECT_EQ(find_list_in_reply(R"({"files":"none"})", "files", "file"), std::nullopt);
}

TEST(ReplyTest, WhereAPartWouldMeanSomethingElseItIsRefused) {
  EXPECT_TRUE(find_in_reply(R"({"a":[{"b":1}],"c)", {"a"}, CutShort::kRefuse).is_null());
  EXPECT_FALSE(find_in_reply(R"({"a":[{"b":1}]})", {"a"}, CutShort::kRefuse).is_null());
}

// Nobody waits for a model that has gone mad.
TEST(ReplyTest, AMillionBracketsAreReadInNoTime) {
  for (const char* piece : {"{", "[", "{\"", "[{\"a\":", "[[1,", "{\"a\":{", "}", "\\\"{"}) {
    std::string reply;
    while (reply.size() < 1'000'000) reply += piece;
    EXPECT_TRUE(find_in_reply(reply, {"nothing"}).is_null());
  }
}

}  // namespace
}  // namespace quorva
