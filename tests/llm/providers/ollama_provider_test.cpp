/*
 * Checks what OllamaProvider sends to its server and what it makes of the replies, from the size
 * of the context to the speed it measures. The fixture ties a provider to a scripted server; a
 * test plays answers, calls generate or stream, and then looks at the returned text, the pieces
 * heard or the recorded requests. The request is shared and changed in place, so later calls in a
 * test see earlier changes. The pieces heard are cleared before each stream and belong to the
 * latest one.
 */
#include "llm/providers/ollama_provider.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "tests/stand-ins/model_server.h"

namespace quorva {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Optional;

class OllamaProviderTest : public testing::Test {
 protected:
  using Run = quorva::Run;  // Not that of the test itself.

  std::string stream() {
    heard.clear();
    return provider.stream(
        request, [this](std::string_view piece) { heard.emplace_back(piece); }, Run());
  }

  // Must be declared before `provider`, which takes its address from it while the members are
  // built.
  ModelServer server;
  OllamaProvider provider{server.url("ollama"), "llama3.2"};
  LLMRequest request{
      .system_prompt = "Sort.", .user_prompt = "a.txt", .max_tokens = 3840, .temperature = 0.7f};
  std::vector<std::string> heard;
};

TEST_F(OllamaProviderTest, IsAskedWithOnePromptAndARoomyContext) {
  provider.generate(request, Run());
  provider.set_ollama_model("qwen3:8b");
  request.response_format = ResponseFormat::kJson;
  stream();
  const std::vector<ModelRequest> seen = server.requests();
  // The prompts are joined by a blank line, and the request's temperature is not passed on. The
  // joined prompt has 12 bytes, which lifts the context from 4096 to 8192.
  EXPECT_EQ(seen.at(0).body, R"({"model":"llama3.2","prompt":"Sort.\n\na.txt","stream":false,"think":false,)"
                             R"("options":{"num_predict":3840,"num_ctx":8192}})");
  EXPECT_EQ(seen.at(1).body,
            R"({"model":"qwen3:8b","prompt":"Sort.\n\na.txt","stream":true,"format":"json","think":false,)"
            R"("options":{"num_predict":3840,"num_ctx":8192}})");
}

TEST(OllamaContext, GrowsInSteps) {
  // The rows fit max_tokens plus 256 plus a third of the prompt's bytes, rounded down, then raised
  // to the next step. With 3840 and 2 bytes that is exactly 4096; a third byte makes 4097 and so
  // 8192. Beyond 32768 it grows no further.
  const std::tuple<uint32_t, size_t, uint32_t> rows[] = {{3840, 2, 4096},         {3840, 3, 8192},
                                                         {8192, 12'000, 16384},   {16384 - 256, 0, 16384},
                                                         {16384 - 255, 0, 32768}, {100'000, 0, 32768}};
  for (const auto& [max_tokens, bytes, size] : rows) {
    EXPECT_EQ(ollama_context_size(max_tokens, bytes), size) << max_tokens << " " << bytes;
  }
}

// Some models put the JSON that they were asked for into their thoughts.
TEST_F(OllamaProviderTest, ThoughtsAreTheAnswerOnlyWhenTheyAreTheJsonThatIsMissing) {
  struct Row {
    bool json;
    const char* text;
    const char* thinking;
    const char* answer;
  };
  // Thoughts count only if JSON was asked for, the text is empty and the thoughts are JSON from
  // end to end. Blanks around them are trimmed, but "Hmm {}" does not pass.
  const Row rows[] = {
      {true, "", "  {\"a\":1} ", "{\"a\":1}"},
      {true, "", "[1]", "[1]"},
      {true, "", "Hmm {}", ""},
      {true, "{}", "[1]", "{}"},
      {false, "", "{\"a\":1}", ""},
  };
  for (const Row& row : rows) {
    request.response_format = row.json ? ResponseFormat::kJson : ResponseFormat::kText;
    // One lasting answer serves both the whole call and the stream, so the two must agree.
    server.play(json::to_json_string(json::Value(json::Value::Array{
        json::Value::Object{{"text", row.text}, {"thinking", row.thinking}, {"always", true}}})));
    EXPECT_EQ(provider.generate(request, Run()).content, row.answer);
    EXPECT_EQ(stream(), row.answer);
    if (*row.answer) {
      EXPECT_THAT(heard, ElementsAre(row.answer, "[DONE]"));
    } else {
      // An empty answer is not passed on as a piece, but the end is still announced.
      EXPECT_THAT(heard, ElementsAre("[DONE]"));
    }
  }
}

TEST_F(OllamaProviderTest, TheLastMeasuredSpeedIsKept) {
  EXPECT_EQ(provider.ollama_tokens_per_sec(), std::nullopt);
  // The first answer makes 150 tokens in 3 seconds, or 50 a second. A duration of zero and a
  // negative count must leave that value alone. The last line lacks `response`, yet in a stream
  // its 3 tokens in one second still count.
  server.play(R"([{"body": "{\"response\":\"\",\"eval_count\":150,\"eval_duration\":3000000000}"},
                  {"body": "{\"response\":\"\",\"eval_count\":150,\"eval_duration\":0}"},
                  {"body": "{\"response\":\"\",\"eval_count\":-1,\"eval_duration\":5,\"done\":true}\n"},
                  {"body": "{\"eval_count\":3,\"eval_duration\":1000000000,\"done\":true}\n"}])");
  provider.generate(request, Run());
  EXPECT_THAT(provider.ollama_tokens_per_sec(), Optional(50.0));
  provider.generate(request, Run());
  stream();
  EXPECT_THAT(provider.ollama_tokens_per_sec(), Optional(50.0));
  stream();
  EXPECT_THAT(provider.ollama_tokens_per_sec(), Optional(3.0));
}

TEST_F(OllamaProviderTest, TellsWhichModelsAreInstalled) {
  EXPECT_THAT(provider.installed_models(Run()), Optional(ElementsAre("llama3.2:latest", "qwen3:8b")));
  // The two failures differ: a bad status gives no list, while a body that cannot be read throws.
  server.play(R"([{"status": 500}, {"body": "[]x"}])");
  EXPECT_EQ(provider.installed_models(Run()), std::nullopt);
  EXPECT_THROW(provider.installed_models(Run()), LLMError);
  try {
    OllamaProvider("http://127.0.0.1:1", "").installed_models(Run());
    FAIL();
  } catch (const LLMError& error) {
    EXPECT_STREQ(error.what(),
                 "Provider unavailable: Cannot connect to Ollama at http://127.0.0.1:1. Make sure Ollama is "
                 "running.");
  }
}

TEST_F(OllamaProviderTest, IsAvailableWhileItsServerIsWell) {
  EXPECT_TRUE(provider.is_available(Run()));
  server.play(R"([{"status": 404}])");
  EXPECT_FALSE(provider.is_available(Run()));
  EXPECT_FALSE(OllamaProvider("http://127.0.0.1:1", "").is_available(Run()));
}

}  // namespace
}  // namespace quorva
