/*
 * Checks how OrgHostedProvider asks an OpenAI-style chat server, what it does when JSON mode is
 * refused, and what comes of empty answers or a missing endpoint. Each test passes a config to the
 * fixture's helper, which sets it on the one provider, sends the shared request and returns the
 * content or the error's text. Changes to the request and the server's record of requests last
 * through a test, so the order of the calls matters.
 */
#include "llm/providers/org_hosted_provider.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "tests/stand-ins/model_server.h"

namespace quorva {
namespace {

using testing::StartsWith;

class OrgHostedProviderTest : public testing::Test {
 protected:
  using Run = quorva::Run;  // Not that of the test itself.

  std::string generate(OrgHostedConfig config) {
    provider.set_org_hosted_config(std::move(config));
    try {
      return provider.generate(request, Run()).content;
    } catch (const LLMError& error) {
      return error.what();
    }
  }

  ModelServer server;
  // Built from the server's address, so it must come after `server`.
  const OrgHostedConfig config{.endpoint = chat_completions_url(server.url("lmstudio")), .model = "qwen"};
  OrgHostedProvider provider{{}};
  LLMRequest request{.user_prompt = "a.txt", .max_tokens = 32'000, .temperature = 0.7f};
};

TEST_F(OrgHostedProviderTest, IsAskedForNoMoreThanItsServerCanSay) {
  generate(config);
  request = {.system_prompt = "Sort.", .max_tokens = 2000};
  generate({.endpoint = config.endpoint, .model = "", .api_key = "key-1"});
  const std::vector<ModelRequest> seen = server.requests();
  EXPECT_EQ(seen.at(0).headers.at("authorization"), "Bearer lm-studio");
  // The 32000 tokens wished for are cut to 16384, while the 2000 of the second request pass
  // unchanged. An empty prompt is still sent as a message, but a temperature that is not set is
  // left out.
  EXPECT_EQ(
      seen.at(0).body,
      R"({"model":"qwen","messages":[{"role":"system","content":""},{"role":"user","content":"a.txt"}],)"
      R"("max_tokens":16384,"temperature":0.7})");
  EXPECT_EQ(seen.at(1).headers.at("authorization"), "Bearer key-1");
  EXPECT_EQ(seen.at(1).body,
            R"({"model":"","messages":[{"role":"system","content":"Sort."},{"role":"user","content":""}],)"
            R"("max_tokens":2000})");
}

TEST_F(OrgHostedProviderTest, AServerThatDoesNotKnowJsonModeIsAskedWithoutIt) {
  const char* kRefusal = R"([{"status": 400, "body": "response_format?"}, {"text": "{}"}])";
  // Without JSON mode a 400 is final, so the second scripted answer is not used. Playing the
  // script again starts it afresh.
  server.play(kRefusal);
  EXPECT_EQ(generate(config), "Request failed: 400 Bad Request: response_format?");

  request.response_format = ResponseFormat::kJson;
  server.play(kRefusal);
  EXPECT_EQ(generate(config), "{}");
  const std::vector<ModelRequest> seen = server.requests();
  // Request 0 was the one without JSON mode, 1 asked for it and 2 is the repeat. Putting
  // `response_format` back before the closing brace must give request 1, so nothing else may
  // differ.
  EXPECT_EQ(seen.at(1).body, seen.at(2).body.substr(0, seen.at(2).body.size() - 1) +
                                 R"(,"response_format":{"type":"json_object"}})");
  // When the repeat is refused too, the call ends with the text of that second refusal.
  server.play(R"([{"status": 400}, {"status": 400, "body": "no"}])");
  EXPECT_EQ(generate(config), "Request failed: 400 Bad Request: no");
}

TEST_F(OrgHostedProviderTest, AnswersNothingWhereTheModelSaidNothing) {
  server.play(
      R"([{"body": "{\"choices\":[]}"}, {"body": "{\"choices\":[{\"message\":{\"content\":null}}]}"}])");
  EXPECT_EQ(generate(config), "");
  EXPECT_EQ(generate(config), "");
}

TEST_F(OrgHostedProviderTest, WithoutAnEndpointNothingIsSent) {
  EXPECT_EQ(generate({}), "Provider unavailable: No endpoint configured");
  EXPECT_FALSE(provider.is_available(Run()));
  // The endpoint is empty here as well, so the format is checked first. Its name must match in
  // case.
  EXPECT_EQ(
      generate({.request_format = "OpenAI"}),
      "Provider unavailable: Unsupported request format: OpenAI. Only 'openai' is currently supported.");
}

TEST(LmStudioAddress, IsTheSameHoweverPeopleWriteIt) {
  // Slashes and `/v1` are stripped even when repeated, before the path is added once.
  for (const char* host : {"http://localhost:1234", "http://localhost:1234/", "http://localhost:1234/v1",
                           "http://localhost:1234/v1/v1//"}) {
    EXPECT_EQ(chat_completions_url(host), "http://localhost:1234/v1/chat/completions") << host;
  }
}

}  // namespace
}  // namespace quorva
