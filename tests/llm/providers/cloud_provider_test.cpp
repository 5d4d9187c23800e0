/*
 * Checks the provider that sends requests to the service under the person's sign-in. The fixture
 * starts with the access token "first" and the refresh token "refresh-0", and points the service
 * address at a local ModelServer. On a 401 the provider has Tokens fetch a new access token and
 * tries again. The tests cover the wording of failures, many calls sharing one refresh, the
 * splitting and ending of streams, and stopping a call in whichever request it is waiting on.
 */
#include "llm/providers/cloud_provider.h"

#include <gmock/gmock.h>

#include <future>
#include <string>
#include <vector>

#include "account/service_calls.h"
#include "net/endpoints.h"
#include "tests/sandbox.h"
#include "tests/stand-ins/model_server.h"

namespace quorva {
namespace {

using testing::ElementsAre;
using testing::StartsWith;

class CloudProviderTest : public testing::Test {
 protected:
  using Run = quorva::Run;  // Not that of the test itself.

  CloudProviderTest() {
    set_service_address(server.url("service"));
    tokens.use("first", "refresh-0");
  }

  // Its text, or how it failed.
  std::string generate(const Run& run = Run()) {
    try {
      return cloud.generate(request, run).content;
    } catch (const LLMError& error) {
      return error.what();
    } catch (const Stopped&) {
      return "stopped";
    }
  }
  std::string stream(const Run& run = Run()) {
    try {
      return cloud.stream(
          request, [this](std::string_view piece) { heard.emplace_back(piece); }, run);
    } catch (const LLMError& error) {
      return error.what();
    } catch (const Stopped&) {
      return "stopped";
    }
  }

  const LLMRequest request{.system_prompt = "Be kind.", .user_prompt = "Hello?", .max_tokens = 100};
  ModelServer server;
  Sandbox home;
  // The refresh is a real HTTP call to the same server, so scripts can answer, delay or refuse it.
  // It gets the caller's Run, which is how a stop reaches it.
  Tokens tokens{home / "auth.json", "", [](const std::string& refresh_token, const auto&, const Run& run) {
                  const json::Value::Object body{{"refresh_token", refresh_token}};
                  return call_service<TokenResponse>(
                      json_post(service_url("/api/v2/auth/refresh/"), json::to_json_string(body)),
                      {"{}", "{}", "{}"}, run);
                }};
  // Declared after `tokens`, so it is built later and destroyed sooner: it has to see later
  // changes to the sign-in.
  CloudProvider cloud{tokens};
  std::vector<std::string> heard;
};

TEST_F(CloudProviderTest, TheServiceGetsTheWholeRequestAndTheSignIn) {
  server.play(R"([{"text": "Hi"}])");
  EXPECT_EQ(generate(), "Hi");
  const ModelRequest seen = server.requests().at(0);
  EXPECT_EQ(seen.path, "/api/v2/llm/complete/");
  EXPECT_EQ(seen.headers.at("authorization"), "Bearer first");
  EXPECT_EQ(seen.body, json::to_json_string(request));

  // An empty token means signed out. Both ways of calling must then fail locally, which the
  // unchanged count of one request proves.
  tokens.use("", std::nullopt);
  EXPECT_FALSE(cloud.is_available(Run()));
  EXPECT_EQ(generate(), "Provider unavailable: No auth token set");
  EXPECT_EQ(stream(), "Provider unavailable: No auth token set");
  EXPECT_EQ(server.requests().size(), 1u);
}

TEST_F(CloudProviderTest, EachFailureHasItsText) {
  // A 503 with words of its own comes from the service and is quoted. An HTML page with a 502, or
  // a body that only repeats the status, counts as a network error instead. After a 401 there is
  // one refresh and one more try, so a second 401 is final. A 429 that names no time gives 60
  // seconds.
  const std::pair<const char*, const char*> rows[] = {
      {R"([{"status": 429, "body": "slow down"}])", "Rate limited, retry after 60s"},
      {R"([{"status": 503, "body": "No model."}])", "Request failed: 503 Service Unavailable: No model."},
      {R"([{"status": 502, "body": "<html><h1>502 Bad Gateway</h1>nginx</html>"}])",
       "Network error: 502 Bad Gateway"},
      {R"([{"status": 503, "body": "Service Unavailable"}])", "Network error: 503 Service Unavailable"},
      {R"([{"status": 504}])", "No answer in time: 504 Gateway Timeout"},
      {R"([{"status": 500, "body": "<html>"}])", "Request failed: 500 Internal Server Error"},
      {R"([{"status": 401}, {"path": "/api/v2/auth/refresh/", "status": 502}])",
       "Provider unavailable: Token expired and refresh failed"},
      {R"([{"status": 401}, {"path": "/api/v2/auth/refresh/", "body": "{\"access_token\":\"again\"}"},
           {"status": 401, "body": "no"}])",
       "Request failed: 401 Unauthorized: no"},
      {R"([{"end": "reset", "body": ""}])", "Network error: "},
  };
  for (const auto& [script, text] : rows) {
    server.play(script);
    EXPECT_THAT(generate(), StartsWith(text));
    // generate() used up the script, so it's played again for stream().
    server.play(script);
    EXPECT_THAT(stream(), StartsWith(text));
  }
  server.play(R"([{"body": "OK"}, {"end": "cut short"}])");
  EXPECT_THAT(generate(), StartsWith("Invalid response: "));
  EXPECT_THAT(generate(), StartsWith("Invalid response: "));
  // None of the failed streams above may have passed on a piece, not even the text of an error
  // page.
  EXPECT_THAT(heard, ElementsAre());
}

