/*
 * Checks the provider that calls OpenAI, Anthropic or OpenRouter with the person's own key. The
 * fixture points all three endpoints at a local ModelServer, which records each request and
 * answers from a script or with a standard text. Tests alter `config`, `request` or the script,
 * call generate() or stream(), and then look at the outcome and at what was sent. Covered are the
 * headers and bodies of each vendor, the choice of model and temperature, failures hidden behind
 * status 200, and the one retry when credit is short.
 */
#include "llm/providers/byok_provider.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "llm/providers/byok_messages.h"
#include "net/endpoints.h"
#include "tests/stand-ins/model_server.h"

namespace quorva {
namespace {

using testing::ElementsAre;
using testing::StartsWith;

class ByokProviderTest : public testing::Test {
 protected:
  using Run = quorva::Run;  // Not that of the test itself.

  ByokProviderTest() {
    for (const std::string name : {"openai", "anthropic", "openrouter"}) {
      replace_endpoints(name + "=" + server.url(name));
    }
    set_service_address("http://127.0.0.1:9000");
  }

  // How the service answers, or why it does not.
  std::string generate() {
    // Handing over the configuration here lets a test simply edit `config` before it calls. Tests
    // that call stream() directly have to do this themselves.
    provider.set_byok_config(config);
    try {
      return provider.generate(request, Run()).content;
    } catch (const LLMError& error) {
      return error.what();
    }
  }
  // Only the latest request; after a retry that is the second one. There must have been at least
  // one, as back() on an empty list is undefined.
  std::string body() const { return server.requests().back().body; }

