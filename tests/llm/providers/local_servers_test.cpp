/*
 * Checks how the models of LM Studio and Ollama are listed, how the status of both and of the
 * cloud service is told, and how a model's speed is rated. The fixture's constructor points the
 * service address and both endpoints at one scripted server, so calls without a host land there
 * too. A test plays the next answers, makes its calls and compares the JSON or the error text.
 * Answers are handed out as requests come in, so the order of calls in a test must match its
 * script.
 */
#include "llm/providers/local_servers.h"

#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "llm/providers/ollama_benchmark.h"
#include "net/endpoints.h"
#include "tests/stand-ins/model_server.h"

namespace quorva {
namespace {

using testing::HasSubstr;
using testing::StartsWith;

// The tests count on nothing listening on port 1, so that a call to it fails to connect.
constexpr const char* kNobody = "http://127.0.0.1:1";

class LocalServersTest : public testing::Test {
 protected:
  using Run = quorva::Run;  // Not that of the test itself.

  LocalServersTest() {
    set_service_address(server.url("service"));
    replace_endpoints("lmstudio=" + server.url("lmstudio") + ";ollama=" + server.url("ollama"));
  }

  // What the page gets, or its error.
  static std::string told(const auto& ask) {
    // Both outcomes become a string, so a test compares success and failure in the same way. An
    // exception that is not an Error still escapes and fails the test.
    try {
      return json::to_json_string(ask());
    } catch (const Error& error) {
      return error.what();
    }
  }
  std::string lm_studio_models(const std::optional<std::string>& host = std::nullopt) {
    return told([&] { return fetch_lmstudio_models(host, Run()); });
  }
  std::string ollama_models(const std::optional<std::string>& host = std::nullopt) {
    return told([&] { return fetch_ollama_models(host, Run()); });
  }

  ModelServer server;
};

TEST_F(LocalServersTest, TheirModelsAreFoundHoweverTheAddressIsWritten) {
  // A `/v1` or a slash that is already there must not change which address is asked, so all four
  // spellings give the same list.
  for (const std::string end : {"", "/", "/v1", "/v1/"})
    EXPECT_EQ(lm_studio_models(server.url("lmstudio") + end),
              R"([{"name":"qwen3-8b"},{"name":"gemma-3-12b"}])");
  EXPECT_EQ(lm_studio_models(), R"([{"name":"qwen3-8b"},{"name":"gemma-3-12b"}])");
  EXPECT_THAT(ollama_models(),
              HasSubstr(R"({"family":"qwen3","name":"qwen3:8b","parameterSize":"8.2B","size":5225388164})"));

  // The first body goes to Ollama, where a missing name becomes "unknown" and a negative size
  // becomes 0. The second goes to LM Studio, where an entry with nothing but a `name` is left out.
  server.play(R"([{"body": "{\"models\": [{\"size\": -1}]}"}, {"body": "{\"data\": [{\"name\": \"a\"}]}"}])");
  EXPECT_EQ(ollama_models(), R"([{"family":"","name":"unknown","parameterSize":"","size":0}])");
  EXPECT_EQ(lm_studio_models(), "[]");
}

TEST_F(LocalServersTest, WhenThereAreNoneThePageSaysWhatToDo) {
  EXPECT_THAT(ollama_models(kNobody), StartsWith("Ollama is not running. Install it from https://"));
  EXPECT_EQ(lm_studio_models(kNobody),
            "LM Studio is not running. Start its local server from the Developer tab.");
  // The 404 goes to LM Studio and the body that is not JSON to Ollama. Both servers did answer, so
  // neither may be told as not running.
  server.play(R"([{"status": 404}, {"body": "hello"}])");
  EXPECT_EQ(lm_studio_models(), "LM Studio returned status 404 Not Found");
  EXPECT_THAT(ollama_models(), StartsWith("Failed to parse response: "));
}

TEST_F(LocalServersTest, AStatusTellsWhatIsWrongAndNeverFails) {
  const std::string lm_studio = server.url("lmstudio") + "/v1/";
  // The 503 stays in force for two calls, the one to LM Studio and the one to the cloud service.
  // The host is told back just as it was given, with its `/v1/`.
  server.play(R"([{"role": "ollama", "body": "Ollama is running"}, {"status": 503, "always": true}])");
  EXPECT_EQ(json::to_json_string(check_ollama_status({}, Run())),
            R"({"host":")" + server.url("ollama") + R"(","running":true})");
  EXPECT_EQ(json::to_json_string(check_lmstudio_status(lm_studio, Run())),
            R"({"error":"LM Studio returned status 503 Service Unavailable","host":")" + lm_studio +
                R"(","running":false})");
  EXPECT_EQ(json::to_json_string(check_cloud_status(Run())),
            R"({"error":"API returned status 503 Service Unavailable","running":false})");
  // The failure is put into the result instead of being thrown. The dereference needs `error` to
  // be set.
  EXPECT_THAT(*check_ollama_status(kNobody, Run()).error, StartsWith("Cannot connect: "));
}