// The service takes each refresh token only once.
TEST_F(CloudProviderTest, ManyCallsWhoseSignInExpiredAreAllAnswered) {
  // Every call starts with "first" and gets a 401 after a pause, so many of them want a refresh at
  // once. Only the first refresh with "refresh-0" succeeds, and any other gets a 401. All 40 can
  // succeed only if they share that one refresh.
  server.play(R"([
    {"path": "/api/v2/llm/complete/", "always": true, "compute":
     "(request) => request.headers.authorization === 'Bearer second' ? 'Hi' : {status: 401, wait: 50}"},
    {"path": "/api/v2/auth/refresh/", "wait": 50, "contains": "refresh-0",
     "body": "{\"access_token\":\"second\",\"refresh_token\":\"refresh-1\"}"},
    {"path": "/api/v2/auth/refresh/", "always": true, "status": 401}])");
  std::vector<std::future<std::string>> calls;
  for (int i = 0; i < 40; ++i) calls.push_back(std::async(std::launch::async, [this] { return generate(); }));
  for (auto& call : calls) EXPECT_EQ(call.get(), "Hi");
}

TEST_F(CloudProviderTest, AStreamIsHandedOnInWholeLettersAndEndsOnce) {
  // In UTF-8 "ü" and "ß" take two bytes and the emoji four, so a letter may be split on its way
  // and must be held until it is complete. The empty token isn't passed on.
  server.play(R"([{"text": ["Grü", "", "ße 🙂"], "cut": 1}])");
  EXPECT_EQ(stream(), "Grüße 🙂");
  // The callback hears [DONE] as a last piece, though it isn't part of the returned text.
  EXPECT_THAT(heard, ElementsAre("Grü", "", "ße 🙂", "[DONE]"));
}

TEST_F(CloudProviderTest, WhatAStreamAnswersDependsOnItsEnd) {
  struct Row {
    const char* body;
    const char* answer;
    std::vector<std::string> heard;
  };
  // A token that is a number and a line of broken JSON are skipped. [DONE] counts only after
  // "data: " with the space and with a line end; otherwise the text is returned but no [DONE] is
  // heard. Nothing after a valid [DONE] is read. An error discards even the token on its own line.
  const Row rows[] = {
      {R"(data: {\"token\":\"Hel\"}\r\n\r\nevent: x\n: ping\ndata: {\"token\":7}\ndata: {\ndata: {\"token\":\"lo\"}\ndata:[DONE]\n)",
       "Hello",
       {"Hel", "lo"}},
      {R"(data: {\"token\":\"Hel\"}\ndata: [DONE]\ndata: {\"token\":\"lo\"}\n)", "Hel", {"Hel", "[DONE]"}},
      {R"(data: {\"token\":\"Hel\"}\ndata: {\"token\":\"lo\",\"error\":\"too long\"}\n)",
       "Response truncated: too long",
       {"Hel"}},
      {R"(data: {\"token\":\"Hel\"}\ndata: [DONE])", "Hel", {"Hel"}},
  };
  for (const auto& row : rows) {
    heard.clear();
    // The rows are pasted between quotes unescaped, so they must already be valid JSON text; their
    // \r\n turn into line ends only when the script is parsed.
    server.play(std::string(R"([{"body": ")") + row.body + R"("}])");
    EXPECT_EQ(stream(), row.answer);
    EXPECT_EQ(heard, row.heard) << row.body;
  }
  server.play(R"([{"text": ["Hel", "lo"], "end": "reset"}])");
  // A broken connection is an error even though text has arrived, unlike a body that ends properly
  // without [DONE].
  EXPECT_THAT(stream(), StartsWith("Network error: "));
}

TEST_F(CloudProviderTest, AStopEndsACallWhateverItWaitsFor) {
  // Waiting for the request makes sure that the call is under way before it is stopped. Each call
  // has its own Run, which the lambda takes by reference; get() returns before it goes out of
  // scope.
  const auto stop_after = [&](size_t requests) {
    const Run run;
    auto call = std::async(std::launch::async, [&] { return stream(run); });
    server.wait_for_requests(requests);
    run.stop("user");
    return call.get();
  };
  // The first call is stopped before any answer, the second once text may already have arrived and
  // the stream has fallen silent.
  server.play(R"([{"wait": "for ever"}, {"text": ["Hel", "lo"], "end": "silence"}])");
  EXPECT_EQ(stop_after(1), "stopped");
  EXPECT_EQ(stop_after(2), "stopped");
  server.wait_until_left(2);

  server.play(R"([{"status": 401}, {"path": "/api/v2/auth/refresh/", "wait": "for ever"}])");
  // Requests are counted over the whole test: after the two above, the 401 is the third and the
  // refresh the fourth, so the stop lands during the refresh.
  EXPECT_EQ(stop_after(4), "stopped");
}

}  // namespace
}  // namespace quorva