  ModelServer server;
  ByokConfig config{.openai_api_key = "key-1",
                    .openai_model = "gpt-4o-mini",
                    .openai_nano_model = "o3-mini",
                    .anthropic_model = "claude",
                    .anthropic_nano_model = "haiku",
                    .openrouter_model = "openai/o3",
                    .openrouter_nano_model = "openai/o3"};
  ByokProvider provider{{}};
  LLMRequest request{.system_prompt = "Sort.", .user_prompt = "a.txt", .max_tokens = 16384};
};

TEST_F(ByokProviderTest, EachServiceIsAskedInItsOwnWay) {
  request.response_format = ResponseFormat::kJson;
  generate();
  EXPECT_EQ(server.requests().back().headers.at("authorization"), "Bearer key-1");
  // The request sets no temperature, so that of its task is sent. The odd digits are 0.7f widened
  // from float to double.
  EXPECT_EQ(body(), R"({"max_completion_tokens":16384,"messages":[{"content":"Sort.","role":"system"},)"
                    R"({"content":"a.txt","role":"user"}],"model":"gpt-4o-mini",)"
                    R"("response_format":{"type":"json_object"},"temperature":0.699999988079071})");

  config.provider = ByokVendor::kAnthropic;
  config.anthropic_api_key = "key-2";
  generate();
  EXPECT_EQ(server.requests().back().headers.at("x-api-key"), "key-2");
  EXPECT_EQ(server.requests().back().headers.at("anthropic-version"), "2023-06-01");
  // Here the wish for JSON becomes a sentence in front of the system prompt, which has a field of
  // its own instead of a message. No temperature is sent.
  EXPECT_EQ(body(), R"({"max_tokens":16384,"messages":[{"content":"a.txt","role":"user"}],"model":"claude",)"
                    R"("system":"You must respond with valid JSON only.\n\nSort."})");

  config.provider = ByokVendor::kOpenRouter;
  config.openrouter_api_key = "key-3";
  // This replaces the whole request, so the prompts are empty, yet both messages are still sent.
  // The temperature 0.5 comes from the task.
  request = {.task_type = TaskType::kPromptRecommend, .max_tokens = 5};
  provider.set_byok_config(config);
  provider.stream(
      request, [](std::string_view) {}, Run());
  EXPECT_EQ(server.requests().back().headers.at("authorization"), "Bearer key-3");
  EXPECT_EQ(server.requests().back().headers.at("http-referer"), "http://127.0.0.1:9000");
  EXPECT_EQ(server.requests().back().headers.at("x-title"), "Quorva");
  // OpenRouter gets max_tokens and a temperature even for openai/o3, unlike OpenAI itself, where
  // such models take neither.
  EXPECT_EQ(
      body(),
      R"({"max_tokens":5,"messages":[{"content":"","role":"system"},{"content":"","role":"user"}],)"
      R"("model":"openai/o3","stream":true,"stream_options":{"include_usage":true},"temperature":0.5})");
}

TEST(OpenAiBody, FollowsWhatTheModelUnderstands) {
  struct Row {
    const char* model;
    const char* limit;
    bool temperature;
  };
  // Going by the name, newer models need max_completion_tokens, and the o3 and gpt-5 ones get no
  // temperature at all. Case matters: "GPT-4o" isn't recognized and falls back to max_tokens.
  const Row rows[] = {
      {"gpt-4o", "max_completion_tokens", true},   {"chatgpt-4o", "max_completion_tokens", true},
      {"o3-mini", "max_completion_tokens", false}, {"gpt-5", "max_completion_tokens", false},
      {"gpt-4-turbo", "max_tokens", true},         {"GPT-4o", "max_tokens", true}};
  for (const Row& row : rows) {
    const json::Value body = openai_chat_body({.max_tokens = 7}, row.model, false);
    // This has to be an ASSERT, since the next line dereferences what was found.
    ASSERT_NE(body.find(row.limit), nullptr) << row.model;
    EXPECT_EQ(*body.find(row.limit), json::Value(7));
    EXPECT_EQ(body.find("temperature") != nullptr, row.temperature) << row.model;
  }
}

TEST_F(ByokProviderTest, LightWorkGetsTheSmallModelAndNoWhims) {
  struct Row {
    TaskType task;
    const char* model;
    float temperature;
  };
  const Row rows[] = {{TaskType::kSort, "gpt-4o-mini", 0.7f},
                      {TaskType::kRuleRefine, "gpt-4o-mini", 0.7f},
                      {TaskType::kSortPreflight, "o3-mini", 0.0f},
                      {TaskType::kPromptRecommend, "o3-mini", 0.5f},
                      {TaskType::kEntityExtract, "o3-mini", 0.0f}};
  for (const Row& row : rows) {
    // Preflight, recommendation and extraction go to the nano model of the chosen vendor; sorting
    // and refining rules go to the main one.
    EXPECT_EQ(byok_model_for_task(config, row.task), row.model);
    EXPECT_EQ(byok_temperature_for({.task_type = row.task}), row.temperature);
  }
  // A temperature set in the request takes precedence over that of the task.
  EXPECT_EQ(byok_temperature_for({.temperature = 0.2f}), 0.2f);
}

TEST_F(ByokProviderTest, WithoutAKeyForTheChosenServiceNothingIsSent) {
  config.provider = ByokVendor::kAnthropic;
  // The OpenAI key is still configured, but the provider doesn't fall back on another vendor's
  // key.
  EXPECT_EQ(generate(), "Provider unavailable: No API key configured for BYOK provider");
  // This relies on generate() above having handed over the configuration.
  EXPECT_FALSE(provider.is_available(Run()));
  EXPECT_TRUE(server.requests().empty());
}

TEST_F(ByokProviderTest, AKeyThatWasPastedWithALineBreakBringsNoHeaders) {
  // Sent as it is, the line break would end the authorization header and turn the rest into a
  // header of its own. The call therefore has to fail before anything reaches the server.
  config.openai_api_key = "key-1\r\nX-Other: 1";
  EXPECT_THAT(generate(), StartsWith("Network error: "));
  EXPECT_TRUE(server.requests().empty());
}

TEST_F(ByokProviderTest, ANewChoiceIsForTheNextAnswer) {
  provider.set_byok_config(config);
  // The configuration changes from within the callback, while the answer is still coming in.
  // stream() must therefore not hold any lock there that set_byok_config() needs, and must finish
  // with the settings it began with.
  const auto choose_other = [&](std::string_view) {
    provider.set_byok_config({.provider = ByokVendor::kAnthropic, .anthropic_api_key = "key-2"});
  };
  EXPECT_EQ(provider.stream(request, choose_other, Run()), "Hello from the stand-in.");
  // The first call ended with OpenAI although the choice had changed midway; only this one goes to
  // Anthropic.
  EXPECT_EQ(provider.stream(request, choose_other, Run()), "Hello from the stand-in.");
  EXPECT_EQ(server.requests().at(0).role, "openai");
  EXPECT_EQ(server.requests().at(1).role, "anthropic");
}

TEST_F(ByokProviderTest, OpenRouterIsAskedForAsMuchAsTheCreditPays) {
  config.provider = ByokVendor::kOpenRouter;
  config.openrouter_api_key = "key-3";
  const auto refusal = [](const char* count) {
    return R"({"status": 402, "body": "You requested up to 16384 tokens, but can only afford )" +
           std::string(count) + R"(. Add credits"})";
  };
  server.play("[" + refusal("9640") + R"(, {"text": "Hi"}])");
  EXPECT_EQ(generate(), "Hi");
  // The second try asks for 95 % of what the refusal says is affordable: 9640 × 0.95 = 9158.
  EXPECT_EQ(*json::parse(body()).find("max_tokens"), json::Value(9158));

  // There is one retry at most: the second refusal is reported, and the "Hi" is never fetched.
  // play() must replace what is left of a script, or that "Hi" would answer the next call.
  server.play("[" + refusal("9640") + "," + refusal("8000") + R"(, {"text": "Hi"}])");
  EXPECT_THAT(generate(), StartsWith("Request failed: 402: You requested"));
  // None of these gives a sensible second try. 67 would leave just 63 tokens; 17247 × 0.95 is
  // 16384.65, no less than was asked for; 4294967296 is 2^32 and doesn't fit in 32 bits; the last
  // isn't a number.
  for (const char* useless : {"67", "17247", "4294967296", "nothing"}) {
    server.play("[" + refusal(useless) + R"(, {"text": "Hi"}])");
    EXPECT_THAT(generate(), StartsWith("Request failed: 402: You requested")) << useless;
  }
}

