#include "llm/byok_keys.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <stdlib.h>

#include "db/settings.h"
#include "json/value.h"
#include "net/endpoints.h"
#include "os/secrets.h"
#include "tests/sandbox.h"
#include "tests/stand-ins/model_server.h"

namespace quorva {
namespace {

constexpr const char* kNoKey = "No API key configured. Enter and save a key first.";

class ByokKeysTest : public testing::Test {
 protected:
  ByokKeysTest() {
    setenv("XDG_DATA_HOME", home.path().c_str(), 1);
    set_service_address("http://127.0.0.1:9000");
    for (const std::string name : {"openai", "anthropic", "openrouter"}) {
      replace_endpoints(name + "=" + server.url(name));
    }
  }

  // What the page is told, good or bad.
  std::string try_key(const std::string& service, const std::optional<std::string>& typed = std::nullopt) {
    try {
      return test_byok_key(*database, service, typed, quorva::Run());
    } catch (const Error& error) {
      return error.what();
    }
  }
  std::string list_models(const std::string& service,
                          const std::optional<std::string>& typed = std::nullopt) {
    try {
      std::string list;
      for (const std::string& model : fetch_byok_models(*database, service, typed, quorva::Run())) {
        list += (list.empty() ? "" : " ") + model;
      }
      return list;
    } catch (const Error& error) {
      return error.what();
    }
  }
  void answer_with(const std::string& body) {
    server.play(R"([{"body": )" + json::json_quote_text(body) + "}]");
  }

  ModelServer server;
  Sandbox home;
  std::shared_ptr<Database> database = Database::open(home / "quorva.db", {});
};

TEST_F(ByokKeysTest, AKeyIsTriedWithTheSmallestQuestionToItsOwnService) {
  write_setting(database, "openai_api_key", protect("stored"));
  EXPECT_EQ(try_key("openai", ""), "OpenAI key is valid");
  EXPECT_EQ(server.requests().back().headers.at("authorization"), "Bearer stored");
  EXPECT_EQ(
      server.requests().back().body,
      R"({"max_completion_tokens":5,"messages":[{"content":"Say hi","role":"user"}],"model":"gpt-4o-mini"})");

  EXPECT_EQ(try_key("anthropic", "typed"), "Anthropic key is valid");
  EXPECT_EQ(server.requests().back().headers.at("x-api-key"), "typed");
  EXPECT_EQ(server.requests().back().headers.at("anthropic-version"), "2023-06-01");
  EXPECT_EQ(
      server.requests().back().body,
      R"({"max_tokens":5,"messages":[{"content":"Say hi","role":"user"}],"model":"claude-haiku-4-5-20251001"})");

  EXPECT_EQ(try_key("openrouter", "typed"), "OpenRouter key is valid");
  EXPECT_EQ(server.requests().back().headers.at("x-title"), "Quorva");
  EXPECT_EQ(server.requests().back().headers.at("http-referer"), "http://127.0.0.1:9000");
}

TEST_F(ByokKeysTest, WhatIsWrongWithAKeyIsSaidPlainly) {
  EXPECT_EQ(try_key("OpenAI", "a"), "Unknown provider: OpenAI");
  EXPECT_EQ(try_key("openai"), kNoKey);
  EXPECT_TRUE(server.requests().empty());

  server.play(R"([{"status": 401}, {"status": 429, "body": "Slow down"}])");
  EXPECT_EQ(try_key("openrouter", "a"), "Invalid OpenRouter API key");
  EXPECT_EQ(try_key("anthropic", "a"), "Anthropic returned 429 Too Many Requests: Slow down");
  EXPECT_EQ(server.requests().size(), 2u);

  replace_endpoints("openai=http://127.0.0.1:1");
  EXPECT_THAT(try_key("openai", "a"), testing::StartsWith("Network error: "));
}

TEST_F(ByokKeysTest, OnlyModelsThatCanSortAreOffered) {
  answer_with(R"({"data": [{"id": "o3"}, {"id": "gpt-4o"}, {"id": "dall-e-3"}, {"id": 4}, {"id": "gpt-4o"},
                           {"id": "chatgpt-4o-latest"}, {"id": "gpt-realtime-mini-2025-10-06"}]})");
  EXPECT_EQ(list_models("openai", "a"), "chatgpt-4o-latest gpt-4o o3");
  EXPECT_EQ(list_models("anthropic", "a"), "claude-haiku-4-5-20251001 claude-opus-5");
  EXPECT_EQ(server.requests().back().query.at("limit"), "100");

  for (const char* nothing_usable :
       {R"({"data": {}})", "[]",
        R"({"data": [{"id": "dall-e-3"}, {"id": "gpt-realtime-mini-2025-10-06"}]})"}) {
    answer_with(nothing_usable);
    EXPECT_EQ(list_models("openai", "a"), "gpt-4o-mini gpt-4o") << nothing_usable;
  }
}

TEST_F(ByokKeysTest, EachServiceHasItsOwnWayToRefuseItsList) {
  EXPECT_EQ(list_models("openai"), kNoKey);
  EXPECT_EQ(list_models("openrouter"), "openai/gpt-4o openai/gpt-4o-mini");  // It tells everybody.
  EXPECT_FALSE(server.requests().back().headers.contains("authorization"));

  struct Row {
    const char* service;
    const char* reply;
    const char* told;
  };
  const Row rows[] = {
      {"openai", R"({"status": 401})", "Invalid API key"},
      {"openai", R"({"status": 500, "body": "x"})", "OpenAI returned 500 Internal Server Error: x"},
      {"openai", R"({"body": "<html>"})", "Failed to parse response: expected value at line 1 column 1"},
      {"anthropic", R"({"status": 401})", "Invalid API key"},
      {"anthropic", R"({"status": 500})", "claude-opus-5 claude-haiku-4-5-20251001 claude-sonnet-5"},
      {"openrouter", R"({"status": 401, "body": "x"})", "OpenRouter returned 401 Unauthorized: x"},
  };
  for (const auto& [service, reply, told] : rows) {
    server.play(std::string("[") + reply + "]");
    EXPECT_EQ(list_models(service, "a"), told) << reply;
  }
}

}  // namespace
}  // namespace quorva