TEST_F(LocalServersTest, AModelIsRatedByItsExactSpeed) {
  struct Row {
    uint32_t tokens;  // In 100 seconds, for each of the three questions.
    double shown;
    const char* rating;
    bool can_run_locally;
  };
  // The rating takes the speed before it is rounded for display: 1997 tokens in 100 seconds are
  // 19.97 a second, shown as 20 but rated "good", while 2000 reach "excellent".
  for (const auto& [tokens, shown, rating, can_run_locally] : {Row{2000, 20, "excellent", true},
                                                               {1997, 20, "good", true},
                                                               {1000, 10, "good", true},
                                                               {500, 5, "fair", true},
                                                               {200, 2, "poor", false},
                                                               {190, 1.9, "inadequate", false}}) {
    // Doubled braces are fmt's way to write one brace, so only the last pair takes the token
    // count. The duration is in nanoseconds.
    server.play(fmt::format(
        R"([{{"always": true, "body": "{{\"eval_duration\": 100000000000, \"eval_count\": {}}}"}}])",
        tokens));
    const OllamaBenchmark benchmark = benchmark_ollama_model("qwen3:8b", {}, Run());
    EXPECT_EQ(benchmark.avg_tokens_per_sec, shown) << tokens;
    EXPECT_EQ(benchmark.rating, rating) << tokens;
    EXPECT_EQ(benchmark.can_run_locally, can_run_locally) << tokens;
    EXPECT_EQ(benchmark.tests_passed, 3u) << tokens;
  }
  // Requests are kept when a new script is played, so the front one is the first question of the
  // first row.
  EXPECT_EQ(server.requests().front().body,
            R"({"model":"qwen3:8b","options":{"num_predict":100,"temperature":0.1},)"
            R"("prompt":"Classify: report.pdf","stream":false,"think":false})");
}

TEST_F(LocalServersTest, FailedTestsStandInTheResultAndDoNotSlowTheOthers) {
  server.play(R"([{"status": 404, "body": "no such model"}, {"body": "hello"},
                  {"body": "{\"eval_duration\": 3000000000, \"eval_count\": 299}"}])");
  const OllamaBenchmark benchmark = benchmark_ollama_model("a", {}, Run());
  EXPECT_EQ(benchmark.tests[0].error, "404 Not Found: no such model");
  EXPECT_EQ(benchmark.tests[1].error, "Failed to parse response");
  // 299 tokens in 3 seconds are 99.67 a second, rounded to one decimal.
  EXPECT_EQ(benchmark.tests[2].tokens_per_sec, 99.7);
  EXPECT_EQ(benchmark.rating, "excellent");

  const OllamaBenchmark none = benchmark_ollama_model("a", kNobody, Run());
  EXPECT_EQ(none.tests_passed, 0u);
  EXPECT_EQ(none.recommendation.text, "All tests failed. This model may not be compatible.");
}

}  // namespace
}  // namespace quorva