// With the status 200: the page of a hotel's Wi-Fi, an account without credit, and a model that declines.
TEST_F(ByokProviderTest, AnAnswerInWhichNoModelSpeaksIsAFailure) {
  const std::pair<const char*, const char*> cases[] = {
      {"<html>Please log in</html>", "Invalid response: the server answers, but no model speaks"},
      {R"({"error":{"message":"Insufficient credits"}})", "Request failed: Insufficient credits"},
      {R"({"choices":[{"message":{"content":null,"refusal":"I can't."}}]})", "Request failed: I can't."},
  };
  for (const auto& [body, failure] : cases) {
    // Building the step as a JSON value escapes the quotes in the body, which pasting it into the
    // script wouldn't.
    const std::string reply = json::to_json_string(json::Value(json::Value::Object{{"body", body}}));
    // The reply is there twice, once for generate() and once for stream().
    server.play("[" + reply + "," + reply + "]");
    EXPECT_EQ(generate(), failure);
    provider.set_byok_config(config);
    EXPECT_THROW(provider.stream(
                     request, [](std::string_view) {}, Run()),
                 LLMError)
        << body;
  }
}

TEST_F(ByokProviderTest, TheTextIsFoundInWhateverComesWithIt) {
  config.provider = ByokVendor::kAnthropic;
  config.anthropic_api_key = "key-2";
  // Each generate() uses up one step. A thinking block is skipped, but a text block whose text is
  // a number spoils the answer even though a good block follows, and so does content that isn't a
  // list.
  server.play(R"([
    {"body": "{\"content\":[{\"type\":\"thinking\",\"text\":\"Hm\"},{\"type\":\"text\",\"text\":\"Hi\"}]}"},
    {"body": "{\"content\":[{\"type\":\"text\",\"text\":7},{\"type\":\"text\",\"text\":\"Hi\"}]}"},
    {"body": "{\"content\":\"Hi\"}"}])");
  EXPECT_EQ(generate(), "Hi");
  EXPECT_EQ(generate(), "Invalid response: the server answers, but no model speaks");
  EXPECT_EQ(generate(), "Invalid response: the server answers, but no model speaks");

  config.provider = ByokVendor::kOpenAi;
  server.play(R"([{"body": "{\"choices\":[{\"message\":{\"content\":null}}]}"}])");
  EXPECT_EQ(generate(), "Invalid response: the server answers, but no model speaks");

  // Other lines of a stream are passed over, and so is one that the end of the body cuts short.
  provider.set_byok_config(config);
  // Only "b" comes through: the line with "a" has no space after "data:", the next is broken JSON,
  // and the third has null as content. The final [DONE] has no line end.
  server.play(
      R"([{"body": ": ping\r\nevent: x\r\ndata:{\"choices\":[{\"delta\":{\"content\":\"a\"}}]}\r\ndata: {\r\ndata: {\"choices\":[{\"delta\":{\"content\":null}}]}\r\ndata: {\"choices\":[{\"delta\":{\"content\":\"b\"}}]}\r\n\r\ndata: [DONE]"}])");
  std::vector<std::string> heard;
  EXPECT_EQ(provider.stream(
                request, [&](std::string_view piece) { heard.emplace_back(piece); }, Run()),
            "b");
  EXPECT_THAT(heard, ElementsAre("b"));
}

}  // namespace
}  // namespace quorva
