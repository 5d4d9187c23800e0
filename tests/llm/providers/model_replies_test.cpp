/*
 * Checks how replies from Ollama and from OpenAI-style chat servers are read from JSON into
 * structs, which fields may be missing and which mistakes are refused. Good bodies are read
 * directly and compared field by field, while bad ones go through a helper that turns the reader's
 * error into text. No server takes part.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "llm/protocol/chat_completion.h"
#include "llm/providers/ollama_messages.h"

namespace quorva {
namespace {

using testing::HasSubstr;

template <class Reply>
std::string failure_of(std::string_view body) {
  try {
    json::from_json<Reply>(body);
  } catch (const json::ReadError& error) {
    return error.what();
  }
  // Reached only when the body was accepted. The word contains none of the expected error texts,
  // so a test that wanted a refusal fails.
  return "read";
}

TEST(OllamaReply, IsReadWithWhateverElseTheServerSays) {
  const auto whole = json::from_json<OllamaGenerateResponse>(
      R"({"model":"m","response":"Hi","done":true,"context":[1,2],"eval_count":7,"eval_duration":12500000000})");
  EXPECT_EQ(whole.response, "Hi");
  EXPECT_EQ(whole.eval_count, 7u);
  EXPECT_EQ(whole.eval_duration, 12'500'000'000u);
  EXPECT_EQ(whole.thinking, std::nullopt);

  // An array is read by position: `response` is first and `done_reason` third. Items missing at
  // the end are allowed.
  EXPECT_EQ(json::from_json<OllamaGenerateResponse>(R"(["Hi"])").response, "Hi");
  EXPECT_EQ(json::from_json<OllamaGenerateResponse>(R"(["Hi",null,"length"])").done_reason, "length");

  EXPECT_TRUE(json::from_json<TagsResponse>("{}").models.empty());
  EXPECT_EQ(json::from_json<TagsResponse>(R"({"models":[{"name":"a:b","size":3}]})").models.at(0).name,
            "a:b");
}

TEST(OllamaReply, IsRefusedWhenItIsNotWhatItShouldBe) {
  // 4294967296 is one more than a uint32_t can hold. A number written as 12.0 is refused for its
  // type, although its value is whole.
  const std::pair<const char*, const char*> bad[] = {
      {R"({"done":true})", "missing field `response`"},
      {R"({"response":null})", "invalid type"},
      {R"({"response":"","eval_count":4294967296})", "invalid value"},
      {R"({"response":"","prompt_eval_count":-1})", "invalid value"},
      {R"({"response":"","eval_count":12.0})", "invalid type"},
      {R"({"response":""}{"response":""})", "trailing characters"},
  };
  for (const auto& [body, why] : bad) {
    EXPECT_THAT(failure_of<OllamaGenerateResponse>(body), HasSubstr(why)) << body;
  }
  EXPECT_THAT(failure_of<TagsResponse>(R"({"models":null})"), HasSubstr("invalid type"));
  EXPECT_THAT(failure_of<TagsResponse>(R"({"models":[{"size":3}]})"), HasSubstr("missing field `name`"));
}

TEST(ChatCompletion, MayLackChoicesContentAndUsage) {
  EXPECT_TRUE(json::from_json<OpenAIChatResponse>(R"({"choices":[]})").choices.empty());
  const auto silent = json::from_json<OpenAIChatResponse>(
      R"({"id":"x","choices":[{"message":{"role":"assistant","content":null}}],"usage":null})");
  EXPECT_EQ(silent.choices.at(0).message.content, "");
  EXPECT_EQ(silent.usage, std::nullopt);

  // Usage may be absent or null, but once it is an object it must be complete.
  const char* half = R"({"choices":[],"usage":{"prompt_tokens":3}})";
  EXPECT_THAT(failure_of<OpenAIChatResponse>(half), HasSubstr("missing field `completion_tokens`"));
  EXPECT_THAT(failure_of<OpenAIChatResponse>("{}"), HasSubstr("missing field `choices`"));
}

}  // namespace
}  // namespace quorva
