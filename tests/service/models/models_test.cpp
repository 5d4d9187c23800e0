/*
 * Tests which language model answers and when servers are looked for again. One scripted server
 * plays both Ollama and LM Studio, told apart by the first part of the path. Models remembers what
 * it found for a while, so the tests move the clock by five seconds to make it look anew.
 */
#include "service/models/models.h"

#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <future>

#include "net/endpoints.h"
#include "service/http/refusal.h"
#include "tests/stand-ins/model_server.h"

namespace quorva::service {
namespace {

using namespace std::chrono_literals;
using testing::StartsWith;

class ModelsTest : public testing::Test {
 protected:
  using Run = quorva::Run;  // Not that of the test itself.

  ModelsTest() {
    replace_endpoints("lmstudio=" + server.url("lmstudio") + ";ollama=" + server.url("ollama"));
  }

  std::string answer() {
    try {
      return models.generate({.task_type = TaskType::kSearchParse}, Run()).content;
    } catch (const Refusal& refusal) {
      // A refusal comes back as text, so that tests can compare it like an answer.
      return refusal.what();
    }
  }

  ModelServer server;
  FixedClock clock{WallTime(0s)};
  Models models;
};

const auto kNoModel = StartsWith("No language model answers");
// What servers say of which only the port is left.
constexpr const char* kGone = R"({"path": "/api/tags", "status": 500, "always": true},
                                 {"path": "/v1/models", "status": 500, "always": true})";

TEST_F(ModelsTest, AServerThatIsStartedLaterIsUsedWithoutANewStart) {
  // kGone is a list without its brackets, so that further entries can be added to it, as below.
  server.play("[" + std::string(kGone) + "]");
  EXPECT_THAT(answer(), kNoModel);
  server.play("[]");
  // The server is back, but the last look still counts until five seconds have passed.
  EXPECT_THAT(answer(), kNoModel);
  clock.advance(5s);
  EXPECT_EQ(answer(), "Hello from the stand-in.");

  // One that has ended is missed at once.
  server.play("[" + std::string(kGone) + R"(, {"path": "/api/generate", "end": "reset", "body": ""}])");
  EXPECT_THAT(answer(), kNoModel);
}

// Were it to wait for its turn to look, this would hang.
TEST_F(ModelsTest, WhoeverIsStoppedLeavesASilentServerToTheOthers) {
  server.play(R"([{"wait": "for ever", "always": true}])");
  const auto look = [this](const Run& run) {
    // The thread has its own copy of the run, which must still hear a stop called on the original.
    return std::async(std::launch::async, [this, run] { EXPECT_THROW(models.is_one_there(run), Stopped); });
  };
  const Run first, second;
  auto patient = look(first);
  // Makes sure that the first is already waiting on the server before the second comes.
  server.wait_for_requests(1);
  auto hasty = look(second);
  second.stop("user");
  // This has to end while the first is still waiting, so the first is stopped only afterwards.
  hasty.get();
  first.stop("user");
  patient.get();
}

TEST_F(ModelsTest, TheUsualModelAnswersOrElseTheFirstThatCan) {
  const struct {
    const char* ollama;
    const char* lm_studio;
    const char* model;
  } cases[] = {
      {R"({"name": "qwen3:8b"}, {"name": "llama3.2:1b"})", "", "llama3.2:1b"},
      {R"({"name": "nomic-embed-text"}, {"name": "minilm", "details": {"family": "bert"}}, {"name": "qwen3"})",
       "", "qwen3"},
      {R"({"name": "gpt-oss:120b-cloud"}, {"name": "glm-4.6:cloud"}, {"name": "qwen3:8b"})", "", "qwen3:8b"},
      {R"({"name": "nomic-embed-text"})", R"({"id": "text-embedding-a"}, {"id": "gemma-3"})", "gemma-3"},
  };
  for (const auto& [ollama, lm_studio, model] : cases) {
    const auto list = [](const char* path, const char* key, const std::string& models) {
      // Doubled braces stand for single ones in the format, so this gives {"models": [...]}.
      return json::Value(
          json::Value::Object{{"path", path}, {"body", fmt::format(R"({{"{}": [{}]}})", key, models)}});
    };
    server.play(json::to_json_string(
        json::Value::Array{list("/api/tags", "models", ollama), list("/v1/models", "data", lm_studio)}));
    // Otherwise the model found for the case before would be used again.
    clock.advance(5s);
    EXPECT_EQ(answer(), "Hello from the stand-in.");
    EXPECT_EQ(*json::parse(server.requests().back().body).text_at("/model"), model);
  }
}

}  // namespace
}  // namespace quorva::service
